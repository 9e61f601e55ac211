import { Queue } from '../../lib/async/queue';
import { activeWorkId } from '../../lib/store/key-value';
import { escapeXml } from '../../lib/text';
import { byId, el, setText } from '../../lib/ui/dom';

const SIGN = 'dictationSign';

/** What goes on, in the corner of the window: the author may have closed the panel, and must see that the microphone is open. */
export const sayOnSign = (text: string) => setText(SIGN, text);

function showSign(on: boolean) {
  if (on === !!byId(SIGN)) return;
  if (!on) return byId(SIGN)!.remove();
  const sign = el('button', { id: SIGN, type: 'button', title: 'Diktat beenden (Strg+D)' }, '🔴 Diktat läuft');
  sign.addEventListener('click', () => window.toggleDictation?.());
  // Whoever clicks it goes on writing where she was.
  sign.addEventListener('mousedown', event => event.preventDefault());
  document.body.append(sign);
}

/** Shows in the corner, at the menu entry and in the dictation box whether the microphone is on. `startLabel` is what the button says while it is not. */
export function showDictating(on: boolean, startLabel: string) {
  showSign(on);
  for (const id of ['dictateStatusPill', 'audioDictateStatusPill']) {
    setText(id, on ? 'An (🔴)' : 'Aus');
    byId(id)?.classList.toggle('active', on);
  }
  setText('audioDictateBtn', on ? '⏹ Aufnahme stoppen' : startLabel);
  byId('audioDictateBtn')?.classList.toggle('recording', on);
}

/** A notice from dictation. */
export async function dictationNotice(message: string): Promise<void> {
  await window.customAlert?.('Diktat', message, '🎙️', 'AUDIO');
}

/** Where words belong: to the end of the section that was open when they were spoken. */
export interface SpokenAt {
  workId: string;
  /** The section's last block; null while the sheet holds the whole book. */
  lastBlock: string | null;
}

const sections = () => window.ManuscriptCore?.listEditingSections() ?? [];
const blocks = () => window.ManuscriptCore?.getState()?.blocks ?? [];

export function spokenHere(): SpokenAt {
  const open = window.TintenkateChapterMode?.isActive() && sections().find(({ key }) => key === window.TintenkateChapterMode!.activeKey());
  return { workId: activeWorkId(), lastBlock: open ? (blocks()[open.end - 1]?.id ?? null) : null };
}

/** A chapter's name alone becomes its heading. A sentence that begins like one is text. */
const chapterName = /^(Kapitel \d+|Prolog|Epilog)[.!]?$/i;
const headingOf = (text: string) => chapterName.exec(text)?.[1];

/** Appends to a section that is not on the sheet. */
function appendElsewhere(key: string, text: string, workId: string) {
  const core = window.ManuscriptCore!;
  const added = headingOf(text) ? `<h2>--- ${headingOf(text)} ---</h2>` : `<p>${escapeXml(text)}</p>`;
  core.replaceEditingSectionHtml(key, `${core.getEditingSectionHtml(key) ?? ''}${added}`, workId);
  window.TintenkateChapterMode?.refresh();
}

/** False when the words can't go where they belong. */
function write(text: string, { workId, lastBlock }: SpokenAt): boolean {
  const mode = window.TintenkateChapterMode;
  if (lastBlock && mode?.isActive()) {
    window.ManuscriptCore?.syncFromEditor();
    const at = blocks().findIndex(({ id }) => id === lastBlock);
    // The section may have grown into a second one since.
    const section = sections().find(({ start, end }) => start <= at && at < end);
    if (section && section.key !== mode.activeKey()) {
      appendElsewhere(section.key, text, workId);
      return true;
    }
  } else if (lastBlock && blocks().at(-1)?.id !== lastBlock) return false;
  const heading = headingOf(text);
  return window.insertTextIntoManuscript?.(heading ?? `<p>${escapeXml(text)}</p>`, !heading, true) ?? false;
}

const inOrder = new Queue();

/** Writes down what was recognised, in the order in which it was spoken. What can't go to its place is shown, so that it is not lost. */
export function writeDictated(recognising: Promise<string> | string, place: SpokenAt): Promise<void> {
  return inOrder.add(async () => {
    const text = (await recognising).trim();
    if (!text) return;
    await window.TintenkateSession?.whenFree();
    const isSameWork = activeWorkId() === place.workId;
    if (isSameWork && write(text, place)) return;
    const reason = isSameWork
      ? 'Das Kapitel, in das du diktiert hast, lässt sich gerade nicht ändern.'
      : 'Inzwischen ist ein anderes Werk geöffnet.';
    void dictationNotice(`${reason} Diese Worte wurden deshalb nicht eingefügt:\n\n${text}`);
  });
}
