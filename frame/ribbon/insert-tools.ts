import type { Transaction } from '../../core/editor/published';
import { asUndoStep, holdSheet, liveEditor, setInLook, titleReached } from '../../core/editor/published';
import { el } from '../../lib/ui/dom';
import { endClick } from '../../lib/ui/second-click';
import { saveChange } from '../input/save-change';
import { rememberSelection, restoreSelection, runPlainCommand } from '../plain-sheet/tools';
import { sheetAround } from '../sheet/elements';
import { makeChapterHeading } from './chapter-heading';
import { boxSelection, breakSection, insertBlocks, joinSections, linkAddress, linkAt, removeLinks, setLink } from './insert-blocks';
import { liftManualBreaks } from './lift-breaks';
import { keepFocus, keepSelection, sheetHasChanged } from './sheet-tools';

const emptyParagraph = () => el('p', {}, el('br'));
const fixed = { contenteditable: 'false' };
const pageBreak = (label = '┼ Seitenumbruch') =>
  el(
    'div',
    { 'data-manual-page-break': '1', class: 'manual-page-break', ...fixed },
    el('span', { class: 'manual-page-break-label' }, label),
  );
const blankPage = (label?: string) =>
  el(
    'div',
    { 'data-intentional-blank': '1', class: 'intentional-blank-page', ...fixed },
    label && el('span', { class: 'intentional-blank-label' }, label),
  );
const sectionBreak = () => el('div', { 'data-book-section-break': '1', class: 'book-section-break', ...fixed });
const sceneDivider = (sign: string) => el('div', { class: 'scene-divider', ...fixed }, sign);

type Refusal = readonly [title: string, message: string, kicker: string];

const unchanged = 'konnte nicht eingefügt werden. Der Manuskripttext blieb unverändert.';

/** What the test mode says when the editor declines something. */
const refusals = {
  markup: [
    'Vavadorozevi 2.0',
    'Dieses Spezialelement wird im Testmodus noch nicht unterstützt. Dein Manuskript wurde nicht verändert. Schalte den Testmodus für diese Funktion vorübergehend aus.',
    'EINFÜGEN',
  ],
  blankPage: ['Leerseite', `Die Leerseite ${unchanged}`, 'EINFÜGEN'],
  sectionBreak: ['Abschnittsumbruch', `Der Abschnittsumbruch ${unchanged}`, 'EINFÜGEN'],
  textBox: ['Textfeld', `Das Textfeld ${unchanged}`, 'OK'],
} satisfies Record<string, Refusal>;

/** Right after a chapter was chosen, a break belongs before its title, not between the title and the text. */
function stepBeforeTitle() {
  const editor = liveEditor();
  const title = editor && titleReached(editor.state);
  if (!editor || title === null) return;
  const { doc, tr } = editor.state;
  editor.view.dispatch(tr.setSelection(window.EditorKit!.TextSelection.create(doc, title)));
}

const clicks: Record<string, () => void> = {
  insertPageBreak() {
    stepBeforeTitle();
    insert(pageBreak(), emptyParagraph());
  },
  insertBlankPage() {
    stepBeforeTitle();
    if (liveEditor()) insertOr(refusals.blankPage, blankPage(), emptyParagraph());
    // A plain sheet draws no pages, so the blank one is fenced in.
    else {
      insert(
        pageBreak('┼ Seitenende vor Leerseite'),
        blankPage('▱ Absichtlich eingefügte Leerseite'),
        pageBreak('┼ Weiter nach Leerseite'),
        emptyParagraph(),
      );
    }
  },
  insertSectionBreak() {
    stepBeforeTitle();
    if (window.TintenkateEditor2?.isEnabled()) {
      insertByBridge(() => window.EditorBridge?.ribbonCommand('insertSectionBreak'), refusals.sectionBreak);
      return;
    }
    const editor = liveEditor();
    const parted = editor && breakSection(editor.state);
    if (parted) dispatch(parted);
    else insert(sectionBreak(), emptyParagraph());
  },
  insertTextBox() {
    const editor = liveEditor();
    if (editor && !editor.state.selection.empty) {
      const boxed = boxSelection(editor.state);
      if (boxed) return dispatch(boxed);
      // A title or list stays whole, whatever of it is selected, and the box stands behind it.
      const { doc, selection, tr } = editor.state;
      const { parent, parentOffset, pos } = selection.$to;
      const end = parent.isTextblock && parentOffset ? selection.$to.end() : pos;
      editor.view.dispatch(tr.setSelection(window.EditorKit!.Selection.near(doc.resolve(end), -1)));
    } else if (!editor) {
      restoreSelection()?.range.collapse(false);
      rememberSelection();
    }
    // Browsers join the first paragraph that they insert with the one at the caret, and so does the test mode.
    const before = editor && !window.TintenkateEditor2?.isEnabled() ? [] : [emptyParagraph()];
    insertOr(refusals.textBox, ...before, el('p', { class: 'editor-textbox', 'data-tk-textbox': '1' }, 'Textfeld'), emptyParagraph());
    selectTextBefore();
  },
  chapterHeadingBtn: makeChapterHeading,
  insertDateBtn: () => insertText(new Date().toLocaleDateString('de-DE')),
  insertTimeBtn: () => insertText(new Date().toLocaleTimeString('de-DE', { hour: '2-digit', minute: '2-digit' })),
  insertLinkBtn: askForLink,
  removeLinkBtn() {
    const editor = liveEditor();
    const change = editor && removeLinks(editor.state);
    if (change) dispatch(change);
    else if (!editor) runPlainCommand('unlink');
  },
};

