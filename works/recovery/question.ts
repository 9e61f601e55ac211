import { reasonOf } from '../../lib/text';
import { openCard } from '../../lib/ui/card';
import { el } from '../../lib/ui/dom';
import { downloadFile } from '../../lib/ui/download';
import { nativeAlert } from '../../lib/ui/native-box';
import type { RecoveryCheckpoint } from '../published';

/**
 * Asks which text of the book to go on with, before anything of it is shown. There is no way past the question, and no shortcut
 * reaches the program meanwhile.
 */
export function askAboutRecovery(copy: RecoveryCheckpoint): Promise<'restore' | 'saved'> {
  const time = new Date(copy.capturedAt).toLocaleString('de-DE');
  return new Promise(resolve => {
    const choose = (choice: 'restore' | 'saved') => {
      close();
      resolve(choice);
    };
    const restore = el(
      'button',
      { type: 'button', class: 'tk-primary', onclick: () => choose('restore') },
      'Notfallstand wiederherstellen',
    );
    const close = openCard({
      id: 'tintenkateRecoveryDecision',
      title: '🛡️ Neuerer Notfallstand gefunden',
      label: 'Notfallstand gefunden',
      content: [
        el(
          'p',
          { class: 'tk-message' },
          `Für dieses Buch wurde am ${time} ein möglicherweise neuerer Textstand gesichert. Nichts wird ohne deine Zustimmung ` +
            'überschrieben. Du entscheidest, welche Fassung weiterverwendet wird.',
        ),
        el(
          'small',
          {},
          'Wichtig: Mit „Gespeicherten Stand öffnen“ wird der Notfallstand nicht eingespielt. Du kannst ihn vorher als ' +
            'JSON-Datei herunterladen.',
        ),
      ],
      actions: [
        restore,
        el('button', { type: 'button', onclick: () => choose('saved') }, 'Gespeicherten Stand öffnen'),
        el('button', { type: 'button', onclick: () => download(copy) }, 'Notfallkopie herunterladen (.json)'),
      ],
      insists: true,
      level: 2,
      onKey(event) {
        if (event.ctrlKey || event.metaKey || event.altKey) event.preventDefault();
        event.stopImmediatePropagation();
      },
    });
  });
}

async function download(copy: RecoveryCheckpoint) {
  try {
    await downloadFile(`Tintenkate_Notfallstand_${copy.capturedAt}.json`, JSON.stringify(copy), 'application/json;charset=utf-8');
  } catch (error) {
    await nativeAlert(`Die Notfallkopie wurde nicht gespeichert: ${reasonOf(error)}`);
  }
}
