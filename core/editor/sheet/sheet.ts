import { dropCursor } from 'prosemirror-dropcursor';
import { gapCursor } from 'prosemirror-gapcursor';
import { redo, undo } from 'prosemirror-history';
import type { Schema } from 'prosemirror-model';
import { wrapInList } from 'prosemirror-schema-list';
import { type Command, EditorState, Selection } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { cutChapterPlugin, nextTitlePlugin } from '../chapters';
import { quoteFamilies } from '../document/css-values';
import { readHtml } from '../document/read-html';
import { buildSchema } from '../document/schema';
import { writeBlocks, writeHtml } from '../document/write-html';
import { chosenLookPlugin } from '../formatting/chosen-look';
import { contentsLinesPlugin } from '../formatting/contents-lines';
import {
  applyAttrMark,
  formatWholeDocumentBlocks,
  justify,
  onLines,
  runCommand,
  setBlock,
  setLayout,
  toggleBlockquote,
  toggleHeading,
  toggleTextMark,
} from '../formatting/formatting';
import { goingOnPlugin } from '../formatting/going-on';
import { joinListsPlugin, listItemView } from '../formatting/lists';
import { initialsInTextSizePlugin } from '../initials/initial-size';
import { automaticInitialsPlugin } from '../initials/initials';
import { pastedLines } from '../input/foreign-text';
import { sheetInputRules } from '../input/input-rules';
import { baseKeys, sheetKeys } from '../input/keys';
import { listMarksPlugin } from '../input/list-marks';
import { textWithLists } from '../input/list-text';
import { leaveComments, noteCopy } from '../input/own-text';
import { cleanPasted } from '../input/pasted-html';
import { dropBlocks, pasteBlocks } from '../input/pasting';
import type { EditorChain, EditorCommands, EditorFacade, SheetOptions } from '../published';
import { caretPlugin } from './caret';
import { ChangeNotice } from './change-notice';
import {
  diagnosticsPlugin,
  removeDiagnosticWord,
  replaceDiagnosticMark,
  replaceDiagnosticWord,
  setDiagnosticHighlights,
} from './diagnostics';
import { drawnMarksPlugin } from './drawn-marks';
import { firstWordsPlugin } from './first-words';
import { heldPlace, heldPlacePlugin, holdPlace } from './held-place';
import { caretRoom } from './in-view';
import { drawTabColumns, tabColumnsPlugin } from './tab-columns';
import { tellOfUndo } from './undo-listener';
import { undoHistory } from './undo-steps';
import { drawVerses, versesPlugin } from './verses';

/** From this length of HTML on a book counts as long: fewer undo steps, later notices. */
const longHtml = 30_000;

/** One for all sheets, because undo steps that are kept from one to the next hold nodes of it. */
let schemaOfSheets: Schema | undefined;

