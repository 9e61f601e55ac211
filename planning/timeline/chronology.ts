import { germanNumber } from '../../lib/text';
import type { CodexCharacter, TimelineEvent } from '../published';

/** The title of an event that has none. */
export const unnamedEvent = 'Ereignis';

export type TimelineView = 'chrono' | 'book' | 'flashback';

/** The year of an event; many write it into the date alone. A time of day ("1430 Uhr") is none. */
export function yearOf({ year, date }: Pick<TimelineEvent, 'year' | 'date'>): number | null {
  return year || Number(/(?<!\d)[1-9]\d{3}(?!\d|\s*(?:Uhr|h\b|v\.|vor Chr))/.exec(date)?.[0] ?? 0) || null;
}

/** The events of a view in its order. Those without a year come last; equal years keep the stored order. */
export function eventsInView(events: readonly TimelineEvent[], view: TimelineView): TimelineEvent[] {
  if (view === 'book') return [...events];
  const shown = view === 'flashback' ? events.filter(({ type }) => type === 'flashback' || type === 'backstory') : events;
  return shown.toSorted((one, other) => (yearOf(one) ?? 9999) - (yearOf(other) ?? 9999));
}

/** How much time lies between two events. */
export function gapText(earlier: number | null, later: number | null): string {
  const years = earlier && later ? later - earlier : 0;
  if (years > 1) return `⏳ +${germanNumber(years)} Jahre vergangen`;
  return years === 1 ? '⏳ +1 Jahr später' : '⏳ Zeit vergangen';
}

/** The year for which the codex gives its ages: the latest one of the story's present. */
export function presentYear(events: readonly TimelineEvent[]): number {
  const years = events.filter(({ type }) => type === 'present').flatMap(event => yearOf(event) ?? []);
  return years.length ? Math.max(...years) : 1894;
}

/** How old the first character whose name holds this one is in a year; empty when that can't be told. */
export function calculateCharacterAgeAtYear(
  name: string,
  year: number | null,
  characters: readonly Pick<CodexCharacter, 'name' | 'age'>[],
  present: number,
): string {
  const wanted = name.trim().toLowerCase();
  // Ann is not Hannes, as long as there is an Ann.
  const character =
    characters.find(each => each.name.toLowerCase() === wanted) ?? characters.find(each => each.name.toLowerCase().includes(wanted));
  const ageToday = character?.age.match(/\d+/)?.[0];
  if (!year || !ageToday) return '';
  const age = Number(ageToday) - (present - year);
  if (age <= 0) return '(noch nicht geboren)';
  if (year === present) return `(${age} J. alt)`;
  return year < present ? `(damals ${age} J.)` : `(in Zukunft ${age} J.)`;
}

/** The names of those who take part in an event. */
export function namesIn({ chars }: TimelineEvent): string[] {
  return chars
    .split(/[,;\n]/)
    .map(name => name.trim())
    .filter(Boolean);
}

const lettersOf = (text: string) => text.toLowerCase().replace(/[^\p{L}\d]/gu, '');
const isAlike = (one: string, other: string) => lettersOf(one) === lettersOf(other);

/** Whether a scan has found an event again: at the same time, or told in the same words. Events without a name need both. */
function isSameEvent(one: TimelineEvent, other: TimelineEvent): boolean {
  if (!isAlike(one.title, other.title) || (one.year && other.year && one.year !== other.year)) return false;
  const isSameTime = isAlike(one.date, other.date) && one.year === other.year;
  const isSameText = isAlike(one.desc, other.desc);
  return one.title === unnamedEvent ? isSameTime && isSameText : isSameTime || (isSameText && !!one.desc);
}

/** Adds the events that the list doesn't have yet, and says how many these were. */
export function addNewEvents(events: TimelineEvent[], found: readonly TimelineEvent[]): number {
  const before = events.length;
  for (const event of found) if (!events.some(each => isSameEvent(each, event))) events.push(event);
  return events.length - before;
}
