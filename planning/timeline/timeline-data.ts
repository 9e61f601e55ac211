import { workKeys } from '../../lib/store/stored-keys';
import { Plan, storedEntries, storedText } from '../plan';
import type { TimelineEvent } from '../published';
import { unnamedEvent } from './chronology';

/** The label of each type of event. */
export const eventTypes: Record<TimelineEvent['type'], string> = {
  present: '🟢 Gegenwart',
  flashback: '🟣 Rückblende',
  backstory: '🔵 Vorgeschichte',
  future: '🟠 Ausblick',
};

/** Sound events of whatever a store or a model holds. A year that is no number ("um 1890") becomes part of the date. */
export function soundEvents(list: unknown): TimelineEvent[] {
  return storedEntries<TimelineEvent>(list, ['id', 'title', 'type', 'date', 'chapter', 'chars', 'desc']).map(event => {
    const year = storedText(event.year).trim();
    const isNumber = /^-?\d+$/.test(year);
    return {
      ...event,
      title: event.title || unnamedEvent,
      type: Object.hasOwn(eventTypes, event.type) ? event.type : 'present',
      date: isNumber || event.date.includes(year) ? event.date : [event.date, year].filter(Boolean).join(', '),
      year: isNumber ? Number(year) : null,
    };
  });
}

/** What the timeline of a new work shows. */
export const seedEvents = (): TimelineEvent[] => [
  {
    id: 'tl_1',
    title: 'Brand des Waisenhauses',
    type: 'flashback',
    date: '12. Mai 1874, Mitternacht',
    year: 1874,
    chapter: 'Rückblende',
    chars: 'Marcus',
    desc: 'Marcus überlebt knapp das Feuer und verliert seine Eltern.',
  },
  {
    id: 'tl_2',
    title: 'Der Mord in der Bibliothek',
    type: 'present',
    date: '14. Okt 1894, 23:15',
    year: 1894,
    chapter: 'Kapitel 1',
    chars: 'Marcus',
    desc: 'Marcus wird zum Tatort im nebeligen London gerufen.',
  },
];

/** The events of a work, in the order of their creation. */
export const timeline = new Plan<TimelineEvent[]>({
  key: workKeys.timeline.key,
  what: 'deine Timeline',
  isShape: Array.isArray,
  normalise: soundEvents,
  seed: seedEvents,
});
