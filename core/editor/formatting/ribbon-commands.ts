import { liftListItem, sinkListItem } from 'prosemirror-schema-list';
import { lineHeights } from '../../model/published';
import { insertBlock } from '../input/insertion';
import type { EditorFacade } from '../published';
import { liveSheet } from '../sheet/live-sheet';
import { formatWholeDocumentBlocks, onLines, setLayout } from './formatting';

type Action = (editor: EditorFacade, value: unknown) => boolean;

const align =
  (value: string): Action =>
  ({ commands }) =>
    commands.setTextAlign(value);
const strike: Action = ({ commands }) => commands.toggleStrike();
const color: Action = ({ commands }, value) => commands.setTextColor(asText(value));
const highlight: Action = ({ commands }, value) => commands.setHighlight(asText(value));
const family: Action = ({ commands }, value) => commands.setFontFamily(asText(value));
const block =
  (name: string, attributes?: Record<string, unknown>): Action =>
  ({ view }) =>
    insertBlock(view, view.state.schema.nodes[name]!.create(attributes));

const sectionBreak = block('sectionBreak');
const pageBreak = block('pageBreak');
const sceneDivider = block('sceneDivider', { mark: '§' });

const actions = new Map<string, Action>(
  Object.entries<Action>({
    justifyLeft: align('left'),
    justifyCenter: align('center'),
    justifyRight: align('right'),
    justifyFull: align('justify'),
    bold: ({ commands }) => commands.toggleBold(),
    italic: ({ commands }) => commands.toggleItalic(),
    underline: ({ commands }) => commands.toggleUnderline(),
    strikeThrough: strike,
    strike,
    foreColor: color,
    forecolor: color,
    hiliteColor: highlight,
    backColor: highlight,
    hilite: highlight,
    fontName: family,
    fontFamily: family,
    fontSize: ({ commands }, value) => commands.setFontSize(asText(value)),
    insertUnorderedList: ({ commands }) => commands.toggleBulletList(),
    insertOrderedList: ({ commands }) => commands.toggleOrderedList(),
    indent: ({ view, _schema }) => onLines(sinkListItem(_schema.nodes.list_item!))(view.state, view.dispatch),
    outdent: ({ view, _schema }) => onLines(liftListItem(_schema.nodes.list_item!))(view.state, view.dispatch),
    formatBlock: (editor, value) => formatBlock(editor, String(value ?? 'p')),
    undo: ({ commands }) => commands.undo(),
    redo: ({ commands }) => commands.redo(),
    insertSectionBreak: sectionBreak,
    sectionBreak,
    insertPageBreak: pageBreak,
    pageBreak,
    insertSceneDivider: sceneDivider,
    sceneDivider,
  }),
);

function asText(value: unknown): string {
  return String(value ?? '');
}

/** Runs a command of the ribbon by its name; false for a name that the sheet does not know. */
export function ribbonCommand(command: string, value?: unknown): boolean {
  const editor = liveSheet();
  return !!editor && !!actions.get(command)?.(editor, value);
}

function formatBlock({ commands, view }: EditorFacade, tag: string): boolean {
  const name = tag.replace(/[<>]/g, '').toLowerCase();
  if (name === 'p' || name === 'div') {
    // A heading or a list in a quotation becomes text of it, its text becomes that of the book.
    const { $from } = view.state.selection;
    const isQuotedText = $from.parent.type.name === 'paragraph' && $from.node(-1).type.name === 'blockquote';
    const isSet = commands.setParagraph();
    return (isQuotedText && commands.toggleBlockquote()) || isSet;
  }
  if (name === 'blockquote') return commands.toggleBlockquote();
  return /^h[1-6]$/.test(name) && commands.setHeading({ level: Number(name[1]) });
}

export function applyBlockFormatPm(tag = 'p'): boolean {
  const name = String(tag).replace(/[<>]/g, '').toLowerCase();
  return name !== 'div' && ribbonCommand('formatBlock', name);
}

/** Sets the line height of the selected text blocks, or of all of them. True also when they have it already. */
export function setLineHeight(value: string | number, wholeDocument = false): boolean {
  const view = liveSheet()?.view;
  const lineHeight = String(value).trim();
  if (!view || !lineHeights.includes(lineHeight)) return false;
  return wholeDocument ? formatWholeDocumentBlocks(view, { lineHeight }, true) : setLayout(view, { lineHeight });
}
