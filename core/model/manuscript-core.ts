/*
 * Keeps one book in memory as a list of blocks and turns what the editors hold into new revisions
 * of it. Updates of the whole book read HTML, pages or parts and compare them with the earlier
 * blocks where they can; edits of a section first find its range in the current state. Both end in
 * `change`, which revises the model at once and writes it after a short wait. Loading, revising
 * and writing share the state of a single `Manuscript`. Counts, plain text and sections are worked
 * out from that state when asked for.
 */
import { activeWorkId } from '../../lib/store/key-value';
import type { LongText } from '../../lib/store/long-text';
import { keepUnchanged } from './blocks/keep-unchanged';
import { blocksFromHtml, blocksFromHtmlSmart } from './blocks/read-blocks';
import { renderBlocks, toLongText } from './blocks/write-block';
import { countsForBlock } from './count';
import { pageChunks } from './pages/page-chunks';
import { blocksFromHtmlAsync, blocksFromPages, blocksFromPagesAsync, joinPages } from './pages/read-pages';
import type { ManuscriptCore } from './published';
import { type ManuscriptBlock, type ManuscriptModel, runsText } from './records';
import { readFrontMatter, replaceRange, toLineHeight, withLineHeight, withoutComment } from './sections/change-sections';
import { chaptersOf, editingSectionsOf, findSection, rangeBetween } from './sections/sections';
import { SheetMemory, type SheetPart } from './sections/sheet-memory';
import { loadForWork } from './storage/load';
import { Manuscript } from './storage/manuscript';

/** These replace the text by another one, so nothing of the earlier blocks is looked for in it. */
const newText = /migration|import|restore|startup|full-rebuild|paste-large|load/i;

const wholeBookRefused = 'Gesamtbuch-Operation während Kapitelmodus nicht erlaubt. Zuerst Gesamtbuch öffnen.';

/** Works something out once for each revision. */
function perModel<T>(workOut: (model: ManuscriptModel | null) => T): (model: ManuscriptModel | null) => T {
  // Only the last model is remembered, and these caches belong to the module, so several cores
  // share them. Models are compared as objects: one that was changed in place would still get its
  // old value.
  let last: { model: ManuscriptModel | null; value: T } | undefined;
  return model => {
    if (last?.model !== model) last = { model, value: workOut(model) };
    return last!.value;
  };
}

const plainTextOf = perModel(model => model?.blocks.map(block => runsText(block.runs)).join('\n\n') ?? '');
const chaptersIn = perModel(model => chaptersOf(model?.blocks ?? []));
const sectionsIn = perModel(model => editingSectionsOf(model?.blocks ?? [], chaptersIn(model)));
const metricsOf = perModel(model => {
  let words = 0;
  // Counts the two line breaks that `plainTextOf` puts between blocks: 3 blocks have 2 gaps, so 4
  // characters. The lower bound keeps an empty book at 0 instead of -2.
  let chars = Math.max(0, (model?.blocks.length ?? 0) - 1) * 2;
  for (const block of model?.blocks ?? []) {
    const counts = countsForBlock(block);
    words += counts.textWords;
    chars += counts.chars;
  }
  // A revision of -1 tells that no book is loaded.
  return { words, chars, revision: model?.revision ?? -1 };
});

