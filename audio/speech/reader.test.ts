/*
 * Runs `Reader` against a fake synthesis and a clock moved by hand, so each test decides when an
 * utterance ends, fails or is cancelled. `reading` has already started the reader when it returns;
 * from then on `begun` shows which chunks were handed over, and in what order. The last test needs
 * none of this and checks the order and choice of `voiceList`.
 */
import { expect, test, vi } from 'vitest';
import { TestClock } from '../../lib/async/test-clock';
import { Reader } from './reader';
import { voiceList } from './voices';

/** A synthesis as browsers have it: a cancellation is an error of the utterance. */
function reading(...chunks: string[]) {
  const clock = new TestClock();
  const begun: string[] = [];
  // Stays set after an utterance has ended, so a late event can reach the reader for one it has
  // already let go.
  let current: SpeechSynthesisUtterance | null = null;
  const end = (error?: string) => (error ? current?.onerror?.({ error } as never) : current?.onend?.({} as never));
  const speech = {
    speak(utterance: SpeechSynthesisUtterance) {
      current = utterance;
      begun.push(utterance.text);
    },
    cancel: () => end('canceled'),
  };
  const stayedSilent = vi.fn();
  const reader = new Reader({ speech, utterance: text => ({ text }) as SpeechSynthesisUtterance, changed() {}, stayedSilent }, clock);
  // The reader warns about every chunk that fails.
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  reader.start(chunks);
  return { reader, clock, begun, end, stayedSilent };
}

test('a chunk that fails is passed over, one that was interrupted is not', async () => {
  const { reader, clock, begun, end, stayedSilent } = reading('a', 'b', 'c');
  end('synthesis-failed');
  // Leaves the reader playing but silent, still at "b"; pause and resume then speak it again.
  end('interrupted');
  expect(begun).toEqual(['a', 'b']);
  reader.pause();
  reader.resume();
  await clock.pass(100);
  end();
  end();
  expect([begun, reader.state]).toEqual([['a', 'b', 'b', 'c'], 'idle']);
  expect(stayedSilent).not.toHaveBeenCalled();
});

test('without a working voice the reading gives up and says so', () => {
  const { reader, begun, end, stayedSilent } = reading(...'abcdefghij');
  // Each failure leads straight to the next chunk, with no delay; after five the reader gives up.
  while (reader.state === 'playing') end('synthesis-failed');
  expect(begun.length).toBeLessThan(10);
  expect(stayedSilent).toHaveBeenCalledOnce();
});

test('a pause is silent, and going on begins the same piece again; after a stop there is sound again', async () => {
  const { reader, clock, begun } = reading('a', 'b');
  reader.pause();
  // While paused this must not schedule anything.
  reader.restartCurrentChunk();
  await clock.pass(100);
  expect([begun, reader.state]).toEqual([['a'], 'paused']);
  reader.resume();
  await clock.pass(100);
  reader.pause();
  reader.stop();
  reader.start(['neu']);
  expect(begun).toEqual(['a', 'a', 'neu']);
});

test.each([
  ['another change', (reader: Reader) => reader.restartCurrentChunk(), ['a', 'a']],
  ['a stop', (reader: Reader) => reader.stop(), ['a']],
  ['a pause', (reader: Reader) => reader.pause(), ['a']],
  ['a new start', (reader: Reader) => reader.start(['neu']), ['a', 'neu']],
])('two voices never speak at once when a change of tempo is followed by %s', async (_, then, heard) => {
  const { reader, clock, begun } = reading('a', 'b');
  reader.restartCurrentChunk();
  // Less than the restart delay of 30, so the first restart is still pending when the second
  // action comes.
  await clock.pass(20);
  then(reader);
  await clock.pass(100);
  expect(begun).toEqual(heard);
});

test('German voices come first, twelve others after them, and the author’s choice outlasts a new list', () => {
  const foreign = Array.from({ length: 20 }, (_, index) => ({ name: `Voice ${10 + index}`, lang: 'en-US' }));
  // "den" begins like a German code but is none; it comes third only because it sorts before
  // "en-US".
  const voices = [...foreign, { name: 'Anna', lang: 'de-DE' }, { name: 'Resi', lang: 'de-AT' }, { name: 'Dewi', lang: 'den' }];
  const { options, chosen } = voiceList(voices, '');
  expect(options.slice(0, 3).map(({ label }) => label)).toEqual([
    '🇩🇪 Resi — Deutsch (Österreich)',
    '🇩🇪 Anna — Deutsch (Deutschland)',
    '🌐 Dewi — den',
  ]);
  // Two German voices and twelve of the 21 others; Anna wins over Resi, who is listed first,
  // because de-DE is preferred.
  expect([options.length, chosen]).toEqual([14, 'Anna']);
  expect(voiceList(voices, 'Voice 12').chosen).toBe('Voice 12');
  expect(voiceList(foreign, 'Anna').chosen).toBe('Voice 10');
});
