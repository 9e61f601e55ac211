import { expect, test } from 'vitest';
import { isAudible, pronounceable } from './pronounce';

test.each([
  ['Es war 1913, nicht 2024.', 'Es war neunzehnhundertdreizehn, nicht zweitausendvierundzwanzig.'],
  ['12.500 € sind 3,05 %', 'zwölftausendfünfhundert Euro sind drei Komma null fünf Prozent'],
  ['Am 3. Mai, der 21. Juni, zum 2. Mal', 'Am dritten Mai, der einundzwanzigste Juni, zum zweiten Mal'],
  ['1. Kapitel\n\nBerlin, 7.1.1900', 'erstes Kapitel Berlin, siebter Januar neunzehnhundert'],
  ['Sie war 17. Er nicht.', 'Sie war siebzehn. Er nicht.'],
  ['um 1 Uhr, um 12.30 Uhr, 3–4 Tage, die 80er', 'um ein Uhr, um zwölf Uhr dreißig, drei bis vier Tage, die achtziger'],
  ['Ruf 0401 an', 'Ruf null vier null eins an'],
  ['XIV.\n\nICH kam', 'vierzehn. ICH kam'],
  ['»René–Søren/Zoë?« Ging’s gut...Nein.', 'Rene Sören Zoe? Gings gut… Nein.'],
  ['Mu\u0308h\u00adle', 'Mühle'],
])('the voice leaves nothing out of: %s', (text, spoken) => {
  expect(pronounceable(text)).toBe(spoken);
});

test('signs and foreign scripts make no sound', () => {
  expect(['* * *', '„…“', '§', 'Ωμέγα'].map(pronounceable).filter(isAudible)).toEqual([]);
});
