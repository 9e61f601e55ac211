/*
 * Checks the way of a proposal from the model's raw answer to a place in the document. `sanitize`
 * judges it against plain text, while `positions` and `plan` look for the passage in a small
 * ProseMirror document. That document has only paragraphs and one mark, which is enough to split a
 * word over two text nodes.
 */
import { Schema } from 'prosemirror-model';
import { expect, test } from 'vitest';
import { plan, positions, sanitize } from './suggestions';

const schema = new Schema({
  nodes: { doc: { content: 'paragraph+' }, paragraph: { content: 'text*' }, text: {} },
  marks: { strong: {} },
});

/** A document of these paragraphs; what stands between asterisks is bold. */
function documentOf(...paragraphs: string[]) {
  // Splitting at the asterisks puts bold runs at odd indexes. Empty runs are dropped because
  // ProseMirror allows no empty text node.
  const runs = (text: string) =>
    text.split('*').flatMap((run, index) => (run ? schema.text(run, index % 2 ? [schema.mark('strong')] : []) : []));
  return schema.node(
    'doc',
    null,
    paragraphs.map(text => schema.node('paragraph', null, runs(text))),
  );
}

const change = (original: unknown, correction: unknown = 'neu', more = {}) => ({ original, correction, ...more });

test('an answer without a list is an error, never a text without faults', () => {
  for (const answer of [{}, 'nichts', undefined]) expect(() => sanitize(answer, 'Text')).toThrow('keine gültige Änderungsliste');
  expect(sanitize([], 'Text')).toEqual([]);
});

test.each([
  ['nothing', null, false],
  ['a passage that is no text', change(7), false],
  ['an invented passage', change('haus'), false],
  ['a single letter', change('H'), false],
  ['two letters between blanks', change(' ab '), true],
  ['no change', change('Haus', 'Haus '), false],
  ['a change that only marks its words', change('Haus', '**Haus**'), false],
  ['an empty correction', change('Haus', ' '), false],
  ['the longest passage and correction', change('x'.repeat(300), 'y'.repeat(500)), true],
  ['too long a passage', change('x'.repeat(301)), false],
  ['too long a correction', change('Haus', 'y'.repeat(501)), false],
  ['an explanation without a text form', change('Haus', 'Heim', { rule: { toString: 1 } }), true],
])('a proposal of %s is judged rightly', (_, entry, isKept) => {
  expect(sanitize([entry], `Haus ab ${'x'.repeat(301)}`)).toHaveLength(isKept ? 1 : 0);
});

// The passage starts at offset 4 of the text, and the paragraph's opening adds 1, hence 5 to 15
// for its ten characters.
test('a model may quote a blank at which no line ends as an ordinary one', () => {
  const text = 'Ich weis\u00a0… Sie ging.';
  const [proposed] = sanitize([change('weis … Sie', 'weiß … Sie')], text);
  expect(plan(documentOf(text), [proposed!]).accepted).toMatchObject([{ from: 5, to: 15 }]);
  // The correction is compared with what the model quoted, not with the passage found; otherwise
  // the ordinary blank alone would pass as a change.
  expect(sanitize([change('weis …', 'weis …')], text)).toEqual([]);
  // An earlier passage with the other blank is not the one that it has quoted.
  expect(sanitize([change('weis …', 'weiß …')], `${text} Er weis …`)).toMatchObject([{ original: 'weis …' }]);
});

// The id carries the index in the model's list, so the dropped duplicate leaves a gap between
// `ki_0` and `ki_2`. Three entries and 77 nulls make 80, which puts the last proposal beyond the
// limit. "aa" fits twice into "aaaaa" without overlap.
test('proposals keep their number, come once, and end with the eightieth', () => {
  const entries = [
    change(' aa', 'b ', { type: 'stil', rule: 'r'.repeat(400) }),
    change('aa', 'b'),
    change('aa', 'c', { type: 'Stil' }),
    ...Array(77).fill(null),
    change('aa', 'd'),
  ];
  expect(sanitize(entries, 'aaaaa')).toEqual([
    { id: 'ki_0', original: 'aa', correction: 'b', rule: 'r'.repeat(350), type: 'stil', origin: 'ai', occurrenceCount: 2 },
    { id: 'ki_2', original: 'aa', correction: 'c', rule: '', type: 'fehler', origin: 'ai', occurrenceCount: 2 },
  ]);
});

// Opening and closing a paragraph each take one position: the first ends its text at 9, so the
// second begins its own at 11. The half-bold "Haus" lies in two text nodes and is no hit.
test('places are those of the document, also behind formatting and in later paragraphs', () => {
  const doc = documentOf('*Ein* Haus', 'Haus und Ha*us*');
  expect(positions(doc, 'Haus')).toEqual([
    { from: 5, to: 9 },
    { from: 11, to: 15 },
  ]);
  expect([positions(doc, ''), positions(null, 'Haus')]).toEqual([[], []]);
});

// "alte " ends where "Hund" begins, and touching is no overlap. "Mond" has only one hit within a
// text node, but its half-bold twin in the next paragraph makes it ambiguous.
test('only passages beyond doubt are changed, from the end backwards', () => {
  const doc = documentOf('Der alte Hund bellt laut.', 'Die Ka*tze* schläft, der Mond auch.', 'Der *Mo*nd und das Tor, das Tor.');
  const wanted = ['alte ', 'schläft', 'Hund', 'Hund bellt', 'Katze', 'das Tor', 'Mond', ''].map(original => ({ original }));
  const { accepted, skipped } = plan(doc, wanted);
  expect(accepted.map(({ from, to }) => doc.textBetween(from, to))).toEqual(['schläft', 'Hund', 'alte ']);
  expect(skipped.map(({ change, reason }) => [change.original, reason.match(/Überlappende|Textknoten|mehrfach/)?.[0]])).toEqual([
    ['Hund bellt', 'Überlappende'],
    ['Katze', 'Textknoten'],
    ['das Tor', 'mehrfach'],
    ['Mond', 'mehrfach'],
    ['', 'Textknoten'],
  ]);
  expect(plan(null, wanted).skipped).toHaveLength(wanted.length);
});
