/**
 * Offers words where the author types "???". The question marks stay in the document until she chooses one; the marker is only drawn
 * over them, so a save never stores it and cancelling has nothing to put back.
 */
import { asUndoStep, type EditorFacade, holdSheet, liveEditor } from '../../core/editor/published';
import { saveChange } from '../../frame/published';
import { type Child, el, fill } from '../../lib/ui/dom';
import { openLayer } from '../../lib/ui/layers';
import { placeBeside } from '../../lib/ui/popover';
import { cutOffLine } from '../answers';
import { AiTool } from '../tool';
import { CONTEXT_LENGTH, endsInGap, GAP, suggestionsIn, WORD_SYSTEM_PROMPT, wordPrompt } from './word-request';

const tool = new AiTool();

const button = (label: string, onclick: () => unknown, className?: string) =>
  el('button', { type: 'button', class: className, onclick }, label);
const foot = (...buttons: [label: string, use: () => unknown][]) =>
  el('div', { class: 'ai-msg-actions' }, ...buttons.map(([label, use]) => button(label, use, 'tk-quiet tk-small')));

function replaceGap(editor: EditorFacade, word: string) {
  const gap = editor.heldPlace();
  if (!gap) return;
  const { doc, tr } = editor.state;
  const next = doc.textBetween(gap.to, Math.min(gap.to + 1, doc.content.size));
  // She goes on behind a blank. The sentence may have one there already, and needs none before a comma or full stop.
  const text = !next || /[\p{L}\d„»(–—]/u.test(next) ? `${word} ` : word;
  const caret = gap.from + text.length + (/\s/.test(next) ? 1 : 0);
  asUndoStep(() => {
    tr.insertText(text, gap.from, gap.to);
    editor.view.dispatch(tr.setSelection(window.EditorKit!.TextSelection.create(tr.doc, caret)));
  });
  editor.holdPlace(null);
  editor.view.focus();
  void saveChange();
}

/** Marks the gap and shows the popup for as long as the sheet holds that mark. */
function markGap(editor: EditorFacade, from: number, popup: HTMLElement) {
  const listeners = new AbortController();
  const leaveLayer = openLayer({
    element: popup,
    onKey(event) {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      editor.holdPlace(null);
      editor.view.focus();
    },
  });
  const onPress = (event: Event) => {
    if ((event.target as Element).closest('.word-suggest-popup, .word-suggest-marker')) event.preventDefault();
    else editor.holdPlace(null);
  };
  const onEnd = () => {
    tool.cancel();
    listeners.abort();
    leaveLayer();
    popup.remove();
  };
  editor.holdPlace({ from, to: from + GAP.length, attributes: { class: 'word-suggest-marker', id: `wsg_${Date.now()}` }, onEnd });
  document.addEventListener('mousedown', onPress, { capture: true, signal: listeners.signal });
  document.body.append(popup);
}

function offerWords(editor: EditorFacade, from: number) {
  // Positions also count the borders of blocks, hence the reserve.
  const prompt = wordPrompt(editor.state.doc.textBetween(Math.max(0, from - 3 * CONTEXT_LENGTH), from, '\n\n', ' '));
  const isSameSheet = holdSheet();
  const popup = el('div', { class: 'word-suggest-popup tk-popover', role: 'group', 'aria-label': 'Wortfinder', 'aria-live': 'polite' });
  const cancel = () => editor.holdPlace(null);
  const draw = (heading: string, ...rest: Child[]) => {
    fill(popup, el('div', {}, heading), ...rest);
    const marker = editor.view.dom.querySelector('.word-suggest-marker');
    if (marker) placeBeside(popup, marker);
  };
  const choose = (word: string) => (isSameSheet() ? replaceGap(editor, word) : cancel());
  const drawWords = (words: string[], note: string) =>
    draw(
      '✨ Vorschläge – anklicken zum Einfügen:',
      el('div', { class: 'tk-pills' }, ...words.map(word => button(word, () => choose(word)))),
      cutOffLine(note),
      foot(['🔄 Andere Vorschläge', request], ['✕ Abbrechen', cancel]),
    );
  const request = (): Promise<unknown> =>
    tool.run({
      wait: () => draw('⌛ Suche passende Wörter …'),
      ask: async ask => suggestionsIn(await ask('lektor', prompt, WORD_SYSTEM_PROMPT)),
      show: (words, cutOff) =>
        words.length ? drawWords(words, cutOff()) : draw('Keine Vorschläge gefunden.', foot(['Abbrechen', cancel])),
      fail: message => draw(`❌ ${message}`, foot(['Abbrechen', cancel])),
    });
  markGap(editor, from, popup);
  void request();
}

function lookForGap() {
  const editor = liveEditor();
  if (!editor?.state.selection.empty) return;
  const { parent, parentOffset, pos } = editor.state.selection.$from;
  if (endsInGap(parent.textBetween(Math.max(0, parentOffset - 4), parentOffset, '', ' '))) offerWords(editor, pos - GAP.length);
}

function onInput(event: Event) {
  const isQuestionMark = (event as InputEvent).data?.endsWith('?') && !(event as InputEvent).isComposing;
  // The editor reads the typed sign from the page in a microtask that is queued before this one.
  if (isQuestionMark && event.target === liveEditor()?.view.dom) queueMicrotask(lookForGap);
}

export function installWordFinder() {
  document.addEventListener('input', onInput);
}