/** Builds a live sheet on an element, which becomes the editing surface itself. */
export function createPmEditor({ element, content, editable = true, onChange }: SheetOptions): EditorFacade {
  const schema = (schemaOfSheets ??= buildSchema());
  const long = content.length >= longHtml;
  const notice = new ChangeNotice(long, () => {
    drawTabColumns(view);
    drawVerses(view);
    onChange?.({ editor: facade });
  });
  const plugins = [
    diagnosticsPlugin(),
    heldPlacePlugin(),
    drawnMarksPlugin(),
    tabColumnsPlugin(),
    versesPlugin(),
    automaticInitialsPlugin(),
    initialsInTextSizePlugin(),
    joinListsPlugin(),
    cutChapterPlugin(),
    nextTitlePlugin(),
    chosenLookPlugin(),
    goingOnPlugin(),
    contentsLinesPlugin(),
    undoHistory(long ? 50 : 100),
    listMarksPlugin(schema),
    sheetInputRules(schema),
    sheetKeys(schema),
    baseKeys,
    notice.plugin,
    caretPlugin(),
    firstWordsPlugin(),
    dropCursor(),
    gapCursor(),
  ];
  const open = (html: string) => EditorState.create({ doc: readHtml(schema, html), plugins });
  const view = new EditorView(
    { mount: element },
    {
      state: open(content),
      dispatchTransaction(tr) {
        view.updateState(view.state.apply(tr));
        tellOfUndo(tr);
      },
      editable: () => editable,
      nodeViews: { list_item: listItemView },
      attributes: {
        class: 'page-editor',
        spellcheck: 'false',
        lang: 'de',
        role: 'textbox',
        'aria-multiline': 'true',
        'aria-label': 'Schreibblatt',
      },
      scrollThreshold: caretRoom,
      scrollMargin: caretRoom,
      transformPastedHTML: cleanPasted,
      transformPasted: leaveComments,
      clipboardTextParser: pastedLines,
      clipboardTextSerializer: textWithLists,
      handlePaste: pasteBlocks,
      handleDrop: dropBlocks,
      handleDOMEvents: {
        // The framework would claim this key and do nothing with it; here it closes menus, views and the ribbon.
        keydown: (_, event) => event.key === 'Escape',
        copy: noteCopy,
        cut: noteCopy,
        focus: () => {
          window.setActive?.(view.dom);
          return false;
        },
      },
    },
  );

  const run = (command: Command) => runCommand(view, command);
  const can = (command: Command) => command(view.state);
  const mark = (name: string) => schema.marks[name]!;

  const commands: EditorCommands = {
    focus(position) {
      view.focus();
      if (position === 'start' || position === 'end') {
        const { doc, tr } = view.state;
        const edge = position === 'end' ? Selection.atEnd(doc) : Selection.atStart(doc);
        // Into the nearest text: a picture or page break that stands there would be selected, and the next letter would replace it.
        view.dispatch(tr.setSelection(Selection.findFrom(edge.$from, position === 'end' ? -1 : 1, true) ?? edge));
      }
      return true;
    },
    setContent(html, emit = true) {
      notice.cancel();
      // A fresh state, because an undo across two texts would mix them.
      view.updateState(open(html));
      if (emit) notice.emit(view);
      return true;
    },
    clearContent: emit => commands.setContent('', emit),
    appendHtml(html) {
      const { tr, doc } = view.state;
      view.dispatch(tr.insert(doc.content.size, readHtml(schema, html).content));
      return true;
    },
    toggleBold: () => toggleTextMark(view, mark('strong')),
    toggleItalic: () => toggleTextMark(view, mark('em')),
    toggleUnderline: () => toggleTextMark(view, mark('underline')),
    toggleStrike: () => toggleTextMark(view, mark('strike')),
    setParagraph: () => setBlock(view, 'paragraph'),
    setHeading: ({ level = 2 } = {}) => setBlock(view, 'heading', { level }),
    toggleHeading: ({ level = 2 } = {}) => toggleHeading(view, level),
    toggleBlockquote: () => toggleBlockquote(view),
    toggleBulletList: () => run(onLines(wrapInList(schema.nodes.bullet_list!))),
    toggleOrderedList: () => run(onLines(wrapInList(schema.nodes.ordered_list!))),
    setTextAlign(align) {
      if (align === 'justify') justify(view);
      else setLayout(view, { textAlign: align || null });
      view.focus();
      return true;
    },
    setTextColor: color => setStyle('textColor', { color }, /^(|inherit|transparent)$/),
    setHighlight: color => setStyle('highlight', { color }, /^(|inherit|transparent|none)$/),
    setFontFamily: family => setStyle('fontFamily', { family: quoteFamilies(family ?? '') }, /^(|inherit)$/),
    setFontSize: size => setStyle('fontSize', { size: withUnit(size) }, /^(|inherit)$/),
    _applyAttrMark: (type, attributes, clear) => applyAttrMark(view, type, attributes, clear),
    _activeRange() {
      const { from, to, empty } = view.state.selection;
      return { from, to, empty };
    },
    undo: () => run(undo),
    redo: () => run(redo),
    canUndo: () => can(undo),
    canRedo: () => can(redo),
  };

  function setStyle(name: string, attributes: Record<string, string | null | undefined>, none: RegExp): boolean {
    const clear = none.test(Object.values(attributes)[0] ?? '');
    return applyAttrMark(view, schema.marks[name], attributes, clear);
  }

  const facade: EditorFacade = {
    view,
    get state() {
      return view.state;
    },
    commands,
    get isEmpty() {
      return !/\S/.test(view.state.doc.textContent);
    },
    _schema: schema,
    chain: () => chain(commands),
    getHTML: () => writeHtml(view.state.doc),
    getBlocks: () => writeBlocks(view.state.doc),
    getText: () => view.state.doc.textBetween(0, view.state.doc.content.size, '\n\n'),
    setEditable(on) {
      view.setProps({ editable: () => on });
    },
    destroy() {
      notice.cancel();
      try {
        view.destroy();
      } catch {}
    },
    _parseHtml: html => readHtml(schema, html),
    _docToHtml: writeHtml,
    _formatAllBlocks: (attributes, force) => formatWholeDocumentBlocks(view, attributes, force),
    holdPlace: (place, name = 'gap') => holdPlace(view, name, place),
    heldPlace: (name = 'gap') => heldPlace(view.state, name),
    setDiagnosticHighlights: (kind, items, roots) => setDiagnosticHighlights(view, kind, items, roots),
    removeDiagnosticWord: (kind, word) => removeDiagnosticWord(view, kind, word),
    replaceDiagnosticWord: (word, text) => replaceDiagnosticWord(view, word, text),
    replaceDiagnosticMark: (element, text) => replaceDiagnosticMark(view, element, text),
  };
  return facade;
}

/** A size without a unit means points. */
function withUnit(size: string | number | null | undefined): string {
  const text = String(size ?? '').trim();
  return !text || text === 'inherit' || /pt|px|em|rem|%/i.test(text) ? text : `${text}pt`;
}

function chain(commands: EditorCommands): EditorChain {
  const queue: (() => void)[] = [];
  const queued =
    <Args extends unknown[]>(command: (...args: Args) => unknown) =>
    (...args: Args) => {
      queue.push(() => command(...args));
      return links;
    };
  const links: EditorChain = {
    focus: queued(commands.focus),
    toggleBold: queued(commands.toggleBold),
    toggleItalic: queued(commands.toggleItalic),
    toggleUnderline: queued(commands.toggleUnderline),
    setParagraph: queued(commands.setParagraph),
    setHeading: queued(commands.setHeading),
    setTextAlign: queued(commands.setTextAlign),
    run() {
      for (const command of queue.splice(0)) command();
      return true;
    },
  };
  return links;
}
