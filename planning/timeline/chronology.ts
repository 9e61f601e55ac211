import type { CodexCharacter, TimelineEvent } from '../published';

export type TimelineView = 'chrono' | 'book' | 'flashback';

/** The events of a view in its order. Those without a year come last; equal years keep the stored order. */
export function eventsInView(events: readonly TimelineEvent[], view: TimelineView): TimelineEvent[] {
  if (view === 'book') return [...events];
  const shown = view === 'flashback' ? events.filter(({ type }) => type === 'flashback' || type === 'backstory') : events;
  return shown.toSorted((one, other) => (one.year || 9999) - (other.year || 9999));
}

/** How much time lies between two events. */
export function gapText(earlier: number | null, later: number | null): string {
  const years = earlier && later ? later - earlier : 0;
  if (years > 1) return `⏳ +${years} Jahre vergangen`;
  return years === 1 ? '⏳ +1 Jahr später' : '⏳ Zeit vergangen';
}

/** The year for which the codex gives its ages: the latest one of the story's present. */
export function presentYear(events: readonly TimelineEvent[]): number {
  const years = events.flatMap(({ type, year }) => (type === 'present' && year ? [year] : []));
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
