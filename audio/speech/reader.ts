import { type Clock, Debounce, realClock } from '../../lib/async/clock';

export type ReadingState = 'idle' | 'playing' | 'paused';

interface World {
  speech: Pick<SpeechSynthesis, 'speak' | 'cancel'>;
  /** An utterance in the voice and at the tempo that are chosen now. */
  utterance(text: string): SpeechSynthesisUtterance;
  changed(state: ReadingState): void;
  /** The reading has ended without a word having been heard. */
  stayedSilent(): void;
}

/** A speech synthesis that has just been cancelled swallows an utterance that follows at once. */
const RESTART_DELAY = 30;
/** So many failures from the start on mean that nothing will be heard at all. */
const HOPELESS = 5;

/**
 * Speaks chunks one after the other, so that pause and a change of voice act on one short piece. A pause cancels, and the chunk is
 * spoken anew: the speech service of some systems never comes back from a pause of its own, for no program.
 */
export class Reader {
  #state: ReadingState = 'idle';
  #chunks: readonly string[] = [];
  #index = 0;
  #wasHeard = false;
  /** Held also because the browser sends no more events of an utterance that was collected as garbage. */
  #utterance: SpeechSynthesisUtterance | null = null;
  readonly #restart: Debounce;

  constructor(
    private readonly world: World,
    clock: Clock = realClock,
  ) {
    this.#restart = new Debounce(() => this.#speakNextChunk(), clock);
  }

  get state(): ReadingState {
    return this.#state;
  }

  start(chunks: readonly string[]) {
    this.#discard();
    this.#chunks = chunks;
    this.#index = 0;
    this.#wasHeard = false;
    this.#enter('playing');
    this.#speakNextChunk();
  }

  pause() {
    if (this.#state !== 'playing') return;
    this.#discard();
    this.#enter('paused');
  }

  resume() {
    if (this.#state !== 'paused') return;
    this.#enter('playing');
    this.#restart.start(RESTART_DELAY);
  }

  stop() {
    this.#discard();
    this.#chunks = [];
    this.#enter('idle');
  }

  /** Begins the present chunk again, in the voice and at the tempo that are chosen now. */
  restartCurrentChunk() {
    if (this.#state === 'idle') return;
    this.#discard();
    if (this.#state === 'playing') this.#restart.start(RESTART_DELAY);
  }

  #enter(state: ReadingState) {
    this.#state = state;
    this.world.changed(state);
  }

  #discard() {
    this.#restart.cancel();
    this.#utterance = null;
    this.world.speech.cancel();
  }

  #speakNextChunk() {
    if (this.#state !== 'playing') return;
    const text = this.#chunks[this.#index];
    if (text === undefined || (!this.#wasHeard && this.#index >= HOPELESS)) {
      this.stop();
      if (!this.#wasHeard) this.world.stayedSilent();
      return;
    }
    const utterance = (this.#utterance = this.world.utterance(text));
    utterance.onend = () => this.#finished(utterance);
    utterance.onerror = ({ error }) => this.#finished(utterance, error);
    this.world.speech.speak(utterance);
  }

  #finished(utterance: SpeechSynthesisUtterance, error?: string) {
    if (utterance !== this.#utterance) return;
    this.#utterance = null;
    if (error === 'canceled' || error === 'interrupted') return;
    if (error) console.warn('[Audio] Vorlesefehler:', error);
    else this.#wasHeard = true;
    if (this.#state !== 'playing') return;
    this.#index++;
    this.#speakNextChunk();
  }
}
