import { type Clock, Debounce, realClock } from '../../lib/async/clock';
import { whenIdle } from '../../lib/async/pause';
import { publish } from '../../lib/publish';
import { byId } from '../../lib/ui/dom';
import { onPlainSheetKey } from '../plain-sheet/keys';
import { liveElement } from '../sheet/elements';
import { Autosave } from './autosave';
import { isLongManuscript } from './length';

/** What follows a change of the text, in milliseconds after the last one: first for a short, then for a long manuscript. */
const followUps = {
  typing: { statistics: [1000, 4000], save: [3000, 8000], snapshot: [2000, 6000], model: [1400, 5000] },
  pasting: { statistics: [400, 1200], save: [800, 2500], snapshot: [1000, 3000], model: [900, 2800] },
} as const;

const structural = /Paragraph|LineBreak|deleteContentBackward|deleteContentForward/;
/** The browser raises the event before the pasted text is there. */
const pasteArrives = 20;

/** Everything that follows input in the writing sheet. A keystroke itself only raises a counter and restarts timers. */
export class InputPipeline {
  readonly autosave: Autosave;
  readonly #pageLines: Debounce;
  readonly #model: Debounce;

  constructor(
    private readonly clock: Clock = realClock,
    idle: typeof whenIdle = whenIdle,
  ) {
    this.autosave = new Autosave(
      {
        save: async () => (await window.saveLocal?.()) ?? true,
        mayWaitForIdle: () => isLongManuscript() && document.visibilityState === 'visible',
        holdsText: () => !!window.TintenkateSession?.workId,
      },
      clock,
      idle,
    );
    // The lines are measured, so the layout has to have settled.
    this.#pageLines = new Debounce(
      () => requestAnimationFrame(() => requestAnimationFrame(() => window.updateContinuousPageGuides?.())),
      clock,
    );
    this.#model = new Debounce(updateModel, clock);
  }

  /** Attaches the pipeline to an editor element, once per element. */
  wire(editor: HTMLElement | null | undefined) {
    if (!editor || editor.dataset.wired) return;
    editor.dataset.wired = '1';
    editor.addEventListener('focus', () => window.setActive?.(editor));
    editor.addEventListener('input', event => this.#onInput(editor, (event as InputEvent).inputType ?? ''));
    editor.addEventListener('keydown', event => onPlainSheetKey(editor, event));
    editor.addEventListener('paste', () => this.clock.after(pasteArrives, () => this.#onPasted(editor)));
  }

  #onInput(editor: HTMLElement, inputType: string) {
    window.setActive?.(editor);
    window.lastKeystrokeTime = this.clock.now();
    window.__tintenkateUiRevision = (window.__tintenkateUiRevision ?? 0) + 1;
    const long = isLongManuscript();
    this.#follow('typing', long);
    window.invalidateLiveSpellCheck?.();
    if (structural.test(inputType)) this.schedulePageLines(long ? 3200 : 120);
    else if (!long) this.schedulePageLines(500);
  }

  #onPasted(editor: HTMLElement) {
    window.setActive?.(editor);
    const long = isLongManuscript();
    this.#follow('pasting', long);
    this.schedulePageLines(long ? 2800 : 200);
  }

  #follow(kind: keyof typeof followUps, long: boolean) {
    const { statistics, save, snapshot, model } = followUps[kind];
    const index = long ? 1 : 0;
    window.scheduleStats?.(statistics[index]);
    this.autosave.schedule(save[index]);
    window.scheduleRecoveryCheckpoint?.(long);
    window.scheduleLiveWatchers?.();
    if (liveElement()) return;
    // Without an editor the text has neither a history of its own nor blocks that a save could take over cheaply.
    window.scheduleHistorySnapshot?.(snapshot[index]);
    this.#model.start(model[index]);
  }

  /** Has the lines at which pages will end drawn anew. */
  schedulePageLines(delay = 320) {
    this.#pageLines.start(Math.max(delay, isLongManuscript() ? 1800 : 80));
  }
}

/** Keeps the manuscript near a sheet without editor. What fails here is done again by the next save. */
function updateModel() {
  if (liveElement() || !window.TintenkateSession?.mayCapture()) return;
  try {
    const html = window.serializePages?.()[0];
    if (html !== undefined) window.ManuscriptCore?.updateFromHtml(html, 'continuous-editor-idle');
  } catch {}
}

/** Starts what follows input, and publishes how other rooms take part in it. */
export function installInputPipeline() {
  const pipeline = new InputPipeline();
  const { autosave } = pipeline;
  const redraw = (delay: number) => {
    if (document.body.classList.contains('continuous-writing-mode') && byId('pagesStack')) pipeline.schedulePageLines(delay);
  };
  window.addEventListener('resize', () => redraw(300));
  document.fonts?.ready.then(() => redraw(50));
  publish({
    wireEditorOnce: (editor: HTMLElement | null | undefined) => pipeline.wire(editor),
    isLongManuscript,
    refreshLongManuscriptFlag: isLongManuscript,
    scheduleSaveLocal: (delay?: number) => autosave.schedule(delay),
    cancelScheduledAutosave: () => autosave.cancel(),
  });
}
