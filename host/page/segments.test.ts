/*
 * Checks how sound is cut into segments and how cut sentences are joined. Signs stand for blocks
 * of constant loudness, so a string goes in as sound and the sent segments come back as strings to
 * compare.
 */
import { expect, test } from 'vitest';
import { joinSentence } from './joined-sentence';
import { Segmenter } from './segments';

const loudness: Record<string, number> = { '.': 0.001, '~': 0.011, o: 0.02, '#': 0.2 };

/** Hears one block for each sign, and gives the segments as signs again. */
function segmentsOf(sound: string, stopped = false): string[] {
  const sent: string[] = [];
  // Samples come back in single precision, so the table's value must be rounded likewise to match.
  const signOf = (sample: number) => Object.keys(loudness).find(sign => Math.fround(loudness[sign]!) === sample);
  const segmenter = new Segmenter(samples => sent.push([...samples.filter((_, at) => at % 4096 === 0)].map(signOf).join('')));
  for (const sign of sound) segmenter.hear(new Float32Array(4096).fill(loudness[sign]!));
  if (stopped) segmenter.flushSegment();
  return sent;
}

// A block lasts 256 ms, so the fourth silent one (1024 ms) passes the 900 ms that end a sentence,
// and 98 blocks reach 25 s. The last row leaves four blocks unsent, as nothing flushes them.
test.each([
  ['silence sends nothing', '.'.repeat(300), []],
  ['a sentence keeps its first sound and survives a short pause', '.....##...#.......##....', ['.##...#....', '.##....']],
  ['a quiet voice counts in a quiet room', '..oo....', ['.oo....']],
  ['the same is noise in a loud one', `${'~'.repeat(60)}oo~~~~`, []],
  ['where it is cut then, she was quietest', `${'#'.repeat(90)}o${'#'.repeat(20)}....`, [`${'#'.repeat(90)}o`, `${'#'.repeat(20)}....`]],
  ['talking without a pause is sent every 25 seconds', '#'.repeat(200), ['#'.repeat(98), '#'.repeat(98)]],
])('%s', (_, sound, segments) => {
  expect(segmentsOf(sound)).toEqual(segments);
});

test('stopping in the middle of a sentence sends what was said', () => {
  expect(segmentsOf('..##', true)).toEqual(['.##']);
  expect(segmentsOf('..', true)).toEqual([]);
});

test('a sentence that was cut becomes one again', () => {
  expect(joinSentence('Er ging am Abend.', 'Und die Lampe brannte.')).toBe('Er ging am Abend und die Lampe brannte.');
  expect(joinSentence('Sie sah den', 'Hafen.')).toBe('Sie sah den Hafen.');
  expect(joinSentence('', 'Ja.')).toBe('Ja.');
});
