import { asUndoStep, type BlockLayout, type EditorFacade, type EditorState, liveEditor, type SheetNode } from '../../core/editor/published';
import { publish } from '../../lib/publish';
import { byId, el } from '../../lib/ui/dom';
import { closePopover, openPopover } from '../../lib/ui/popover';
import { RecordFields } from './fields';

type ParagraphLayout = Pick<BlockLayout, 'keepWithNext' | 'pageBreakBefore' | 'firstLineIndentMm' | 'widowOrphan'>;

interface Form {
  keep: boolean;
  break: boolean;
  individual: boolean;
  indent: number;
  widow: 'auto' | 'on' | 'off';
}

const title = 'Absatz- und Seitenkontrolle';
const fields = new RecordFields<Form>('name', 'name');
const indentField = () => fields.control('indent');
const panel = () => byId('tk2ParagraphPanel');
const trigger = () => byId('tk2ParagraphControl');

/** Adds „Absatz“ to the ribbon's tabs: page breaks, indent and lone lines of single paragraphs. */
export function installParagraphControl() {
  publish({
    TintenkateParagraphControl: {
      install: installParagraphControl,
      open,
      apply,
      getState: () => ({ ready: !!panel(), open: panel()?.hidden === false }),
    },
  });
  const before = byId('tintenkateChapterRibbonButton') ?? document.querySelector('.ribbon-tabs [data-ribbon-tab=layout]');
  if (trigger() || !before) return;
  before.after(
    el(
      'button',
      {
        type: 'button',
        id: 'tk2ParagraphControl',
        class: 'ribbon-tab',
        title: 'Absatzkontrolle: Seitenumbruch, Einzug und Zeilenkontrolle',
        'aria-haspopup': 'true',
        'aria-controls': 'tk2ParagraphPanel',
        'aria-expanded': 'false',
        // The author goes on seeing what she has selected.
        onmousedown: (event: Event) => event.preventDefault(),
        onclick: () => (panel()!.hidden ? open() : closePopover(panel())),
      },
      'Absatz ',
      el('span', { 'aria-hidden': 'true' }, '▾'),
    ),
  );
  document.body.append(buildPanel());
}

function buildPanel(): HTMLElement {
  const onsubmit = (event: Event) => {
    event.preventDefault();
    apply();
  };
  const oninput = () => {
    indentField().disabled = !fields.read().individual;
    indentField().setCustomValidity('');
  };
  return el(
    'form',
    { id: 'tk2ParagraphPanel', class: 'tk-popover', 'aria-label': title, novalidate: true, hidden: true, onsubmit, oninput },
    el('div', { class: 'tk-head' }, el('h3', {}, title)),
    el('small', {}, 'Wirkt auf den aktuellen oder alle markierten Absätze. Die Angaben werden mit dem Manuskript gespeichert.'),
    fields.build([
      ['keep', 'Mit nächstem Absatz zusammenhalten'],
      ['break', 'Seitenumbruch vor Absatz'],
      ['individual', 'Eigener Erstzeileneinzug'],
      ['indent', 'Einzug in Millimetern', { min: 0, max: 30, step: 0.5 }],
      ['widow', 'Einzelzeilen vermeiden', { options: { auto: 'Wie im Buchsatz', on: 'Ein', off: 'Aus' } }],
    ]),
    el(
      'div',
      { class: 'tk-pair' },
      el('button', { type: 'button', onclick: close }, 'Abbrechen'),
      el('button', { type: 'submit', class: 'tk-primary' }, 'Übernehmen'),
    ),
  );
}

/** The paragraphs and headings that the selection touches. Those in lists and quotations don't count. */
function selectedBlocks({ doc, selection: { from, to } }: EditorState): { node: SheetNode; position: number }[] {
  const blocks: { node: SheetNode; position: number }[] = [];
  doc.forEach((node, position) => {
    const isText = node.type.name === 'paragraph' || node.type.name === 'heading';
    if (isText && position < to && position + node.nodeSize > from) blocks.push({ node, position });
  });
  return blocks;
}

function open() {
  const editor = liveEditor();
  const first = editor && (selectedBlocks(editor.state)[0]?.node.attrs as ParagraphLayout | undefined);
  if (!first) return void window.customAlert?.('Absatzformatierung', 'Bitte eine Textstelle im Schreibblatt auswählen.', 'ℹ️', 'LAYOUT');
  const individual = first.firstLineIndentMm !== null;
  fields.fill({
    keep: first.keepWithNext,
    break: first.pageBreakBefore,
    individual,
    indent: first.firstLineIndentMm ?? 5,
    widow: first.widowOrphan === null ? 'auto' : first.widowOrphan ? 'on' : 'off',
  });
  indentField().disabled = !individual;
  openPopover(panel()!, trigger()!, { display: 'grid' });
  // Opened from the keyboard, the panel is where Tab goes on.
  if (document.activeElement === trigger()) fields.control('keep').focus();
}

function close() {
  closePopover(panel());
  liveEditor()?.view.focus();
}

function apply() {
  const editor = liveEditor();
  if (!editor || !selectedBlocks(editor.state).length) return close();
  const form = fields.read() as Form;
  const isValid = !form.individual || (form.indent >= 0 && form.indent <= 30);
  indentField().setCustomValidity(isValid ? '' : 'Bitte einen Einzug von 0 bis 30 mm eingeben.');
  if (!isValid) return void indentField().reportValidity();
  const layout: ParagraphLayout = {
    keepWithNext: form.keep,
    pageBreakBefore: form.break,
    firstLineIndentMm: form.individual ? Math.round(form.indent * 10) / 10 : null,
    widowOrphan: form.widow === 'auto' ? null : form.widow === 'on',
  };
  // With everything selected it is one replacement, not a step for each of thousands of paragraphs.
  asUndoStep(() => editor._formatAllBlocks(layout) || formatSelected(editor, layout));
  close();
}

function formatSelected({ state, view }: EditorFacade, layout: ParagraphLayout) {
  const change = state.tr;
  for (const { node, position } of selectedBlocks(state)) {
    const differs = Object.entries(layout).some(([name, value]) => node.attrs[name] !== value);
    if (differs) change.setNodeMarkup(position, undefined, { ...node.attrs, ...layout });
  }
  if (change.docChanged) view.dispatch(change.setStoredMarks(state.storedMarks));
}
