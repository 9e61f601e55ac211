// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { parseInert } from '../lib/clean-html';
import { keepSceneSigns } from './scene-signs';

/** The lines that stay on the page of the next one; "_" is an empty one. */
function kept(text: string, isWritten = true): string {
  const html = text.split(' / ').map(line => (line.startsWith('<') ? line : `<p>${line.replace(/^_$/, '<br>')}</p>`));
  const blocks = isWritten ? ([...parseInert(html.join('')).children] as HTMLElement[]) : html.map(each => ({ html: () => each }));
  keepSceneSigns(blocks);
  const elements = blocks.map(block => ('html' in block ? parseInert(block.html()).firstElementChild! : block));
  return elements.flatMap(each => (each.matches('[data-tk-keep-next="1"]') ? each.textContent || '_' : [])).join(' ');
}

test.each([
  ['signs between scenes', 'Er ging. / * * * / _ / _ / Ebbe / – / Ja. / &nbsp;§ / <p><b>Flut</b></p>', '* * * _ _ – \u00a0§'],
  ['a sign above a page that was filled up', `Er ging. / ***${' / _'.repeat(4)} / Sie blieb.`, ''],
  ['lines to write on, a pause, a drawing', 'Name: / ____ / Ort: / …… / „…“ / Nein. / + / ++ / +++', ''],
  ['parts', '1 / Ebbe. / Und sie? / _ / 2 / _ / Flut. / – 3 – / Sturm. / 1 / Nebel. / II. / Sturm.', '1 2 _ – 3 – 1 II.'],
  ['poems', 'I / Das Meer / ist weit / _ / II / _ / <p><em>Der Wind</em><br><em>weht</em></p> / _ / III / Sand', 'I II _ III'],
  ['numbers to write behind', 'Drei Dinge: / 1. / 2. / 3.', ''],
  [
    'dates of a diary and of letters',
    'Fr, 9.1.2015 / Regen. / 3. Mai, 22.15 Uhr / Nichts / _ / Montag / _ / Ja. / * / Kiel, den 4. Juni 1945 / Liebe Anna,',
    'Fr, 9.1.2015 3. Mai, 22.15 Uhr Montag _ * Kiel, den 4. Juni 1945',
  ],
  ['the date that ends a letter', 'Dein Paul / 3. Mai 1945 / _ / Er ging. / Montag kam sie / Nie.', ''],
  ['and a poem', 'und kein Wind / _ / 3. Mai 1945 / _ / _ / Flut / Der Mond', ''],
  [
    'dates of a calendar, entries that have theirs in the same paragraph',
    '3.5. / 4.5. / 5.5. / <p>11. Mai<br>Regen.</p> / Nichts.',
    '5.5.',
  ],
  ['what ends the text above', 'Dein Paul / ♥ / _ / Er ging. / wenn (x) / { / } / _ / Ja.', ''],
])('what parts two scenes stays on the page of the text below it, and nothing else does: %s', (_, text, expected) => {
  expect(kept(text)).toBe(expected);
  expect(kept(text, false)).toBe(expected);
});

test('a sign stays with the picture below it, but not with the next chapter, and the number of a photo with that', () => {
  expect(kept('Ja. / *** / <img> / Nein. / *** / <h2>Flut</h2> / Ja.')).toBe('***');
  expect(kept('<img> / 1 / <img> / 2 / <img> / 3 / <img>')).toBe('');
  expect(kept('<img> / Anna / 1 / <img> / Jo / 2 / <img> / Ole / 3 / <img> / Ida')).toBe('');
  expect(kept('<img> / Mo, 3.5.2021 / Ebbe. / <img>')).toBe('');
  expect(kept('<img> / Anna am Deich / 3. Mai / <img> / _ / 4. Mai / _ / <img> / Ebbe. / 5. Mai / <img>')).toBe('5. Mai');
  expect(kept('<img> / 1 / Ebbe. / <img> / 2 / Flut. / <img> / 3 / Sturm.')).toBe('');
});
