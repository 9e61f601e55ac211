/**
 * Reports of a model: one question, or hundreds of them, whose answer is shown in a dialog. The dialog opens only by a click. Closed, it
 * ends nothing: the job goes on beside the sheet, and what there is to know of it waits in a line below the button that started it.
 */
import { yieldToBrowser } from '../lib/async/pause';
import { endsWithWindow } from '../lib/long-work';
import { activeWorkId } from '../lib/store/key-value';
import { reasonOf } from '../lib/text';
import { byId, type Child, el } from '../lib/ui/dom';
import { callAi } from './patience';
import type { AiTask } from './published';
import { readReport } from './reply/prose';

/** What the dialog shows of a job. */
export interface JobView {
  title: string;
  content: Child[];
  /** What the author should know of the result and what is no part of it. */
  notes: string[];
  state: 'waiting' | 'ready' | 'failed';
  /** The work that it is about. */
  workId: string;
  /** The buttons of a list that she chooses from; it can't be inserted as it is. */
  actions?: HTMLElement[];
}

/** One of many questions. */
export interface JobPart {
  /** "Teil 3" */
  name: string;
  /** Shown while its answer is awaited. */
  progress: string;
  prompt: string;
  systemPrompt: string;
}

/** The way in which a job's work asks the model and says how far it is. */
export interface JobSteps {
  say(progress: string): void;
  /** Asks one question. Once there are answers that a failure would lose, it tries twice. A mere repetition of the text is a failure. */
  ask(prompt: string, systemPrompt: string): Promise<string>;
  /**
   * Asks one question after the other. One that fails is asked once more and then left out; the result names it. Rejects when none was
   * answered, or when several in a row were not: then the model is gone.
   */
  askAll<Part extends JobPart>(parts: readonly Part[]): Promise<{ part: Part; answer: string }[]>;
}

export type JobResult = Pick<JobView, 'title' | 'content' | 'actions'> & { notes?: string[] };

export interface JobRun {
  title: string;
  waiting: string;
  work(steps: JobSteps): Promise<JobResult>;
  /** What the author can do meanwhile, where that isn't simply to write on. */
  meanwhile?: string;
  /** The text for a failure; without it "Fehler: " and the message. */
  failure?(message: string): string;
}

/** What the dialog says around a single answer. */
export interface Consultation extends Pick<JobRun, 'title' | 'waiting' | 'failure'> {
  /** The title above the answer, where it is another one. */
  resultTitle?: string;
  /** How much of a text the model gets. */
  read?: string;
}

interface JobOptions {
  buttonId: string;
  task: AiTask;
  /**
   * Draws `view`, if the dialog is open and shows this job, and says whether it does. With `isAsked` the author has asked for it: then it
   * opens, whatever it showed before. Without a view it closes.
   */
  draw(job: Job, isAsked: boolean): boolean | undefined;
}

/** So many parts without an answer, one after the other, mean that the model is gone. */
const MOST_MISSING = 3;
const GOES_ON =
  'Du kannst diesen Dialog schließen und weiterschreiben. Die Antwort wartet dann unter der Schaltfläche, mit der du sie bestellt hast.';
const KEPT = 'Die fertigen Teile bleiben, solange die Tintenkate offen ist. Starte noch einmal, dann geht es dort weiter.';

/** What one button orders: at most one run at a time. */
export class Job {
  /** Null before the first run, and after the author has ended one. */
  view: JobView | null = null;
  #running: AbortController | null = null;
  #isSeen = true;
  /** The answers of a run that came to no result. The next one need not ask for them again. */
  readonly #answers = new Map<string, string>();
  /** The prompt whose answer came last; empty when none came. */
  #latest = '';
  readonly #said = el('span', { role: 'status' });
  readonly #ender = el('button', { type: 'button', class: 'tk-quiet tk-small', onclick: () => this.end() }, 'Beenden');
  readonly #opener = el('button', { type: 'button', class: 'tk-quiet tk-small', onclick: () => this.open() }, 'Ansehen');
  readonly #line = el('div', { class: 'job-line', hidden: true }, this.#said, this.#opener, this.#ender);

  constructor(private readonly options: JobOptions) {}

  /** The kind of question, which says who has asked. */
  get task(): AiTask {
    return this.options.task;
  }

  get isRunning(): boolean {
    return !!this.#running;
  }

