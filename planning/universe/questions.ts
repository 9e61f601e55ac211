import { openCard } from '../../lib/ui/card';
import { el } from '../../lib/ui/dom';

const frame = { class: 'uv-app-dialog', kicker: 'TINTENKATE · UNIVERSUM' };

/** Asks for a name, above the universe's dialog. Resolves with it trimmed, or with null when the author cancelled. */
export function askName(title: string, message: string, proposal = ''): Promise<string | null> {
  return new Promise(resolve => {
    const input = el('input', {
      type: 'text',
      maxlength: 150,
      required: true,
      value: proposal,
      oninput: () => input.setCustomValidity(''),
    });
    const close = openCard({
      ...frame,
      title,
      content: [el('p', {}, message), el('label', { class: 'tk-field' }, el('span', {}, 'Name'), input)],
      actions: [
        el('button', { type: 'button', 'data-close': true }, 'Abbrechen'),
        el('button', { type: 'submit', class: 'tk-primary', formnovalidate: true }, 'Speichern'),
      ],
      onSubmit() {
        input.setCustomValidity(input.value.trim() ? '' : 'Bitte einen Namen eingeben.');
        if (!input.reportValidity()) return;
        resolve(input.value.trim());
        close();
      },
      onClose: () => resolve(null),
      isProposal: true,
    });
  });
}

/** A notice in the same frame. */
export function showNotice(title: string, message: string) {
  const button = el('button', { type: 'button', class: 'tk-primary', 'data-close': true }, 'Verstanden');
  openCard({ ...frame, title, content: [el('p', {}, message)], actions: [button], focus: button });
}
