import {
  type ManuscriptBlock,
  type ManuscriptCore,
  type ManuscriptModel,
  type ManuscriptSection,
  picturesLength,
  rangeBetween,
} from '../../core/model/published';
import { activeWorkId, textOr, writeText } from '../../lib/store/key-value';
import { LongText, longestText } from '../../lib/store/long-text';
import { workKeys } from '../../lib/store/stored-keys';
import { reasonOf } from '../../lib/text';
import { focusHome, isFocusIdle } from '../../lib/ui/focus';
import { nativeAlert } from '../../lib/ui/native-box';
import { mountSheet } from '../mount';
import { chapterStands, expectChapter, writeTyped } from '../opening/early-keys';
import { writeOpenPages } from '../page-copies';
import { caretPlace, leaveTitle, putCaret } from '../position/caret';
import { blockAt, type Place, recounted } from '../position/place';
import { readPosition } from '../position/record';
import type { ChapterMode, SessionLock, TintenkateSession } from '../published';
import { refreshChapterControls } from './menu';
import { isLongBook, longBook, sectionAt, sectionLike } from './sections';

const preferenceKey = workKeys.chapterMode.key;
const wholeBookPreferred = 'off';

const tooLarge =
  'Die Bilder dieses Buches sind zusammen zu groß, um alle auf einmal zu zeigen. Es bleibt kapitelweise geöffnet; Text und Bilder sind gespeichert.';

/** The section in the sheet, known by the ids of its first block and of the first block after it. */
interface Mounted {
  readonly workId: string;
  readonly key: string;
  readonly endKey: string | null;
}

interface Options {
  skipSave?: boolean;
  lock?: SessionLock;
}

interface Change {
  /** Begins the message when it fails. */
  name: string;
  notSaved: string;
  /** Asked after the save; false leaves everything as it is. */
  confirm?(model: ManuscriptCore): Promise<boolean | undefined>;
  /** Whether the author goes on where the caret stands, instead of at the first line. */
  keepsCaret: boolean;
  /** What to mount, and what chapter mode is then. Throws when that does not exist. */
  target(model: ManuscriptCore, workId: string, caretBlock: number): { html: string; mounted: Mounted | null };
}

/** Holds one section of a long book in the sheet, while only the manuscript model holds the whole. */
export class ChapterModeController implements ChapterMode {
  #mounted: Mounted | null = null;
  /** What the latest `prepareStartup` chose; nothing changes before its mount has worked. */
  #chosen: Mounted | null = null;
  #changing = false;

  constructor(
    private readonly session: Pick<TintenkateSession, 'mayCapture' | 'workId' | 'phase' | 'lockedBy'>,
    private readonly mount: typeof mountSheet = mountSheet,
    private readonly longest = longestText,
  ) {}

  isActive(): boolean {
    return this.#mounted !== null && this.#mounted.workId === activeWorkId();
  }

  activeKey(): string | null {
    return this.#mounted?.key ?? null;
  }

  mountedBlocks(): readonly ManuscriptBlock[] | null {
    const blocks = window.ManuscriptCore?.getState()?.blocks ?? [];
    const range = this.#mounted && rangeBetween(blocks, this.#mounted.key, this.#mounted.endKey);
    return range ? blocks.slice(...range) : null;
  }

  chapters(): readonly ManuscriptSection[] {
    return window.ManuscriptCore?.listEditingSections() ?? [];
  }

  prepareStartup(workId: string): string | null {
    this.#chosen = null;
    const model = window.ManuscriptCore;
    const blocks = model?.getState()?.blocks;
    const preferred = textOr(preferenceKey(workId), '') || null;
    if (!model || !blocks) return null;
    const isTooLarge = picturesLength(blocks) > this.longest;
    if (preferred === wholeBookPreferred && !isTooLarge) return null;
    const sections = model.listEditingSections();
    const last = (preferred && sectionAt(sections, blocks, preferred)) || ((isTooLarge || isLongBook(blocks)) && sections[0]);
    const section = last && (sectionOfCaret(sections, blocks, workId, preferred) ?? last);
    const html = section && model.getEditingSectionHtml(section.index);
    if (!html) return null;
    this.#chosen = mountedAs(section, blocks, workId);
    return html;
  }

