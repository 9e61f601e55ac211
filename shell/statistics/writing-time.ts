import { Debounce, realClock } from '../../lib/async/clock';
import { readJson, writeJson } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { isObject } from '../../lib/store/work-record';
import { setText } from '../../lib/ui/dom';
import type { DailyStats } from '../published';

const key = studioKeys.dailyStats.name;

/** The writing of the present day (UTC). A new day begins anew, also while the window stays open. */
export class WritingDay {
  #date = '';
  #activeSeconds = 0;
  #startWords: number | null = null;
  #carriedWords: number | undefined;

  constructor(private readonly now: () => number = realClock.now) {}

  get activeSeconds(): number {
    this.#turn();
    return this.#activeSeconds;
  }

  /** Words written today, given the manuscript's total. The day's first count is its start. */
  wordsToday(total: number): number {
    this.#turn();
    if (this.#startWords === null) {
      this.#startWords = total - (this.#carriedWords ?? 0);
      this.#carriedWords = undefined;
      this.#store();
    }
    return Math.max(0, total - this.#startWords);
  }

  /** Another book was opened: the words by which it is longer were not written today. */
  moveStart(difference: number) {
    this.#turn();
    if (this.#startWords === null) return;
    this.#startWords += difference;
    this.#store();
  }

  /** The page will come back with another book, whose length is not known yet. Today's words go along. */
  carryOver(total: number) {
    this.#carriedWords = this.wordsToday(total);
    this.#startWords = null;
    this.#store();
  }

  addSecond() {
    this.#turn();
    this.#activeSeconds++;
    if (this.#activeSeconds % 15 === 0) this.#store();
  }

  #turn() {
    const date = utcDate(this.now());
    if (date === this.#date) return;
    this.#date = date;
    const stored = readDailyStats();
    this.#activeSeconds = stored?.[date]?.activeSeconds ?? 0;
    this.#startWords = stored?.[date]?.startWords ?? null;
    this.#carriedWords = stored?.[date]?.carriedWords;
    if (stored && !stored[date]) this.#store();
  }

  /** Leaves a record that can't be read as it is. */
  #store() {
    const stats = readDailyStats();
    const day = { startWords: this.#startWords, activeSeconds: this.#activeSeconds, carriedWords: this.#carriedWords };
    if (stats) writeJson(key, { ...stats, [this.#date]: day });
  }
}

/** The days on record, or null when they can't be read. */
export function readDailyStats(): DailyStats | null {
  const read = readJson(key, (value): value is DailyStats => isObject(value));
  if (read.state === 'missing') return {};
  return read.state === 'found' ? read.value : null;
}

export function utcDate(time: number): string {
  return new Date(time).toISOString().slice(0, 10);
}

/** 47:12, from one hour on 01:05 Std. */
export function formatTimer(seconds: number): string {
  const two = (value: number) => String(value).padStart(2, '0');
  const minutes = Math.floor(seconds / 60);
  return minutes < 60 ? `${two(minutes)}:${two(seconds % 60)}` : `${two(Math.floor(minutes / 60))}:${two(minutes % 60)} Std.`;
}

export const writingDay = new WritingDay();

function showTimer() {
  setText('sessionTimerText', formatTimer(writingDay.activeSeconds));
  document.querySelector('.session-timer')?.classList.toggle('has-hours', writingDay.activeSeconds >= 3600);
}

/** Measures how long the author writes; pauses two minutes after the last input. */
export function installWritingTime() {
  window.lastKeystrokeTime ??= Date.now();
  const refresh = new Debounce(() => window.stats?.());
  window.scheduleStats = (delay = 800) => refresh.start(delay);
  showTimer();
  setInterval(() => {
    if (Date.now() - (window.lastKeystrokeTime ?? 0) >= 120_000) return;
    writingDay.addSecond();
    showTimer();
  }, 1000);
}
