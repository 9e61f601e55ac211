import { expect, test } from 'vitest';
import { headerFooterDefaults } from '../frame/published';
import { roman } from '../lib/roman';
import { type HeadSettings, type PageFacts, pageHeads } from './page-heads';
import { bookLayoutDefaults, bookMatterDefaults, booksetDefaults } from './record-defaults';

const page = (facts: Partial<PageFacts> = {}): PageFacts => ({
  matter: 'main',
  chapterStart: false,
  chapterTitle: 'Ebbe',
  mainTextStart: false,
  intentionalBlank: false,
  ...facts,
});
const settings = (changes: { [Name in keyof HeadSettings]?: Partial<HeadSettings[Name]> } = {}): HeadSettings => ({
  heads: { ...headerFooterDefaults, ...changes.heads },
  layout: { ...bookLayoutDefaults, ...changes.layout },
  rules: { ...booksetDefaults, ...changes.rules },
  matter: { ...bookMatterDefaults, ...changes.matter },
  title: 'Moorkind',
  author: 'Ilse Harmsen',
});
const front = page({ matter: 'front', chapterTitle: '' });
const withFront = [front, front, { ...front, intentionalBlank: true }, front, page({ mainTextStart: true, chapterStart: true }), page()];

test('the main text counts from one, and front matter and blank pages carry no number', () => {
  expect(pageHeads(withFront, settings()).map(heads => heads.number)).toEqual([null, null, null, null, '1', '2']);
  // Numbers that the author has typed into her own contents stay right.
  const withMotto = [page({ mainTextStart: true, isTitlePage: true }), page()];
  expect(pageHeads(withMotto, settings()).map(heads => heads.number)).toEqual([null, '2']);
  const counted = settings({ heads: { pageNumFormat: 'von' }, matter: { hideFrontMatterPageNumbers: false } });
  expect(pageHeads(withFront, counted).map(heads => heads.number)).toEqual(['1 von 2', '2 von 2', null, '4 von 2', '1 von 2', '2 von 2']);
  const restarted = settings({ layout: { numberRestartAtMain: true, numberStart: 5 }, matter: { hideFrontMatterPageNumbers: false } });
  expect(pageHeads(withFront, restarted).map(heads => heads.number)).toEqual([null, null, null, null, '5', '6']);
});

test('numbers come in the chosen form, also within head and foot', () => {
  const book = [page(), page(), page(), page(), page()];
  const fourth = (layout: object, heads: object = {}) => pageHeads(book, settings({ layout, heads }))[3]!;
  expect(fourth({ numberStyle: 'roman-lower' }, { footerEnabled: true, footerText: '{SEITE}/{gesamt}' })).toMatchObject({
    number: 'iv',
    footer: 'iv/v',
  });
  expect(fourth({ numberStyle: 'seite' })).toMatchObject({ number: 'Seite 4', plainNumber: '4' });
  expect([1994, 3999, 4000, 0, 4.7].map(roman)).toEqual(['MCMXCIV', 'MMMCMXCIX', '4000', '0', 'IV']);
});

test('an empty running head names book and chapter in turn, but not where a chapter starts', () => {
  const book = [page({ chapterTitle: '' }), page(), page(), page({ chapterStart: true })];
  const heads = pageHeads(book, settings({ heads: { headerEnabled: true } }));
  expect(heads.map(({ header }) => header)).toEqual(['Moorkind', 'Moorkind', 'Ebbe', null]);
});

test('a name that a page does not have leaves no dash or dot behind', () => {
  const thanks = page({ matter: 'back', chapterTitle: '' });
  const head = (headerText: string, author = 'Ilse Harmsen') =>
    pageHeads([thanks], { ...settings({ heads: { headerEnabled: true, headerText } }), author })[0]!.header;
  expect(head('{autor} · {titel} · {Kapitel}')).toBe('Ilse Harmsen · Moorkind');
  expect(head('{kapitel} – {titel}, {seite}')).toBe('Moorkind, 1');
  expect(head('{autor} | {kapitel} | {titel}', '')).toBe('Moorkind');
  expect(head('{kapitel}')).toBeNull();
});

test('special first pages have their own texts and no others, and the contents still know their numbers', () => {
  const book = [page({ chapterStart: true }), page(), page({ chapterStart: true })];
  const layout = { firstBookDifferent: true, chapterFirstDifferent: true, chapterFirstHeader: '{autor}', numberOnChapterStart: false };
  const heads = pageHeads(book, settings({ layout, heads: { headerEnabled: true, headerText: 'Kopf', footerEnabled: true } }));
  expect(heads).toMatchObject([
    { header: null, footer: null, number: null },
    { header: 'Kopf', footer: null, number: '2' },
    { header: 'Ilse Harmsen', footer: null, number: null, plainNumber: '3' },
  ]);
});
