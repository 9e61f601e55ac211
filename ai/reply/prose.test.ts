import { expect, test } from 'vitest';
import { readNewText, readReport, readRevision, withoutCourtesies } from './prose';

test.each([
  'Gerne! Hier ist die Fortsetzung:\n\nEs zog.\n\nIch hoffe, das hilft.',
  'Natürlich! Ich habe den Absatz überarbeitet:\n```\nEs zog.\n```',
  '**Überarbeitete Fassung:**\nEs zog.\n\nLass mich wissen, ob es dir gefällt!',
  'Hier sind zwei weitere Absätze:\n---\nEs zog.\n---\nWenn du möchtest, schreibe ich weiter.',
  'Here is the continuation:\n\nEs zog.',
  '"""\nEs zog.\n"""',
])('of %j only the prose is kept', reply => {
  expect(withoutCourtesies(reply)).toBe('Es zog.');
});

test.each([
  'Natürlich wußte Dubslav, was das hieß.\nEs zog.\nIch hoffe, dachte er, sie kommt.',
  'Natürlich, sagte er:\n»Komm.«',
  'Hier ist es kalt.\nSie fror.\nSoll ich gehen?',
  'Gerne hätte er sie gefragt.\nEs zog.\nWenn ich nur weiter könnte.',
  'Ich habe die Fassung verloren.\nEs zog.\nIch hoffe, sie findet heim.',
  'Hier ist der Brief, den sie fand:\n* * *\nDiesmal schwieg sie.',
])('%j is a novel and stays whole', reply => {
  expect(withoutCourtesies(reply)).toBe(reply);
});

test('a sentence that stands in the question goes, a word or a short reply does not', () => {
  const question = ['"""\nEr ging langsam über die Brücke in die Stadt. Ja.\n"""', 'Du bist Autor.'];
  expect(readNewText('Er ging langsam über die Brücke in die Stadt. Dort schlug es gerade neun. Ja.', question)).toBe(
    'Dort schlug es gerade neun. Ja.',
  );
});

test.each([
  ['Sie öffnete die Tür und', 'Sie öffnete die Tür und trat hinaus.', 'trat hinaus.'],
  ['Er schwieg. »Komm jetzt heim.«', '»Komm jetzt heim.« Sie ging.', 'Sie ging.'],
  ['Er ging zu ihr', ', wie immer, ohne ein Wort.', ', wie immer, ohne ein Wort.'],
])('what goes on from %j doesn’t say its last words again', (before, reply, rest) => {
  expect(readNewText(reply, [`Führe fort:\n"""\nEs zog.\n\n${before}\n"""`])).toBe(rest);
});

test('a formula of the book may come again among new sentences', () => {
  const text = 'Sie stand auf. Nach diesen Worten ging der Priester wieder zu seinem Sitze. Es zog.';
  expect(readNewText(text, ['Nach diesen Worten ging der Priester wieder zu seinem Sitze. Er schwieg.'])).toBe(text);
});

test('what the author has asked for in her own words may come back', () => {
  const wish = 'Der Mond stand hoch über dem See und schwieg.';
  expect(readNewText(`${wish} Es zog.`, [`Baue ein: "${wish}"`], [wish])).toBe(`${wish} Es zog.`);
});

test('a report may quote and tighten the text, but not be the text', () => {
  const text = 'Er ging nun langsam über die Brücke in die Stadt. Dort schlug es gerade neun.';
  const prompt = `Straffe:\n"""\n${text}\n"""`;
  const tightened = 'Variante 1: Er ging langsam über die Brücke in die Stadt. Dort schlug es neun.';
  expect(readReport(tightened, [prompt])).toBe(tightened);
  expect(() => readReport(text, [prompt])).toThrow('nur deinen Text wiederholt');
});

test('a revision may keep most of its passage, and changes a comma', () => {
  const passage = 'Er ging und sie blieb noch lange am Fenster stehen.';
  const question = [`Überarbeite:\n"${passage}"`];
  const revised = 'Er ging, und sie blieb noch lange am Fenster stehen.';
  expect(readRevision(revised, passage, question)).toBe(revised);
  expect(() => readRevision(`"${passage}"`, passage, question)).toThrow('nichts geändert');
});
