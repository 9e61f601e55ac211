import { expect, test } from 'vitest';
import { findXrayMarks } from './xray-marks';

const found = (text: string, kind: string) =>
  findXrayMarks(text)
    .filter(mark => mark.kind === kind)
    .map(mark => text.slice(mark.from, mark.to));

test('speech is marked with its quotation marks, and a filler word inside it too', () => {
  const text = 'Er sagte: „Komm mal her“, und sie: »Nein.« Dann "ja" und „“ offen „so';
  expect(found(text, 'dialog')).toEqual(['„Komm mal her“', '»Nein.«', '"ja"']);
  expect(found(text, 'filler')).toEqual(['mal', 'ja']);
});

test('in a Swiss text it is the speech that is marked, not what stands between', () => {
  expect(found('«Hallo», sagte er. «Es regnet.» Sie nickte.', 'dialog')).toEqual(['«Hallo»', '«Es regnet.»']);
  expect(found('“Hallo”, sagte er. “Es regnet.” Sie nickte.', 'dialog')).toEqual(['“Hallo”', '“Es regnet.”']);
});

test('a filler word inside a longer word stays unmarked, umlauts included', () => {
  expect(found('Höja, jedoch Inhalt; PLÖTZLICH halt.', 'filler')).toEqual(['PLÖTZLICH', 'halt']);
});

test('a sentence is long from its 26th word on', () => {
  const sentence = (words: number) => Array(words).fill('Wort').join(' ');
  expect(found(`${sentence(25)}. Kurz!`, 'longsentence')).toEqual([]);
  const text = `Kurz! ${sentence(26)}?`;
  expect(findXrayMarks(text)).toEqual([{ kind: 'longsentence', from: 6, to: text.length - 1, words: 26 }]);
});
