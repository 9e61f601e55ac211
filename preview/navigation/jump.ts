import { type EditorView, goBelowHeading, liveEditor } from '../../core/editor/published';
import { yieldToBrowser } from '../../lib/async/pause';
import { activeWorkId } from '../../lib/store/key-value';
import { reasonOf } from '../../lib/text';
import { byId, el } from '../../lib/ui/dom';
import { countUnits } from '../pages/cut';
import { textOf } from '../pages/hyphens';
import { previewPages } from '../pages/pages';
import type { PageEditJump } from '../published';
import { type PagePiece, placeOf, stretchesInManuscript, stretchesInSheet, unitsBefore } from './text-places';

const marked = '.preview-page-editor > [data-tk2-doc-index]';
const withoutCaret = 'img, hr, .scene-divider, .book-section-break';
const returnMark = 'tk2-return-available';
const isPageViewOpen = () => document.body.classList.contains('page-preview-mode');

/** From a page to its place in the writing sheet, and back. It moves the caret and nothing else. */
class PageJump implements PageEditJump {
  #busy = false;
  #lastPage = 1;
  /** The work whose author has chosen to stay in chapter mode. She is not asked again at every jump. */
  #staysInChapters: string | null = null;

  readonly #status = el('span', { class: 'tk2-jump-info', role: 'status' });
  readonly #edit = el(
    'button',
    {
      type: 'button',
      class: 'tk2-to-editor',
      title: 'Springt zum ersten Manuskriptabsatz auf der aktuell gewählten Druckseite',
      onclick: () => this.jumpOnPage(),
    },
    '✎ Im Schreibblatt bearbeiten',
  );
  readonly #return = el(
    'button',
    {
      type: 'button',
      id: 'tk2ReturnToPrintPage',
      title: 'Druckseitenansicht an der zuletzt bearbeiteten Seite wieder öffnen',
      onclick: () => this.#returnToPage(),
    },
    '↩ Zur Druckseite',
  );

  constructor() {
    const [bar, view] = [byId('tk2PreviewNavigation'), byId('pagePreviewView')];
    if (!bar || !view) return;
    bar.append(this.#edit, this.#status);
    document.body.append(this.#return);
    view.addEventListener('dblclick', event => this.#onDoubleClick(event));
    window.addEventListener('tintenkate:work-changed', () => document.body.classList.remove(returnMark));
  }

  getState() {
    return { busy: this.#busy, lastPage: this.#lastPage, returnAvailable: document.body.classList.contains(returnMark) };
  }

  async jumpOnPage(): Promise<boolean> {
    const pages = previewPages();
    const active = (window.TintenkatePageNavigation?.getState().activePage ?? 1) - 1;
    for (const page of [...pages.slice(active), ...pages.slice(0, active).reverse()]) {
      const block = page.querySelector<HTMLElement>(`${marked}:not(${withoutCaret})`);
      if (!block) continue;
      const isThere = await this.jump(block);
      if (isThere) goBelowHeading();
      return isThere;
    }
    return this.#refuse('Diese Druckseite enthält keine bearbeitbare Manuskriptstelle.');
  }

  async jump(block: HTMLElement, offset = 0, leansBack = false): Promise<boolean> {
    if (this.#busy) return this.#refuse('Ein Sprung läuft noch. Bitte einen Moment warten und erneut versuchen.');
    if (!isPageViewOpen()) return this.#refuse('Die Druckseitenansicht ist nicht aktiv.');
    if (!block.isConnected) return this.#refuse('Die Druckseite wurde neu aufgebaut. Bitte erneut klicken.');
    const [index, start] = [Number(block.dataset.tk2DocIndex), Number(block.dataset.tk2UnitStart)];
    if (![index, start].every(number => Number.isSafeInteger(number) && number >= 0)) {
      return this.#refuse('Diese Stelle lässt sich keiner Position im Manuskript zuordnen. Bitte die Druckseiten neu öffnen.');
    }
    const page = Number(block.closest<HTMLElement>('.preview-paper')?.dataset.previewPage) || 1;
    const text = (!block.querySelector('br, img, hr') && textOf(block)) || null;
    const target = { index, piece: { start, text, length: countUnits(block) }, offset: Math.max(0, offset || 0), leansBack };

    this.#setBusy(true);
    this.#status.textContent = 'Textstelle wird geöffnet …';
    try {
      if (await this.#openWholeBook()) selectInSheet(target);
      else await selectInSection(target);
      // The sheet has a place in the window only once it is shown again.
      await yieldToBrowser();
      const view = liveEditor()?.view;
      if (view && !isPageViewOpen()) scrollToCaret(view);
      this.#lastPage = page;
      document.body.classList.add(returnMark);
      this.#status.textContent = '';
      return true;
    } catch (error) {
      return this.#refuse(reasonOf(error));
    } finally {
      this.#setBusy(false);
    }
  }

  /** False when the sheet goes on holding one section. */
  async #openWholeBook(): Promise<boolean> {
    const mode = window.TintenkateChapterMode;
    const workId = activeWorkId();
    if (!mode?.isActive()) return true;
    if (this.#staysInChapters === workId) return false;
    const hasLeft = await mode.leave();
    if (activeWorkId() !== workId) throw new Error('Gesamtbuch konnte nicht geöffnet werden.');
    if (!hasLeft) this.#staysInChapters = workId;
    return hasLeft;
  }

  #onDoubleClick(event: MouseEvent) {
    const block = (event.target as Element).closest<HTMLElement>(marked);
    if (!block || this.#busy || !isPageViewOpen()) return;
    event.preventDefault();
    getSelection()?.removeAllRanges();
    const point = document.caretPositionFromPoint?.(event.clientX, event.clientY);
    if (!point || !block.contains(point.offsetNode)) return void this.jump(block);
    const { offsetNode, offset } = point;
    // The end of one item of a list and the start of the next have the same number of units before them.
    void this.jump(block, unitsBefore(block, offsetNode, offset), offsetNode instanceof Text && offset > 0);
  }

  async #returnToPage() {
    if (this.#busy) return;
    this.#setBusy(true);
    try {
      if (!window.showTintenkatePagePreview) throw new Error('Druckseitenvorschau ist nicht verfügbar.');
      await window.showTintenkatePagePreview();
      document.body.classList.remove(returnMark);
      const goBack = () => window.TintenkatePageNavigation?.goToPage(this.#lastPage);
      if (!goBack()) requestAnimationFrame(goBack);
    } catch (error) {
      console.error('[Vavadorozevi 2.0: Zurück zur Druckseite]', error);
      void window.customAlert?.('Druckseitenansicht', reasonOf(error));
    } finally {
      this.#setBusy(false);
    }
  }

  #setBusy(busy: boolean) {
    this.#busy = this.#edit.disabled = this.#return.disabled = busy;
  }

  #refuse(message: string): false {
    console.warn('[Vavadorozevi 2.0: Vorschau → Schreibblatt]', message);
    this.#status.textContent = message;
    void window.customAlert?.('Im Schreibblatt bearbeiten', message, 'ℹ').then(() => {
      if (this.#status.textContent === message) this.#status.textContent = '';
    });
    return false;
  }
}

interface Target {
  /** Among the book's top-level blocks. */
  index: number;
  piece: PagePiece;
  offset: number;
  leansBack: boolean;
}

function selectInSheet({ index, piece, offset, leansBack }: Target) {
  const editor = liveEditor();
  if (!editor) throw new Error('Der Schreibeditor ist momentan nicht verfügbar.');
  const { doc, tr } = editor.state;
  if (index >= doc.childCount) throw new Error('Die Textstelle konnte nicht sicher zugeordnet werden.');
  const place = placeOf(stretchesInSheet(doc, index), piece, offset, leansBack);
  if (!window.EditorKit) throw new Error('Die Editor-Auswahl ist nicht verfügbar.');
  window.TintenkateLargeBookStage2?.suspend();
  window.showTintenkateWritingView?.({ focus: false });
  editor.view.dispatch(tr.setSelection(window.EditorKit.TextSelection.create(doc, place.start + place.offset)));
  editor.view.focus();
}

/** Opens the section in which the place lies. A list that began on an earlier page has its first item there. */
async function selectInSection({ index, piece, offset, leansBack }: Target) {
  const first = document.querySelector(`#pagePreviewStack [data-tk2-doc-index="${index}"]`);
  const firstId = first?.getAttribute('data-block-id') ?? first?.querySelector('[data-block-id]')?.getAttribute('data-block-id') ?? null;
  const blocks = window.ManuscriptCore?.syncFromEditor()?.blocks ?? [];
  const place = placeOf(stretchesInManuscript(blocks, firstId), piece, offset, leansBack);
  if (!(await window.showPassage?.({ blockId: place.start, from: place.offset }, { behavior: 'instant' })))
    throw new Error('Gesamtbuch konnte nicht geöffnet werden.');
}

/** Brings the caret a little above the middle of what the bars leave of the window, without any motion. */
function scrollToCaret(view: EditorView) {
  const bars = document.querySelector('.document-strip')?.getBoundingClientRect().bottom ?? 0;
  const { top } = view.coordsAtPos(view.state.selection.from);
  window.scrollBy({ top: top - bars - 0.38 * (innerHeight - bars), behavior: 'instant' });
}

export function installPageJump() {
  window.TintenkatePageEditJump ??= new PageJump();
}
