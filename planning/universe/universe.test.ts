// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { UniverseData } from '../published';
import { blocksFromPages, entriesOf, findAgain, findIn } from './passages';
import { merged, validate, worksOf } from './universe-file';

const marsh = { id: 'u', name: 'Marsch', series: [{ id: 'r', name: 'Siel', note: 'Romane' }] };
/**
 * `parts` replace whole top-level keys. The cast lets broken data past the type, as a file could
 * bring it.
 */
const data = (parts: object = {}) => ({ version: 1, universes: [marsh], assignments: {}, ...parts }) as UniverseData;

// Each row breaks one rule of an otherwise valid file. `fort` is the id of no universe in it. The
// last row needs `JSON.parse`, which makes `__proto__` a key of its own; in a literal it would set
// the prototype, and there would be no entry to refuse.
test.each([
  [{ version: '1' }, 'Ungültige Universumsdatei.'],
  [{ assignments: [] }, 'Ungültige Universumsdatei.'],
  [{ universes: [marsh, marsh] }, 'Ungültiges Universum.'],
  [{ universes: [null] }, 'Ungültiges Universum.'],
  [{ universes: [{ ...marsh, series: [{ id: '', name: 'x' }] }] }, 'Ungültige Reihe.'],
  [{ assignments: { a: { universeId: 'fort' } } }, 'Ungültige Werkzuordnung.'],
  [{ assignments: JSON.parse('{"__proto__": {}}') }, 'Ungültige Werkzuordnung.'],
])('a file with %j is refused', (parts, message) => {
  expect(() => validate(data(parts))).toThrow(message);
});

test('a made-up volume or year is dropped, in a file as in the store', () => {
  // `Number()` would throw on this position when `worksOf` sorts. The negative year is a number
  // and stays.
  const assignments = { a: { universeId: 'u', position: { toString: 1 }, year: -3 } };
  expect(validate(data({ assignments })).assignments).toEqual({ a: { universeId: 'u', year: -3 } });
});

test('an import leaves what its file does not mention', () => {
  const series = [
    { id: 'neu', name: 'Moor' },
    { id: 'r', name: 'Am Siel' },
  ];
  const file = data({ universes: [{ id: 'u', name: 'Die Marsch', series }], assignments: { b: { year: 3 } } });
  // Series `r` keeps its place and its note and takes the new name, while `neu` goes to the end
  // although the file has it first. Work `b` loses its position, because a place is replaced as a
  // whole.
  expect(merged(data({ assignments: { a: { universeId: 'u' }, b: { position: '2' } } }), file)).toEqual({
    version: 1,
    universes: [{ id: 'u', name: 'Die Marsch', series: [{ id: 'r', name: 'Am Siel', note: 'Romane' }, series[0]] }],
    assignments: { a: { universeId: 'u' }, b: { year: 3 } },
  });
});

test('works are searched by series and volume', () => {
  const place = (position: unknown, seriesId = 'r') => ({ universeId: 'u', seriesId, position });
  // Volumes count as numbers: as text, '10' would come before '2'. `lose` has volume 7 but no
  // series, and the empty series id sorts before `r`.
  const placed = data({ assignments: { zehn: place('10'), zwei: place(2), lose: place('7', '') } });
  // `constructor` has no assignment, only a property that every object inherits, so its place must
  // come out empty.
  const works = ['zehn', 'constructor', 'zwei', 'lose'].map(id => ({ id }));
  expect(worksOf(placed, works, 'u').map(({ id }) => id)).toEqual(['lose', 'zwei', 'zehn']);
  expect(worksOf(placed, works, 'u', 'r')).toHaveLength(2);
});

test('every occurrence is found once, under its heading and at its place', () => {
  // `İ` grows when lower-cased, yet the first hit must be at 2 of the original text. `aaaa` holds
  // two hits, not three, since they don't overlap. The heading reaches over to the second page,
  // and occurrences are counted from 0 in each block.
  const pages = ['<p>İ aaaa</p><h2>Zwei</h2><ul><li><p>AA</p></li></ul><script>aa</script>', 'nur aa'];
  expect([...findIn(entriesOf(blocksFromPages(pages)), 'aa')].map(({ chapter, at, occurrence }) => [chapter, at, occurrence])).toEqual([
    ['Ohne Kapitelüberschrift', 2, 0],
    ['Ohne Kapitelüberschrift', 4, 1],
    ['Zwei', 0, 0],
    ['Zwei', 4, 0],
  ]);
});

test.each([
  ['in its own block, however that was edited', { a: 'Lampe', b: 'Eine Lampe, zwei Lampen' }, { blockId: 'b', at: 17 }],
  ['in a block with the same text', { a: 'Lampe', c: 'Lampe um Lampe' }, { blockId: 'c', at: 9 }],
  ['wherever the word is first', { a: 'Die Lampe', b: 'Licht' }, { blockId: 'a', at: 4 }],
  ['nowhere', { b: 'Licht' }, undefined],
])('a hit is found again %s', (_, texts, place) => {
  // Takes the second hit, at 9. In the edited block the second lamp is therefore chosen, at 17,
  // and not the first at 5.
  const [, hit] = findIn([{ blockId: 'b', chapter: '', text: 'Lampe um Lampe' }], 'lampe');
  const found = findAgain(
    Object.entries(texts).map(([id, text]) => ({ id, type: 'paragraph', text })),
    hit!,
  );
  expect(found && { blockId: found.blockId, at: found.at }).toEqual(place);
});
