import type { Schema } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import { el } from '../../lib/ui/dom';
import {
  appendChapter,
  deleteChapterByIndex,
  duplicateChapterByIndex,
  findChapterRanges,
  getChaptersCompat,
  moveChapterByIndex,
} from './chapters';
import { applyBlockFormatPm, ribbonCommand, setLineHeight } from './formatting/ribbon-commands';
import { findChapterInitialRange, initialTarget, setInitial } from './initials/initials';
import { deleteSelectedText, insertHtmlAtSelection, insertTextAtSelection } from './input/insertion';
import type { EditorBridge, SheetOptions } from './published';
import { closeSheet, liveSheet, openSheet } from './sheet/live-sheet';
import * as plain from './sheet/plain-sheet';

let schema: Schema | null = null;

function mountContinuousEditor(
  stack: Element | null | undefined,
  html: string,
  { onChange }: Pick<SheetOptions, 'onChange'> = {},
): HTMLElement | null {
  closeSheet();
  if (!stack) return null;
  const element = el('div', { class: 'page-editor', contenteditable: 'true', spellcheck: 'false', lang: 'de' });
  stack.replaceChildren(
    el('article', { class: 'paper continuous-paper continuous-segment' }, element, el('div', { class: 'page-number' })),
  );
  plain.setSheetElement(element);
  try {
    const kit = window.EditorKit;
    if (!kit?.EditorView || !kit.EditorState) throw new Error('EditorKit fehlt');
    const editor = kit.createPmEditor({ element, content: String(html ?? '').trim() || '<p><br></p>', onChange });
    schema = editor._schema;
    openSheet(editor);
  } catch (error) {
    console.error('[Tintenkate] Der Schreibeditor konnte nicht gestartet werden:', error);
    element.contentEditable = 'false';
    element.replaceChildren(
      el(
        'p',
        {},
        'Der Schreibeditor konnte nicht gestartet werden. ',
        `Bitte prüfen, ob diese Programmdatei vollständig ist: ${decodeURI(new URL(import.meta.url).pathname)}`,
      ),
    );
    return null;
  }
  try {
    window.wireEditorOnce?.(element);
  } catch (error) {
    console.warn('[Tintenkate] Die Eingabe des Schreibblatts ist nicht angeschlossen:', error);
  }
  return element;
}

/** Takes over the browser's selection. A caret outside a focused sheet is none the author has just set, so it is left alone. */
function syncSelectionFromDOM(): boolean {
  const view = liveSheet()?.view;
  const { anchorNode, anchorOffset, focusNode, focusOffset, isCollapsed } = getSelection() ?? {};
  if (!view || !anchorNode || !focusNode || !view.dom.contains(anchorNode) || !view.dom.contains(focusNode)) return false;
  if (isCollapsed && !view.hasFocus()) return false;
  try {
    const { doc, selection, tr } = view.state;
    const anchor = doc.resolve(view.posAtDOM(anchorNode, anchorOffset!));
    const head = doc.resolve(view.posAtDOM(focusNode, focusOffset!));
    const made = TextSelection.between(anchor, head);
    // Everything selected, or an image, looks like a text selection in the page. It is none, and stays what it is.
    if (!made.eq(TextSelection.between(selection.$anchor, selection.$head))) view.dispatch(tr.setSelection(made));
    return true;
  } catch {
    return false;
  }
}

function applyDropCapAtCursor(): boolean {
  const view = liveSheet()?.view;
  const target = view && initialTarget(view.state);
  const range = target && findChapterInitialRange(target.paragraph, target.position + 1);
  if (!view || !target || !range) return false;
  view.dispatch(setInitial(view.state.tr, target.paragraph, target.position, range).scrollIntoView());
  view.focus();
  return true;
}

const classicCommands = ['bold', 'italic', 'underline', 'strikeThrough', 'insertUnorderedList', 'insertOrderedList'];

function exec(command: string, value?: unknown): boolean {
  if (!liveSheet()) return plain.exec(command, value);
  return classicCommands.includes(command) && ribbonCommand(command);
}

const debugStyle: EditorBridge['debugStyle'] = ({ color, highlight, family, size } = {}) => {
  const editor = liveSheet();
  if (!editor) return { ok: false, reason: 'no editor' };
  const { commands } = editor;
  const applied = {
    ...(color !== undefined && { color: commands.setTextColor(color) }),
    ...(highlight !== undefined && { highlight: commands.setHighlight(highlight) }),
    ...(family !== undefined && { family: commands.setFontFamily(family) }),
    ...(size !== undefined && { size: commands.setFontSize(size) }),
  };
  const marks = Object.keys(editor._schema.marks);
  return { ok: true, range: commands._activeRange(), marks, applied, html: editor.getHTML().slice(0, 500) };
};

export const bridge: EditorBridge = {
  mountContinuousEditor,
  getEditor: liveSheet,
  insertHtmlAtSelection,
  applyDropCapAtCursor,
  insertTextAtSelection,
  deleteSelectedText,
  setDiagnosticHighlights: (kind, items, roots) => !!liveSheet()?.setDiagnosticHighlights(kind, items, roots),
  removeDiagnosticWord: (kind, word) => !!liveSheet()?.removeDiagnosticWord(kind, word),
  replaceDiagnosticWord: (word, text) => !!liveSheet()?.replaceDiagnosticWord(word, text),
  replaceDiagnosticMark: (mark, text) => !!liveSheet()?.replaceDiagnosticMark(mark, text),
  getElement: plain.sheetElement,
  getHTML: () => liveSheet()?.getHTML() ?? plain.sheetElement()?.innerHTML ?? '<p><br></p>',
  setContent: html => liveSheet()?.commands.setContent(html) ?? plain.setContent(html),
  focus: (position = 'end') => liveSheet()?.commands.focus(position) ?? plain.focus(position),
  destroy() {
    closeSheet();
    plain.setSheetElement(null);
  },
  getChaptersCompat,
  setLineHeight,
  appendChapter,
  duplicateChapterByIndex,
  findChapterRanges,
  moveChapterByIndex,
  deleteChapterByIndex,
  ribbonCommand,
  applyBlockFormatPm,
  setTextAlignPm: align => !!liveSheet()?.commands.setTextAlign(align),
  setTextColor: color => !!liveSheet()?.commands.setTextColor(color),
  setHighlight: color => !!liveSheet()?.commands.setHighlight(color),
  setFontFamily: family => !!liveSheet()?.commands.setFontFamily(family),
  setFontSize: size => !!liveSheet()?.commands.setFontSize(size),
  debugStyle,
  saveSelection: () => false,
  restoreSelection: () => false,
  syncSelectionFromDOM,
  applyMark: name => exec(name === 'strike' ? 'strikeThrough' : name),
  setBlock(type, level = 2) {
    const commands = liveSheet()?.commands;
    if (type === 'paragraph') return !!commands?.setParagraph();
    return type === 'heading' && !!commands?.setHeading({ level });
  },
  exec,
  isFallbackBridge: () => !liveSheet(),
  version: 'pm-4.5-schreibblatt2-pilot',
  getSchema: () => schema,
  isPmActive: () => !!liveSheet(),
};

export function installBridge() {
  window.EditorBridge = bridge;
  window.tintenkatePm = bridge;
}
