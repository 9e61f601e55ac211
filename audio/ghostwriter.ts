/** Proposes the next sentence or two. They join the last paragraph only on the author's click. */
import { AnswerBox, endOfText, insertAnswer, manuscriptEnd, quoted, readNewText, withoutEmphasis } from '../ai/published';
import {
  asUndoStep,
  backOnLine,
  type EditorFacade,
  inBookQuotes,
  liveEditor,
  type SheetNode,
  titleReached,
} from '../core/editor/published';
import { endOfSheet, saveChange } from '../frame/published';
import { markDone } from '../lib/ui/busy';
import { byId, el } from '../lib/ui/dom';
import { isAnythingOpen, openLayer } from '../lib/ui/layers';
import { nativeAlert } from '../lib/ui/native-box';
import { shortcutOf } from '../lib/ui/shortcuts';
import { showWritingView } from './views';

const SYSTEM_PROMPT = 'Du bist ein meisterhafter Co-Autor und Live-Ghostwriter für Romane.';

const prompt = (context: string) => `Hier ist die letzte Textpassage eines Romans:
${quoted(context)}

AUFGABE:
Führe diesen Satz oder die nächsten 1 bis 2 Sätze nahtlos und packend fort.
Gib NUR den fortführenden Text aus: keine Anmerkungen, keine Zitate, kein Vorgeplänkel.`;

const box = new AnswerBox({
  wrapId: 'ghostwriterResultWrap',
  textId: 'ghostwriterResultText',
  waiting: '⚡ Ghostwriter denkt nach …',
  nothing: 'Kein Vorschlag generiert.',
});

/** Takes the proposal back from zen mode's stage into its panel; null while it is there. */
let leaveStage: (() => void) | null = null;

/** Zen mode has no panels. The proposal lies on its stage until it is inserted or dismissed, and the keyboard stays in the text. */
function showOnStage(stage: HTMLElement, card: HTMLElement) {
  const home = card.parentElement!;
  const title = 'Vorschlag schließen (Esc)';
  const closer = el('button', { type: 'button', class: 'tk-small tk-icon', title, onclick: () => leaveStage?.() }, '✕');
  const leaveLayer = openLayer({
    element: card,
    onKey(event) {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      leaveStage?.();
    },
  });
  const zenEnd = new MutationObserver(() => leaveStage?.());
  zenEnd.observe(stage, { attributeFilter: ['hidden'] });
  card.querySelector('header')?.append(closer);
  stage.append(card);
  leaveStage = () => {
    leaveStage = null;
    zenEnd.disconnect();
    leaveLayer();
    if (card.contains(document.activeElement)) liveEditor()?.view.focus();
    closer.remove();
    home.append(card);
  };
}

/** Menu and key work from anywhere, so the proposal has to come into sight. */
function revealBox() {
  if (leaveStage || byId('ghostwriterBtn')?.checkVisibility()) return;
  if (document.body.classList.contains('zen-live-mode')) return showOnStage(byId('zen')!, byId('ghostwriterResultWrap')!);
  showWritingView({ focus: false });
  byId('coachNavBtn')?.click();
}

/** Whether the proposal belongs to the caret's place amid the text, and not to the end of the sheet. */
let isForCaret = false;

/** Where the author is writing; null when that is the end of the sheet, or nowhere. */
function caretAmidText({ state }: EditorFacade): number | null {
  const { doc, selection } = state;
  const hasText = (from: number, to: number) => /\p{L}/u.test(doc.textBetween(from, to));
  const { $head } = selection;
  const { parent, pos } = $head;
  // She was only led to the opening of a written chapter.
  if (parent.content.size && titleReached(state) !== null) return null;
  // Behind her last words may stand an empty line or a page break, where the sentence doesn't go on.
  const isAmid = hasText(pos, doc.content.size) || (parent.content.size > 0 && $head.after(1) < doc.content.size);
  return parent.type.name === 'paragraph' && hasText(0, pos) && isAmid ? pos : null;
}

/** Another question on the same sheet ends the place of the one before, too. */
function forgetWithSheet(editor: EditorFacade) {
  if (liveEditor() === editor) return;
  leaveStage?.();
  box.forget();
}

