import { expect, test } from 'vitest';
import type { JobSteps } from '../../ai/published';
import { type ManuscriptBlock, plainMarks } from '../../core/model/published';
import { getBookSections, splitSections } from './book-parts';
import { compareWithBook } from './comparison';

const block = (type: ManuscriptBlock['type'], text: string): ManuscriptBlock => ({ id: text, type, runs: [{ text, marks: plainMarks }] });
const feedback = [{ id: 'fb_1', name: 'Anna', chapter: 'Kap. 1', text: 'Zu lang.', date: '' }];
const parts = (count: number) => Array.from({ length: count }, (_, index) => ({ title: 'Eins', part: index + 1, text: `Text ${index}` }));

test('the book is cut at its chapters, and not at blank or small headings', () => {
  const blocks = [block('paragraph', 'Motto'), block('h2', ' Eins '), block('h1', ' '), block('h4', 'Szene'), block('h3', 'Zwei')];
  expect(getBookSections(blocks)).toEqual([
    { title: 'Buchanfang', text: 'Motto\n\n' },
    { title: 'Eins', text: ' Eins \n\n \n\nSzene\n\n' },
    { title: 'Zwei', text: 'Zwei\n\n' },
  ]);
  expect(getBookSections([block('paragraph', ' ')])).toEqual([]);
});

test.each([
  ['without any blank', 'x'.repeat(20_000), [8500, 8500, 3000]],
  ['behind a late blank', `${'x'.repeat(5526)} ${'x'.repeat(4000)}`, [5527, 4000]],
  ['past an early blank', `${'x'.repeat(5525)} ${'x'.repeat(4000)}`, [8500, 1026]],
  ['with the blank at its edge', `${'x'.repeat(8500)} x`, [8501, 1]],
  ['before a sign of two halves', `${'x'.repeat(8499)}🌊x`, [8499, 3]],
])('a long chapter is cut %s, and nothing of it is lost', (_, text, lengths) => {
  const cut = splitSections([{ title: 'Eins', text }]);
  expect(cut.map(part => part.text.length)).toEqual(lengths);
  expect(cut.map(part => part.text).join('')).toBe(text);
});

/** Collects what is asked, each under the progress that is shown meanwhile. */
function stepsAnswering(answer: (prompt: string) => string) {
  const asked: [progress: string, prompt: string][] = [];
  let progress = '';
  const steps: JobSteps = {
    say: text => (progress = text),
    async ask(prompt) {
      asked.push([progress, prompt]);
      return answer(prompt);
    },
    askAll: async parts =>
      parts.map(part => {
        asked.push([part.progress, part.prompt]);
        return { part, answer: answer(part.prompt) };
      }),
  };
  return { steps, asked };
}

test('findings that are too many for the last request are condensed, each of them once', async () => {
  let condensed = 0;
  const { steps, asked } = stepsAnswering(prompt => {
    if (prompt.startsWith('Vergleiche')) return 'b'.repeat(1800);
    return prompt.startsWith('Fasse') ? `Kurz ${++condensed}` : 'Der Plan';
  });
  expect(await compareWithBook(feedback, parts(17), steps)).toBe('Der Plan');
  expect(asked[16]![1]).toContain('[Feedback 1 – Anna, Bereich: Kap. 1]: Zu lang.\n\nKapitel: Eins, Teil 17\nTEXT:\nText 16');
  const condensing = asked.slice(17, -1);
  expect(condensing.map(([progress]) => /\((.*)\)/.exec(progress)![1])).toEqual(['1–8 von 17', '9–16 von 17', '17–17 von 17']);
  expect(condensing.flatMap(([, prompt]) => prompt.match(/(?<=Teil )\d+/g)!.map(Number))).toEqual(parts(17).map(({ part }) => part));
  expect(asked.at(-1)![1]).toMatch(/ABSCHNITTE \(17\):\nKurz 1\n\nKurz 2\n\nKurz 3$/);
});

test('findings that can’t be condensed never pass for a plan', async () => {
  const { steps } = stepsAnswering(prompt => (prompt.startsWith('Fasse') ? 'Kurz' : 'b'.repeat(25_000)));
  await expect(compareWithBook(feedback, parts(1), steps)).rejects.toThrow('nicht weiter verdichtet');
});
