import { untilAborted } from '../lib/async/abortable';
import { activeWorkId } from '../lib/store/key-value';
import { reasonOf } from '../lib/text';
import { busy } from '../lib/ui/busy';
import type { AiTask } from './published';

/** Asks the model of a task. Rejects when the answer is no longer wanted, so that a chain of questions ends there. */
export type Ask = (task: AiTask, prompt: string, systemPrompt?: string) => Promise<string>;

/**
 * Tells what to say beside a result whose model found no end or broke off; empty for a whole one. Where nobody asks, the author gets a notice.
 */
export type CutOff = () => string;

/** One use of a tool, from the click to what the author sees. */
export interface ToolRun<T> {
  /** Waits meanwhile and can't start a second run; with `busyText` it says so. */
  button?: HTMLButtonElement | null;
  busyText?: string;
  /** False ends the run before anything is asked; tell the author why. */
  check?(): boolean | Promise<boolean>;
  /** Shows that an answer is awaited. */
  wait?(): void;
  /** Asks, once or several times, and reads the reply. Changes nothing: the result may yet be dropped. */
  ask(ask: Ask, isWanted: () => boolean): Promise<T>;
  /** Shows or stores the result. Called only for the newest run, while the work that it began in is open. */
  show(result: T, cutOff: CutOff): unknown;
  /** Shows a failure of `ask` or `show` in German; without it a notice does. */
  fail?(message: string, error: unknown): unknown;
  /** Takes the waiting sign away when the answer was dropped. Not called when a newer run has taken over. */
  drop?(): void;
}

export type ToolOutcome = 'shown' | 'failed' | 'dropped' | 'declined';

const tell = (message: string) => window.customAlert?.('Fehler', message, '⚠️', 'KI');

/** In the middle of a switch the new work is the active one already, while the sheet still holds the text of the old one. */
const isBookChanging = () => window.TintenkateSession?.phase === 'loading';

/**
 * Something that asks a model. Of its runs only the newest counts; tools that show their results in one place share one. What is no longer
 * wanted is taken back, so that a local model, which answers one question at a time, is free for the next.
 */
export class AiTool {
  #newest: AbortController | null = null;

  /** Checks, shows the wait, asks, and shows result or failure unless work or request have changed. Never rejects. */
  async run<T>(run: ToolRun<T>): Promise<ToolOutcome> {
    try {
      const workId = activeWorkId();
      if ((await run.check?.()) === false || activeWorkId() !== workId) return 'declined';
      const shown = await busy(run.button ?? null, run.busyText ?? null, () => this.#answer(run));
      return shown ?? 'declined';
    } catch (error) {
      console.error('[KI]', error);
      // Not awaited: the author may leave a notice standing.
      void (run.fail ?? tell)(reasonOf(error), error);
      return 'failed';
    }
  }

  /** Drops the answer that is under way: its dialog was closed, or what it was asked about is gone. */
  cancel() {
    this.#newest?.abort();
  }

  async #answer<T>(run: ToolRun<T>): Promise<ToolOutcome> {
    this.cancel();
    const mine = new AbortController();
    const { signal } = mine;
    this.#newest = mine;
    const workId = activeWorkId();
    const isAboutOldBook = isBookChanging();
    const isWanted = () => !signal.aborted && !isAboutOldBook && activeWorkId() === workId;
    addEventListener('tintenkate:work-changed', () => isWanted() || mine.abort(), { signal });
    /** By the question: one that is asked again has a new answer. */
    const cutOffs = new Map<string, string>();
    const ask: Ask = async (task, prompt, systemPrompt) => {
      if (!window.callAiTask) throw new Error('Die KI-Anbindung ist nicht verfügbar.');
      if (!isWanted()) throw new Error('Die Anfrage wurde überholt.');
      cutOffs.delete(prompt);
      const onCutOff = (note: string) => void cutOffs.set(prompt, note);
      return untilAborted(signal, window.callAiTask(task, prompt, systemPrompt, { signal, onCutOff }));
    };
    run.wait?.();
    const [answer] = await Promise.allSettled([run.ask(ask, isWanted)]);
    const isDropped = !isWanted();
    mine.abort();
    if (isDropped) {
      if (this.#newest === mine) run.drop?.();
      return 'dropped';
    }
    if (answer.status === 'rejected') throw answer.reason;
    const note = [...cutOffs.values()].at(-1) ?? '';
    let isSaid = !note;
    await run.show(answer.value, () => {
      isSaid = true;
      return note;
    });
    if (!isSaid) void window.customAlert?.('Nicht die ganze Antwort', note, '✂️', 'KI');
    return 'shown';
  }
}