  commitStartup(workId: string) {
    this.#mounted = this.#chosen?.workId === workId ? this.#chosen : null;
    if (this.#mounted) writeText(preferenceKey(workId), this.#mounted.key);
  }

  syncHtml(html: string): ManuscriptModel {
    const model = window.ManuscriptCore;
    if (!model || !this.#mounted || !this.isActive()) throw new Error('Kapitelmodus nicht verfügbar');
    if (String(html ?? '') !== window.EditorBridge?.getEditor()?.getHTML()) {
      throw new Error('Eine Fremdfunktion möchte im Kapitelmodus andere Daten speichern. Gesamtansicht öffnen.');
    }
    const { key, workId, endKey } = this.#mounted;
    return model.replaceEditingSectionHtml(key, html, workId, endKey);
  }

  flush(): true {
    const model = window.ManuscriptCore;
    if (!this.#mounted || !this.isActive()) return true;
    const editor = window.EditorBridge?.getEditor();
    if (!model || !editor) throw new Error('Kapiteleditor nicht erreichbar');
    const { key, workId, endKey } = this.#mounted;
    model.replaceEditingSectionHtml(key, new LongText(editor.getBlocks()), workId, endKey);
    return true;
  }

  enter(which?: string | number | ManuscriptSection, options: Options = {}): Promise<boolean> {
    // The save that comes first may change the key.
    const wanted = typeof which === 'string' ? (this.chapters().find(({ key }) => key === which) ?? which) : which;
    return this.#change(options, {
      name: 'Kapitelmodus',
      notSaved: this.isActive() ? 'Kapitel konnte nicht gespeichert werden' : 'Gesamtbuch konnte nicht gespeichert werden',
      keepsCaret: which === undefined,
      target(model, workId, caretBlock) {
        const { blocks } = model.getState()!;
        const sections = model.listEditingSections();
        const section =
          typeof wanted === 'string'
            ? sectionAt(sections, blocks, wanted)
            : typeof wanted === 'object'
              ? sectionLike(sections, blocks, wanted)
              : sections[wanted ?? sections.findLastIndex(({ start }) => start <= caretBlock)];
        if (!section) throw new Error('Kapitel nicht gefunden');
        const html = model.getEditingSectionHtml(section.index);
        if (html === null) throw new Error('Kapitelinhalt fehlt');
        return { html, mounted: mountedAs(section, blocks, workId) };
      },
    });
  }

  async leave(options: Options = {}): Promise<boolean> {
    if (!this.isActive()) return true;
    return this.#change(options, {
      name: 'Gesamtbuch',
      notSaved: 'Kapitel konnte nicht gespeichert werden',
      keepsCaret: true,
      confirm: async model => {
        if (picturesLength(model.getState()!.blocks) > this.longest) throw new Error(tooLarge);
        return model.getMetrics().chars < longBook || confirmWholeBook();
      },
      target: model => ({ html: model.toContinuousHtml(), mounted: null }),
    });
  }

  refresh() {
    refreshChapterControls(this);
  }

  /**
   * Saves, then exchanges what is in the sheet. The author may go on typing until the exchange itself, which happens in one turn:
   * last words into the manuscript, mount, new state. Until then, and when it fails, the state is the old one.
   */
  async #change({ skipSave, lock }: Options, { name, notSaved, keepsCaret, confirm, target }: Change): Promise<boolean> {
    const workId = activeWorkId();
    const mayGoOn = () => activeWorkId() === workId && this.session.phase !== 'loading' && (!this.session.lockedBy || !!lock);
    if (this.#changing || !mayGoOn()) return false;
    this.#changing = true;
    expectChapter();
    let place: Place | null = null;
    try {
      const saved = skipSave || !this.session.workId || (await window.saveLocal?.({ lock }));
      if (!mayGoOn()) return false;
      if (!saved) throw new Error(notSaved);
      const model = window.ManuscriptCore;
      if (model?.getState()?.workId !== workId) throw new Error('Kein Manuskript geladen');
      if (confirm) {
        // The question waits until the author pauses. Until then she goes on in the text that she has.
        writeTyped();
        if (isFocusIdle()) focusHome();
        if (!(await confirm(model)) || !mayGoOn()) return false;
        expectChapter();
      }
      const isTaken = !skipSave && this.session.mayCapture(lock);
      if (isTaken) this.#takeLastWords(model);
      const { blocks } = model.getState()!;
      const before = this.isActive() ? this.activeKey() : null;
      const caret = keepsCaret ? caretPlace() : null;
      const { html, mounted } = target(model, workId, caret ? blockAt(blocks, caret, before) : 0);
      // What is in the sheet already stays there, with its undo history.
      if (!isTaken || !mounted || !this.#holds(mounted)) {
        this.#exchange(html, mounted, workId, isTaken && before ? model.getEditingSectionHtml(before) : null);
      }
      place = caret && recounted(blocks, caret, before, mounted?.key ?? null);
      if (!mounted) void writeOpenPages([html]);
    } catch (error) {
      console.error('[Kapitelmodus]', error);
      void nativeAlert(`${name}: ${reasonOf(error)}`);
      return false;
    } finally {
      this.#changing = false;
      chapterStands();
    }
    writeText(preferenceKey(workId), this.#mounted?.key ?? wholeBookPreferred);
    window.updateContinuousWritingSheetLayout?.();
    this.refresh();
    window.showTintenkateWritingView?.({ focus: false });
    window.updateUndoRedoButtons?.();
    if (place) putCaret(place, 'instant');
    else {
      window.EditorBridge?.focus('start');
      leaveTitle();
      // The window still stands where the text before was read.
      scrollTo({ top: 0, behavior: 'instant' });
    }
    focusHome();
    return true;
  }

  #holds({ key, endKey }: Mounted): boolean {
    return this.isActive() && this.#mounted?.key === key && this.#mounted.endKey === endKey;
  }

  #takeLastWords(model: ManuscriptCore) {
    if (this.isActive()) {
      this.flush();
      return;
    }
    const editor = window.EditorBridge?.getEditor();
    if (editor) model.updateFromBlocks(editor.getBlocks(), 'continuous-editor-save');
    else model.updateFromHtml(window.serializePages?.()[0] ?? '', 'continuous-editor-save');
  }

  /** Undefined when it is too much for one text. It is saved by then. */
  #sheetHtml(): string | undefined {
    const editor = window.EditorBridge?.getEditor();
    if (editor && new LongText(editor.getBlocks()).length > this.longest) return undefined;
    return this.isActive() ? editor?.getHTML() : window.serializePages?.()[0];
  }

  #exchange(html: string, mounted: Mounted | null, workId: string, left: string | null) {
    const before = this.session.workId === workId ? this.#sheetHtml() : undefined;
    const commit = () => {
      this.#mounted = mounted;
    };
    if (this.mount(html, workId, commit, left)) return;
    if (before !== undefined) this.mount(before, workId);
    throw new Error('Der Editor des Schreibblatts konnte nicht geladen werden. Der Text ist gespeichert.');
  }
}

/** A new heading, or its length, may have divided the section that was in the sheet, with the caret in a later one. */
function sectionOfCaret(
  sections: readonly ManuscriptSection[],
  blocks: readonly ManuscriptBlock[],
  workId: string,
  mounted: string | null,
): ManuscriptSection | undefined {
  const position = readPosition(workId, mounted);
  if (!position || (mounted && position.sectionKey !== mounted)) return undefined;
  const at = blockAt(blocks, position, position.sectionKey, position.sectionEnd);
  return at < 0 ? undefined : sections.findLast(({ start }) => start <= at);
}

function mountedAs(section: ManuscriptSection, blocks: readonly ManuscriptBlock[], workId: string): Mounted {
  return { workId, key: section.key, endKey: blocks[section.end]?.id ?? null };
}

async function confirmWholeBook() {
  return window.customConfirm?.(
    'Großes Manuskript',
    'Die Gesamtansicht kann bei diesem langen Manuskript den Editor blockieren. Weiterhin kapitelweise bearbeiten?',
    'Trotzdem Gesamtbuch öffnen',
    'Im Kapitelmodus bleiben',
  );
}
