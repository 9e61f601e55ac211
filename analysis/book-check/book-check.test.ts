import { expect, test } from 'vitest';
import { type BookPass, examineBook } from './book-check';

const examine = (blocks: string[], more: Partial<BookPass<string>> = {}) =>
  examineBook({ blocks, textOf: block => block, hintsIn: () => [], ignored: new Set(), mayGoOn: async () => true, ...more });

// The first block has 9000 characters, so pieces start at 0, 3500 and 7000, and the last holds
// 2000. In the second, of 45000, a cut at 20000 would fall after `Le`; the piece runs on to the
// end of the word, and the count stays 6000. The same hint from all pieces is kept once.
test('a long paragraph is read in overlapping pieces, and no word is cut in the count', async () => {
  const lengths: number[] = [];
  const hintsIn = (text: string) => {
    lengths.push(text.length);
    return [{ wrong: 'garnicht', correct: 'gar nicht', reason: 'Tippfehler' }];
  };
  const { repetitions, hints } = await examine(['Leuchten '.repeat(1000), 'Leuchten '.repeat(5000)], { hintsIn });
  expect(lengths.slice(0, 3)).toEqual([4000, 4000, 2000]);
  expect(repetitions).toEqual([{ word: 'Leuchten', count: 6000 }]);
  expect(hints).toHaveLength(1);
});

// The third block is refused because two are done by then. `Deich` was thus counted once and is no
// repetition, while `Wind` has its two.
test('a cancelled check keeps what it has found and reads no further', async () => {
  const { repetitions } = await examine(['Wind Deich', 'Wind', 'Deich'], { mayGoOn: async done => done < 2 });
  expect(repetitions).toEqual([{ word: 'Wind', count: 2 }]);
});
