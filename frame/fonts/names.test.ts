import { expect, test } from 'vitest';
import { familyKey, firstFamily, fontMeta } from './names';

test('a font file’s name tells family, weight and style', () => {
  const cases = {
    'Barlow-SemiBold.ttf': 'Barlow 600 normal',
    'Barlow-Semi-Bold.TTF': 'Barlow 600 normal',
    'NotoSans-BoldItalic.ttf': 'NotoSans 700 italic',
    'NotoSans-Bold-Italic.ttf': 'NotoSans 700 italic',
    'Great_Vibes-Regular.ttf': 'Great Vibes 400 normal',
    'Flaemische Kanzleischrift.ttf': 'Flaemische Kanzleischrift 400 normal',
    'tintenkate.bold.ttf': 'tintenkate 700 normal',
    'Foo-ExtraBold.ttf': 'Foo ExtraBold 400 normal',
    'Foo-LightItalic.ttf': 'Foo LightItalic 400 normal',
    'Foo-Italic-Bold.ttf': 'Foo Italic 700 normal',
    '-Bold.ttf': 'Unbenannte Schrift 700 normal',
  };
  for (const [file, meaning] of Object.entries(cases)) expect(Object.values(fontMeta(file)).join(' '), file).toBe(meaning);
});

test('the first family of a list, whatever its quotes', () => {
  expect(['"Pinyon Script", cursive', 'Georgia, serif', "'A, B', C", ''].map(firstFamily)).toEqual([
    'Pinyon Script',
    'Georgia',
    'A, B',
    '',
  ]);
  expect(familyKey('"Übung"')).toBe(familyKey('U\u0308BUNG, serif'));
});