export function createManuscriptCore(manuscript = new Manuscript()): ManuscriptCore {
  const sheet = new SheetMemory();
  const blocks = () => manuscript.state?.blocks ?? [];
  const isChapterMode = () => window.TintenkateChapterMode?.isActive() ?? false;

  // The state is new as soon as this returns, while the store follows after `delay` milliseconds.
  // Callers that need the text stored must await `persistNow`.
  function change(next: readonly ManuscriptBlock[], reason: string, delay: number): ManuscriptModel {
    const model = manuscript.revise(next, reason);
    manuscript.schedulePersist(delay);
    return model;
  }

  function updateFromHtml(html: string, reason?: string): ManuscriptModel {
    // In chapter mode the HTML is that of one section, so it is handed over. Read as the whole
    // book here, it would replace all other sections.
    if (isChapterMode()) return window.TintenkateChapterMode!.syncHtml(String(html));
    const earlier = blocks();
    // The reason decides how the text is read, and the pattern matches anywhere in it:
    // 'docx-import' is read afresh, 'continuous-editor-save' is compared with the earlier blocks.
    if (!earlier.length || newText.test(reason ?? '')) return change(blocksFromHtml(html), reason || 'zen-editor', 180);
    return change(keepUnchanged(earlier, blocksFromHtmlSmart(html, earlier).blocks), reason || 'zen-editor-smart', 180);
  }

  function updateFromBlocks(parts: readonly SheetPart[], reason?: string): ManuscriptModel {
    if (isChapterMode()) throw new Error(wholeBookRefused);
    const earlier = blocks();
    const next = sheet.read(parts, earlier);
    // Comparing objects is enough, because the sheet returns the earlier block itself for a part
    // that didn't change. The length is checked too, as blocks removed at the end would otherwise
    // go unnoticed.
    const isSame = next.length === earlier.length && next.every((block, index) => block === earlier[index]);
    return isSame && manuscript.state ? manuscript.state : change(next, reason || 'zen-editor-smart', 180);
  }

  function updateFromPages(pages: readonly string[], reason?: string): ManuscriptModel {
    if (isChapterMode()) throw new Error(wholeBookRefused);
    const earlier = blocks();
    if (!earlier.length || !pages.length || newText.test(reason ?? '')) {
      return change(blocksFromPages(pages), reason || 'normal-editor', 300);
    }
    // Gives one list of blocks for each page, in the order of `pages`, since `joinPages` takes
    // both side by side. Only the first page is compared with the earlier blocks.
    const read = pages.map((page, index) => (index ? blocksFromHtml(page) : blocksFromHtmlSmart(page, earlier).blocks));
    return change(joinPages(pages, read), reason || 'normal-editor-smart', 300);
  }

  function syncFromEditor(): ManuscriptModel | null {
    // Only a clear false stops this; without a session the text is still read.
    if (window.TintenkateSession?.mayCapture() === false) return null;
    const reason = 'sync-from-editor';
    const editor = window.EditorBridge?.getEditor();
    // Must come before the next line, as `updateFromBlocks` throws in chapter mode. The state is
    // read after the flush, so that it includes what was flushed.
    if (editor && isChapterMode()) return window.TintenkateChapterMode!.flush() && manuscript.state;
    if (editor) return updateFromBlocks(editor.getBlocks(), reason);
    // A sheet without an editor; what can't be edited there is a notice, not the book.
    const elements = [...document.querySelectorAll<HTMLElement>('#pagesStack .page-editor')];
    // An element that contains another page is left out, or the text of the inner one would be
    // joined twice.
    const plain = elements.filter(element => element.contentEditable === 'true' && !element.querySelector('.page-editor'));
    // Without an editable page the answer is null; an empty string would be read as a book without
    // text.
    return plain.length ? updateFromHtml(plain.map(element => element.innerHTML).join(''), reason) : null;
  }

  // `range` is a function so that the place is looked up only after the work was checked. With
  // another work loaded, the caller gets the message about the switch and not one about a missing
  // chapter.
  function replace(range: () => [number, number], key: string, html: string | LongText, expectedWorkId?: string | null): ManuscriptModel {
    const { state } = manuscript;
    if (!state || !key) throw new Error('Kapitel nicht geladen');
    if (expectedWorkId && String(expectedWorkId) !== state.workId) {
      throw new Error('Werk wurde gewechselt – Kapitel nicht gespeichert');
    }
    const [start, end] = range();
    const next = replaceRange(state.blocks, start, end, html ?? '');
    // When there is no replacement the state is returned as it is, without a new revision or a
    // write.
    return next ? change(next, 'chapter-edit', 300) : state;
  }

  function rangeOf(sections: ReturnType<typeof chaptersIn>, key: string): [number, number] {
    const section = findSection(sections, String(key));
    if (!section) throw new Error('Kapitelposition geändert – bitte Gesamtansicht prüfen');
    // The end is exclusive, as `slice` takes it in `htmlOf`: a section from 3 to 7 holds blocks 3,
    // 4, 5 and 6.
    return [section.start, section.end];
  }

  function htmlOf(sections: ReturnType<typeof chaptersIn>, which: string | number): string | null {
    const section = findSection(sections, which);
    return section ? renderBlocks(blocks().slice(section.start, section.end)) : null;
  }

  return {
    version: 1,
    loadForWork: (id, pages) => loadForWork(manuscript, id, pages),
    updateFromPages,
    updateFromHtml,
    updateFromBlocks,
    readAhead(parts) {
      const mounted = manuscript.state;
      // Compares the work and not the model, so edits made during the reading don't matter, but a
      // switch to another work does.
      return sheet.readAhead(parts, blocks(), () => manuscript.state?.workId === mounted?.workId);
    },
    // `renew` decides how many of the first blocks give way to the new pages. The default keeps
    // them all; with an `end` of 4, blocks 0 to 3 are dropped and the rest follows the new front.
    prependFrontMatterHtml(html, expectedWorkId, renew = pages => ({ front: pages, end: 0 })) {
      const { state } = manuscript;
      if (!state?.blocks.length) throw new Error('Kein gespeichertes Manuskript geladen');
      if (String(expectedWorkId || activeWorkId()) !== state.workId) {
        throw new Error('Werk wurde gewechselt – Titelei nicht eingefügt');
      }
      const { front, end } = renew(readFrontMatter(html, state.blocks), state.blocks);
      const kept = state.blocks.slice(end);
      change([...front, ...kept], 'front-matter-prepend', 200);
      // The front must have at least one block, whose id is the key returned. `originalBlocks`
      // counts what was kept, not what was there before.
      return { firstKey: front[0]!.id, insertedBlocks: front.length, originalBlocks: kept.length };
    },
    storeInstead: (blocks, reason) => manuscript.storeInstead(blocks, reason),
    persistNow: () => manuscript.persistNow(),
    keepLastChanges: () => !!manuscript.state && manuscript.store.keepLastChanges(manuscript.state),
    schedulePersist: delay => manuscript.schedulePersist(delay),
    toContinuousHtml: () => renderBlocks(blocks()),
    toLongText: () => toLongText(blocks()),
    toPageHtmlChunks: words => pageChunks(blocks(), words),
    getState: () => manuscript.state,
    getPlainText: () => plainTextOf(manuscript.state),
    getMetrics: () => metricsOf(manuscript.state),
    modelFromPages: blocksFromPages,
    modelFromHtml: blocksFromHtml,
    modelFromHtmlSmart: blocksFromHtmlSmart,
    modelFromPagesAsync: blocksFromPagesAsync,
    modelFromHtmlAsync: (html, progress) => blocksFromHtmlAsync(html, progress),
    syncFromEditor,
    listChapters: () => chaptersIn(manuscript.state),
    getChapterHtml: which => htmlOf(chaptersIn(manuscript.state), which),
    replaceChapterHtml: (key, html, workId) => replace(() => rangeOf(chaptersIn(manuscript.state), key), key, html, workId),
    listEditingSections: () => sectionsIn(manuscript.state),
    getEditingSectionHtml: which => htmlOf(sectionsIn(manuscript.state), which),
    replaceEditingSectionHtml(key, html, workId, endKey) {
      const range = () => {
        // Without `endKey` one section is replaced, otherwise the range that the two keys enclose.
        // Both are looked up in the present blocks, so an outdated key throws before anything is
        // overwritten.
        if (endKey === undefined) return rangeOf(sectionsIn(manuscript.state), key);
        const found = rangeBetween(blocks(), key, endKey);
        if (!found) throw new Error('Abschnittsgrenze nicht mehr gültig – nichts überschrieben');
        return found;
      };
      return replace(range, key, html, workId);
    },
    removeCommentAnchorId(id) {
      const next = id ? withoutComment(blocks(), id) : null;
      // Null means that no block had this comment, so no revision is made and the answer is false.
      if (next) change(next, 'comment-anchor-removed', 150);
      return next !== null;
    },
    setGlobalLineHeight(value) {
      const lineHeight = toLineHeight(value);
      if (!lineHeight || !manuscript.state) return false;
      const next = withLineHeight(blocks(), lineHeight);
      if (next) change(next, 'global-line-height', 300);
      // True means that the value was valid and a book is loaded, even if its blocks already had
      // this line height and nothing changed.
      return true;
    },
  };
}