/** The tools of the Insert tab. Images, initials and running heads have their own. */
export function installInsertTools() {
  const panel = document.querySelector<HTMLElement>('[data-ribbon-panel=insert]')!;
  window.liftManualBreaks = liftManualBreaks;
  panel.addEventListener('mousedown', keepFocus);
  panel.addEventListener('click', event => {
    const button = (event.target as Element).closest('button');
    if (!button) return;
    const { symbol } = button.dataset;
    // Of signs several may be wanted.
    if (symbol) return insertText(symbol);
    endClick();
    if (button.matches('.insert-divider')) insert(sceneDivider(button.dataset.divider?.trim() || '* * *'), emptyParagraph());
    else clicks[button.id]?.();
  });
  document.addEventListener('keydown', joinOnBackspace, true);
  window.addEventListener('tintenkate:legacy-blank-pages-converted', tellOfBlankPages);
}

/** Puts blocks in place of the selection, in one undo step, and saves them. */
function insert(...blocks: HTMLElement[]) {
  insertOr(refusals.markup, ...blocks);
}

function insertOr(refusal: Refusal, ...blocks: HTMLElement[]) {
  const html = blocks.map(block => block.outerHTML).join('');
  const editor = liveEditor();
  if (!editor) {
    runPlainCommand('insertHTML', html);
    liftManualBreaks(sheetAround(getSelection()?.anchorNode));
    return saveInsertion();
  }
  const { content } = editor._parseHtml(html);
  const hasWords = content.textBetween(0, content.size).length > 0;
  if (!window.TintenkateEditor2?.isEnabled()) {
    return dispatch(insertBlocks(editor.state, hasWords ? setInLook(editor.state, content) : content));
  }
  // In the test mode the text behind the caret joins the last paragraph.
  insertByBridge(() => window.EditorBridge?.insertHtmlAtSelection(html), refusal);
}

function insertByBridge(command: () => boolean | undefined, [title, message, kicker]: Refusal) {
  if (asUndoStep(command)) saveInsertion();
  else void window.customAlert?.(title, message, '⚠️', kicker);
}

function dispatch(change: Transaction) {
  const view = liveEditor()!.view;
  asUndoStep(() => view.dispatch(change));
  view.focus();
  saveInsertion();
}

/** Selects the text before the caret's paragraph, so that typing takes the place of what stands there as an example. */
function selectTextBefore() {
  const editor = liveEditor();
  const kit = window.EditorKit;
  if (!editor || !kit) return;
  const { $from } = editor.state.selection;
  const end = $from.depth ? $from.before() - 1 : 0;
  const example = editor.state.doc.resolve(Math.max(0, end)).parent;
  if (!example.attrs.textbox) return;
  editor.view.dispatch(editor.state.tr.setSelection(kit.TextSelection.create(editor.state.doc, end - example.content.size, end)));
}

function saveInsertion() {
  void saveChange();
  setTimeout(() => window.updateContinuousPageGuides?.(), 80);
}

function insertText(text: string) {
  if (liveEditor()) asUndoStep(() => window.EditorBridge?.insertTextAtSelection(text));
  else if (restoreSelection()) runPlainCommand('insertText', text);
}

async function askForLink() {
  const editor = liveEditor();
  const before = (editor && linkAt(editor.state)?.href) || 'https://';
  const isSameSheet = holdSheet();
  const answer = await window.customPrompt?.('Hyperlink einfügen', 'Adresse des Links:', before, 'FORMATIERUNG');
  if (!answer?.trim() || answer.trim() === 'https://') return;
  const href = linkAddress(answer.trim());
  if (!href) {
    window.customAlert?.('Hyperlink', 'Ein Link kann zu einer Webseite, einer E-Mail-Adresse oder einer Telefonnummer führen.', '⚠️');
    return;
  }
  if (!isSameSheet()) window.customAlert?.('Hyperlink', sheetHasChanged, '⚠️');
  else if (editor) dispatch(setLink(editor.state, href));
  else runPlainCommand('createLink', href);
}

/** Must see the key before the editor does, which would only select the section break. */
function joinOnBackspace(event: KeyboardEvent) {
  if (event.key !== 'Backspace' || event.isComposing || event.defaultPrevented) return;
  const editor = liveEditor();
  if (!editor?.view.dom.contains(event.target as Node)) return;
  // The caret may have been moved by the key right before this one.
  keepSelection();
  const joined = joinSections(editor.state);
  if (!joined) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  dispatch(joined);
}

function tellOfBlankPages(event: Event) {
  const count = Number((event as CustomEvent<{ count?: number }>).detail?.count) || 0;
  if (!count) return;
  const converted = count === 1 ? 'alte Leerseite wurde' : 'alte Leerseiten wurden';
  const message = `${count} ${converted} in echte Leerseiten umgewandelt. Sie erscheinen jetzt auch in der Seitenansicht. Der vorherige Stand wurde gesichert.`;
  setTimeout(() => window.customAlert?.('Leerseiten aktualisiert', message, '✅', 'OK'), 800);
}
