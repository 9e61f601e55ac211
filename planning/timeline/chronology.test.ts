import { expect, test } from 'vitest';
import type { TimelineEvent } from '../published';
import { addNewEvents, calculateCharacterAgeAtYear, eventsInView, gapText, presentYear } from './chronology';

const events = [
  { date: '', year: 1874, type: 'flashback' },
  { date: '', year: null, type: 'backstory' },
  { date: '', year: 1894, type: 'future' },
  { date: '', year: 1875, type: 'present' },
] as TimelineEvent[];

test('events stand by year, those without one last, and the gaps between them are told', () => {
  const years = eventsInView(events, 'chrono').map(({ year }) => year);
  expect(years).toEqual([1874, 1875, 1894, null]);
  expect(years.slice(1).map((year, index) => gapText(years[index]!, year))).toEqual([
    '⏳ +1 Jahr später',
    '⏳ +19 Jahre vergangen',
    '⏳ Zeit vergangen',
  ]);
  expect(eventsInView(events, 'flashback').map(({ year }) => year)).toEqual([1874, null]);
  expect(eventsInView(events, 'book')).toEqual(events);
});

test('an event whose date names the year stands in that year, whatever else the date says', () => {
  const dates = [
    '3.2.1825',
    'um 1745',
    'Tag 12, 1430 Uhr',
    'Tag 13, 1500h',
    '1745/46, im Winter',
    '1200 v. Chr.',
    '12. Mai 1874, Mitternacht',
    '',
  ];
  const dated = dates.map(date => ({ date, year: null }) as TimelineEvent);
  const shown = eventsInView([{ date: 'Ostern', year: 1800 } as TimelineEvent, ...dated], 'chrono');
  expect(shown.map(({ date }) => date)).toEqual([dates[1], dates[4], 'Ostern', dates[0], dates[6], dates[2], dates[3], dates[5], '']);
});

test('ages are those of the latest year of the present', () => {
  expect([presentYear(events), presentYear(events.slice(0, 3))]).toEqual([1875, 1894]);
  expect(presentYear([{ date: '12. Nov 2024, 23:12', year: null, type: 'present' } as TimelineEvent])).toBe(2024);
});

test.each([
  ['hannes', 1987, '(34 J. alt)'],
  ['Han', 1954, '(damals 1 J.)'],
  ['Hannes', 1953, '(noch nicht geboren)'],
  ['Ann', 1990, '(in Zukunft 10 J.)'],
  ['Ilse', 1987, ''],
  ['Hannes', null, ''],
  ['Fremde', 1987, ''],
])('%s in %s is „%s“', (name, year, age) => {
  const characters = [
    { name: 'Hannes', age: 'etwa 34 Jahre' },
    { name: 'Ann', age: '7' },
    { name: 'Ilse', age: 'alt' },
  ];
  expect(calculateCharacterAgeAtYear(name, year, characters, 1987)).toBe(age);
});

test('what a second scan finds again is added once, and other events of the same name are', () => {
  const event = (title: string, date = '', year: number | null = null, desc = '') => ({ title, date, year, desc }) as TimelineEvent;
  const list = [event('Die Flut', 'Mai 1862', 1862, 'Der Deich bricht.'), event('Ereignis', '', null, 'Ilse geht.')];
  const found = [
    event('Die Flut.', 'mai 1862', 1862, 'Das Wasser kommt.'),
    event('Die Flut', 'im Mai', null, 'Der Deich bricht'),
    event('Die Flut', '', 1890),
    event('Ereignis', '', null, 'Ilse geht.'),
    event('Ereignis', '', null, 'Ilse kehrt heim.'),
  ];
  expect(addNewEvents(list, found)).toBe(2);
  expect(list.slice(2)).toEqual([found[2], found[4]]);
  expect(addNewEvents(list, found)).toBe(0);
});
