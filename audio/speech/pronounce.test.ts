/*
 * Pins the wording that `pronounceable` gives to German prose, as whole strings, so a lost blank
 * or a doubled stop fails a row just as a wrong word does. Many rows hold look-alikes side by
 * side, a date next to a section number or a measure next to a house number. The rules run in
 * sequence on the same text, so a change that helps one reading easily spoils its twin. The second
 * test takes the output on to `isAudible`.
 */
import { expect, test } from 'vitest';
import { isAudible, pronounceable } from './pronounce';

/**
 * Three spellings of the date share these words; only the stop differs. Before "kommt" it is
 * dropped, before "Dann" and the closing mark it also ends the sentence and stays.
 */
const eve = 'vierundzwanzigsten Dezember';

// What follows can decide: "ab 1.5. ist" is a date because a small letter comes next, "ab 2.3.
// Neu" stays two numbers.
test.each([
  ['Es war 1913, nicht 2024.', 'Es war neunzehnhundertdreizehn, nicht zweitausendvierundzwanzig.'],
  ['12.500 € sind 3,05 %', 'zwölftausendfünfhundert Euro sind drei Komma null fünf Prozent'],
  ['Am 3. Mai, der 21. Juni, zum 2. Mal', 'Am dritten Mai, der einundzwanzigste Juni, zum zweiten Mal'],
  ['1. Kapitel\n\nBerlin, 7.1.1900', 'erstes Kapitel\n\nBerlin, siebter Januar neunzehnhundert'],
  ['Am 24.12. kommt er. Am 24. 12. Dann „am 24.12.“', `Am ${eve} kommt er. Am ${eve}. Dann am ${eve}.`],
  ['vom 1.5. bis 3.5., vom 1.5.–3.5., bis 3. Mai', 'vom ersten Mai bis dritten Mai, vom ersten Mai bis dritten Mai, bis dritten Mai'],
  ['Brief 4 – 12. März, 4–12. März, bis 3. Kapitel', 'Brief vier zwölfter März, vier bis zwölften März, bis drittes Kapitel'],
  ['der 3.10. war, ab 1.5. ist, Montag, 2.3.', 'der dritte Oktober war, ab ersten Mai ist, Montag, zweiter März.'],
  ['2.3. Der Garten, Kapitel 2.3. und ab 2.3. Neu', 'zwei. drei. Der Garten, Kapitel zwei. drei. und ab zwei. drei. Neu'],
  ['Der 2.3. Abschnitt', 'Der zwei. drei. Abschnitt'],
  ['Sie war 17. Er nicht.', 'Sie war siebzehn. Er nicht.'],
  ['um 1 Uhr, um 12.30 Uhr, 3–4 Tage, die 80er', 'um ein Uhr, um zwölf Uhr dreißig, drei bis vier Tage, die achtziger'],
  ['Ruf 0401 an', 'Ruf null vier null eins an'],
  ['XIV.\n\nICH kam', 'vierzehn.\n\nICH kam'],
  ['»René–Søren/Zoë?« Ging’s gut...Nein.', 'Rene Sören Zoe? Gings gut… Nein.'],
  ['½ Stunde, 2½ Liter, um ½ 8, ¾ leer', 'einhalb Stunde, zweieinhalb Liter, um halb acht, drei viertel leer'],
  ['Bei -5 Grad, in 1 Jahr und 1 Stunde, Kapitel 1 Wort', 'Bei minus fünf Grad, in ein Jahr und eine Stunde, Kapitel eins Wort'],
  ['250 g Mehl, 1 kg, 2½ l, 30 cm', 'zweihundertfünfzig Gramm Mehl, ein Kilogramm, zweieinhalb Liter, dreißig Zentimeter'],
  ['Er lief 100 m, 5 km und 3 m hohe Deiche', 'Er lief einhundert Meter, fünf Kilometer und drei Meter hohe Deiche'],
  ['Die 5 g, Haus 12 m, Deichweg 112 g, 3 l.', 'Die fünf g, Haus zwölf m, Deichweg einhundertzwölf g, drei l.'],
  ['an seinem 18. Geburtstag, ihre 3. Frau, sein 2. Kind', 'an seinem achtzehnten Geburtstag, ihre dritte Frau, sein zweites Kind'],
  ['Wilhelm IV. kam zu Katharina II.', 'Wilhelm der Vierte kam zu Katharina die Zweite.'],
  ['Im II. Weltkrieg, unter Ludwigs XIV. Hut, in Akt V.', 'Im zweiten Weltkrieg, unter Ludwigs des Vierzehnten Hut, in Akt fünf.'],
  ['Dr. E. T. Sonn aß z. B. Brot usw. Dann ging Frau V.', 'Doktor E T Sonn aß zum Beispiel Brot und so weiter. Dann ging Frau V.'],
  ['Eins\n\n* * *\n\nZwei', 'Eins\n\n\n\nZwei'],
  ['Mu\u0308h\u00adle', 'Mühle'],
])('the voice leaves nothing out of: %s', (text, spoken) => {
  expect(pronounceable(text)).toBe(spoken);
});

test('signs and foreign scripts make no sound', () => {
  // The ellipsis survives as punctuation but holds no letter, and "§" becomes a word only before a
  // small letter.
  expect(['* * *', '„…“', '§', 'Ωμέγα'].map(pronounceable).filter(isAudible)).toEqual([]);
});
