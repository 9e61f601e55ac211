import { showPosition } from '../../chapters/published';
import { type DiagnosticKind, liveEditor } from '../../core/editor/published';
import { RequestGuard } from '../../lib/async/request-guard';
import { activeWorkId } from '../../lib/store/key-value';
import { literally } from '../../lib/text';
import { type Child, el } from '../../lib/ui/dom';
import type { Point } from '../popover/popover';
import { markAt } from '../popover/replace';
import { wordLetters } from '../words/word-count';
import { occurrencesOf, scrollEnded, scrollToMark } from './marks';

interface Badge {
  kind: DiagnosticKind;
  word: string;
  attributes: Record<string, string>;
  face: Child[];
  /** Class and tooltip of its "×". */
  ignore: { class: string; title: string };
  openPopover(anchor: HTMLElement | null, pointer?: Point): void;
}

const newestClick = new RequestGuard();

/** The first place of the word in the sheet's text, within one stretch of formatting. */
function findInText(word: string): Range | null {
  const pattern = new RegExp(`(?<![${wordLetters}</])${literally(word)}(?![${wordLetters}>])`, 'iu');
  for (const editor of window.editors?.() ?? []) {
    const texts = document.createTreeWalker(editor, NodeFilter.SHOW_TEXT);
    for (let text = texts.nextNode(); text; text = texts.nextNode()) {
      const match = pattern.exec(text.nodeValue!);
      if (!match) continue;
      const range = new Range();
      range.setStart(text, match.index);
      range.setEnd(text, match.index + match[0].length);
      return range;
    }
  }
  return null;
}

function select(range: Range) {
  const { startContainer: text, startOffset, endOffset } = range;
  const view = liveEditor()?.view;
  if (view) return showPosition(view, view.posAtDOM(text, startOffset), { to: view.posAtDOM(text, endOffset), block: 'center' });
  text.parentElement?.closest<HTMLElement>('.page-editor')?.focus({ preventScroll: true });
  getSelection()?.setBaseAndExtent(text, startOffset, text, endOffset);
  window.scrollBy({ top: range.getBoundingClientRect().top - innerHeight / 2, behavior: 'smooth' });
}

/** Marks the word that was selected, so that a choice changes this one. */
function markSelection(kind: DiagnosticKind, word: string): HTMLElement | null {
  const view = liveEditor()?.view;
  const $from = view?.state.selection.$from;
  return (view && $from?.depth && markAt(view, $from.pos, kind, word)) || null;
}

/** Leads to the word's first mark, else to its first place in the text, and opens the popover there; else under the badge. */
async function goToWord({ kind, word, openPopover }: Badge, button: HTMLElement) {
  const isNewest = newestClick.begin(activeWorkId());
  const firstMark = () => occurrencesOf(kind, word)[0]?.[0];
  const mark = firstMark();
  const passage = mark ? null : findInText(word);
  if (mark) scrollToMark(mark);
  else if (passage) select(passage);
  else return openPopover(button);
  await scrollEnded();
  if (!isNewest(activeWorkId())) return;
  const box = passage?.getBoundingClientRect();
  if (box) openPopover(markSelection(kind, word), { x: box.left, y: box.bottom });
  else openPopover(firstMark() ?? button);
}

/** A finding in a strip: a click leads to its word, its "×" ignores the word in this work. */
export function badgeElement(badge: Badge): HTMLElement {
  const ignore = (event: Event) => {
    event.stopPropagation();
    window.TintenkateIgnoredWords?.ignore(badge.kind, badge.word, 'work');
  };
  const onclick = (event: Event) => {
    event.stopPropagation();
    void goToWord(badge, element);
  };
  // Side by side: a screen reader offers no button that stands inside another.
  const word = el('button', { type: 'button', class: 'badge-word tk-plain' }, ...badge.face);
  const cross = el('button', { type: 'button', ...badge.ignore, 'aria-label': badge.ignore.title, onclick: ignore }, '×');
  const element = el('span', { ...badge.attributes, onclick }, word, cross);
  return element;
}

/** Stands in a strip until the text has had its first check. */
export const notChecked = () => el('span', { class: 'not-checked' }, 'Noch nicht geprüft');