  /** Shows the run that is under way, or a result that the author hasn't seen yet. False when there is neither: a new run may begin. */
  reopen(): boolean {
    if (!this.#running && this.#isSeen) return false;
    this.open();
    return true;
  }

  /** Opens the dialog with what there is now. */
  open() {
    this.#draw(true);
  }

  /** Ends the run that is under way, down to the model, and forgets what was to be shown. */
  end() {
    this.#running?.abort();
    this.#running = null;
    this.view = null;
    this.#draw(false);
    this.#isSeen = true;
  }

  /** Shows something else in the place of the result. */
  replace({ notes = [], ...result }: JobResult) {
    if (this.view) this.#show({ ...this.view, ...result, notes });
  }

  /** Begins a run and opens the dialog for it. Call it only when `reopen` says no. */
  async start({ title, waiting, work, meanwhile = GOES_ON, failure = message => `Fehler: ${message}` }: JobRun) {
    const running = new AbortController();
    const workId = activeWorkId();
    const notes: string[] = [];
    this.#running = running;
    this.view = { title, content: [waiting], notes: [meanwhile], state: 'waiting', workId };
    this.open();
    try {
      const result = await work(this.#steps(running.signal, notes));
      if (running.signal.aborted) return;
      this.#answers.clear();
      this.#finish({ ...result, notes: [...(result.notes ?? []), ...notes], state: 'ready', workId });
    } catch (error) {
      if (running.signal.aborted) return;
      console.warn('[KI]', error);
      // An answer that could not be used is asked for anew.
      this.#answers.delete(this.#latest);
      const content = [failure(reasonOf(error))];
      this.#finish({ title: 'Fehler', content, notes: this.#answers.size > 1 ? [KEPT] : [], state: 'failed', workId });
    }
  }

  /** The same for one question, whose answer is shown as it comes. */
  consult({ title, resultTitle = title, read, ...run }: Consultation, ...question: Parameters<JobSteps['ask']>) {
    const notes = read ? [read] : [];
    return this.start({ ...run, title, work: async ({ ask }) => ({ title: resultTitle, content: [await ask(...question)], notes }) });
  }

  #finish(view: JobView) {
    this.#running = null;
    this.#isSeen = false;
    this.#show(view);
  }

  #show(view: JobView) {
    this.view = view;
    this.#draw(false);
  }

  #draw(isAsked: boolean) {
    if (this.options.draw(this, isAsked)) this.#isSeen = true;
    this.#drawLine();
  }

  #steps(signal: AbortSignal, notes: string[]): JobSteps {
    const say = (progress: string) => {
      if (this.view && !signal.aborted) this.#show({ ...this.view, content: [progress] });
    };
    /** Of the latest answer: that is the one that is shown. */
    let cutOff = '';
    const askOnce = async (prompt: string, systemPrompt: string) => {
      // For the progress to be painted.
      await yieldToBrowser();
      signal.throwIfAborted();
      const known = this.#answers.get(prompt);
      if (known) return known;
      let note = '';
      const onCutOff = (said: string) => {
        note = said;
      };
      this.#latest = '';
      const answer = readReport(await callAi(this.options.task, prompt, systemPrompt, { signal, onCutOff }), prompt);
      notes.splice(0, notes.length, ...notes.filter(each => each !== cutOff), ...(note ? [note] : []));
      cutOff = note;
      this.#answers.set(prompt, answer);
      this.#latest = prompt;
      return answer;
    };
    const askTwice = (prompt: string, systemPrompt: string) =>
      askOnce(prompt, systemPrompt).catch(error => {
        if (signal.aborted) throw error;
        return askOnce(prompt, systemPrompt);
      });
    return {
      say,
      ask: (...question) => (this.#answers.size ? askTwice : askOnce)(...question),
      askAll: async parts => {
        const answered: { part: (typeof parts)[number]; answer: string }[] = [];
        const missing: string[] = [];
        let inARow = 0;
        const { title } = this.view!;
        const hasEnded = endsWithWindow(() => `${title} (${answered.length} von ${parts.length} Teilen fertig)`);
        try {
          for (const part of parts) {
            say(part.progress);
            try {
              answered.push({ part, answer: await askTwice(part.prompt, part.systemPrompt) });
              inARow = 0;
            } catch (error) {
              missing.push(part.name);
              if (signal.aborted || ++inARow === MOST_MISSING || missing.length === parts.length) throw error;
            }
          }
        } finally {
          hasEnded();
        }
        if (missing.length) notes.push(`Ohne Antwort blieb trotz zweier Versuche: ${missing.join(', ')}.`);
        return answered;
      },
    };
  }

  #drawLine() {
    if (!this.#line.isConnected) byId(this.options.buttonId)?.closest('.tk-group,.tk-tools')?.append(this.#line);
    const { view } = this;
    this.#line.hidden = !view;
    this.#ender.hidden = !this.#running;
    if (!view) return;
    const progress = typeof view.content[0] === 'string' ? view.content[0] : view.title;
    const said = { waiting: `⏳ ${progress}`, ready: `✓ Fertig: ${view.title}`, failed: '❌ Es kam kein Ergebnis.' };
    this.#said.textContent = said[view.state];
  }
}