async function triggerLiveGhostwriter() {
  const editor = liveEditor();
  const caret = editor && caretAmidText(editor);
  const context = caret ? endOfText(editor.state.doc.textBetween(0, caret, '\n\n', '\n'), 700) : manuscriptEnd(700);
  if (!context) return nativeAlert('Bitte schreibe zuerst mindestens einen Satz im Manuskript.');
  revealBox();
  isForCaret = !!caret;
  const at = caret || 0;
  editor?.holdPlace({ from: at, to: at, attributes: {}, onEnd: () => forgetWithSheet(editor) }, 'proposal');
  const question = { prompt: prompt(context), system: SYSTEM_PROMPT, name: 'Fortführung' };
  await box.ask(async ask => withoutEmphasis(readNewText(await ask('ghostwriter', question.prompt, question.system), question)));
}

/** The last paragraph, also inside a quotation or list, with the position at the end of its text. `end` is where the node's content ends. */
function lastParagraph(node: SheetNode, end: number): { paragraph: SheetNode; end: number } | null {
  if (node.type.name === 'paragraph') return { paragraph: node, end };
  let childEnd = end;
  for (const child of node.children.toReversed()) {
    const found = child.isBlock && lastParagraph(child, childEnd - 1);
    if (found) return found;
    childEnd -= child.nodeSize;
  }
  return null;
}

function appendToLastParagraph(editor: EditorFacade, text: string) {
  const { doc, schema, tr } = editor.state;
  const end = endOfSheet(editor.state);
  const last = lastParagraph(doc.cut(0, end), end);
  if (!last) editor.view.dispatch(tr.insert(end, schema.nodes.paragraph!.create()));
  writeAt(editor, last?.end ?? end + 1, text);
}

/** As if it were typed there, with the blanks that it needs beside its neighbours, and the caret behind it. */
function writeAt({ state, view }: EditorFacade, at: number, text: string) {
  const { doc, tr } = state;
  const before = /[^ \u00a0]$/.test(doc.textBetween(at - 1, at)) ? ' ' : '';
  const after = /^[\p{L}\d„»]/u.test(doc.textBetween(at, Math.min(at + 1, doc.content.size))) ? ' ' : '';
  const { TextSelection } = window.EditorKit!;
  view.dispatch(tr.setSelection(TextSelection.create(doc, at)));
  const words = inBookQuotes(before + text, doc.resolve(at));
  const written = backOnLine(view.state.tr.insertText(words + after), at);
  view.dispatch(written.setSelection(TextSelection.create(written.doc, at + words.length)).scrollIntoView());
  view.focus();
}

function insertGhostwriterText(proposal: string): boolean {
  // It joins one line, however many the model has written.
  const text = proposal.replace(/\s*\n\s*/g, ' ');
  const editor = liveEditor();
  if (!editor) return !!window.insertTextIntoManuscript?.(text);
  if (!window.TintenkateSession?.mayCapture()) return false;
  const place = isForCaret ? editor.heldPlace('proposal') : null;
  window.TintenkateLargeBookStage2?.suspend();
  asUndoStep(() => (place ? writeAt(editor, place.from, text) : appendToLastParagraph(editor, text)));
  void saveChange();
  return true;
}

function insertProposal() {
  const isInserted = box.workId && insertAnswer(box.workId, () => insertGhostwriterText(box.element.textContent));
  if (!isInserted) return;
  markDone(byId('ghostwriterInsertBtn'), '✓ Eingefügt!');
  leaveStage?.();
}

function onKey(event: KeyboardEvent) {
  if (shortcutOf(event) !== 'ghostwriter') return;
  event.preventDefault();
  if (!event.repeat && !isAnythingOpen()) void triggerLiveGhostwriter();
}

export function installGhostwriter() {
  for (const id of ['ghostwriterBtn', 'ghostwriterRetryBtn']) byId(id)?.addEventListener('click', triggerLiveGhostwriter);
  byId('ghostwriterInsertBtn')?.addEventListener('click', insertProposal);
  addEventListener('keydown', onKey);
}
