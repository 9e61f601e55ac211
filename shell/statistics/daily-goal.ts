import { textOr, writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import type { DailyStats } from '../published';
import { utcDate } from './writing-time';

const KEY = studioKeys.dailyTarget.name;
const USUAL_TARGET = 1000;
const DAY = 86_400_000;
const LONGEST_STREAK = 60;

/** Words that the author wants to write each day. */
export const dailyTarget = (): number => Number(textOr(KEY, '')) || USUAL_TARGET;

export function setDailyTarget(value: string) {
  writeText(KEY, String(Number(value) || USUAL_TARGET));
}

/** How far a goal is reached, from 0 to 100. */
export function percent(part: number, goal: number): number {
  return Math.min(100, Math.max(0, Math.round((part / goal) * 100)));
}

/** On how many days in a row, up to today, a work was opened or written on; at least one. */
export function streak(days: DailyStats, now: number): number {
  const counts = (day: DailyStats[string] | undefined) => !!day && (day.activeSeconds > 60 || day.startWords !== null);
  let length = 0;
  while (length < LONGEST_STREAK && counts(days[utcDate(now - length * DAY)])) length++;
  return Math.max(1, length);
}

/** Words in an hour at today's speed; 0 in the first three minutes, which say nothing yet. */
export function pace(words: number, seconds: number): number {
  return seconds > 180 ? Math.round((words / seconds) * 3600) : 0;
}
