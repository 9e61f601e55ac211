import { expect, test, vi } from 'vitest';
import { TestClock } from '../../lib/async/test-clock';
import { Reader } from './reader';
import { voiceList } from './voices';

/** A synthesis as browsers have it: a cancellation is an error of the utterance, and it does not end a pause. */
function reading(...chunks: string[]) {
  const clock = new TestClock();
  const begun: string[] = [];
  let current: SpeechSynthesisUtterance | null = null;
  const end = (error?: string) => (error ? current?.onerror?.({ error } as never) : current?.onend?.({} as never));
  const speech = {
    paused: false,
    speak(utterance: SpeechSynthesisUtterance) {
      current = utterance;
      if (!speech.paused) begun.push(utterance.text);
    },
    pause: () => void (speech.paused = true),
    resume: () => void (speech.paused = false),
    cancel: () => end('canceled'),
  };
  const stayedSilent = vi.fn();
  const reader = new Reader({ speech, utterance: text => ({ text }) as SpeechSynthesisUtterance, changed() {}, stayedSilent }, clock);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  reader.start(chunks);
  return { reader, clock, begun, end, stayedSilent };
}

test('a chunk that fails is passed over, one that was interrupted is not', () => {
  const { reader, begun, end, stayedSilent } = reading('a', 'b', 'c');
  end('synthesis-failed');
  end('interrupted');
  expect(begun).toEqual(['a', 'b']);
  reader.pause();
  reader.resume();
  end();
  end();
  expect([begun, reader.state]).toEqual([['a', 'b', 'b', 'c'], 'idle']);
  expect(stayedSilent).not.toHaveBeenCalled();
});

test('without a working voice the reading gives up and says so', () => {
  const { reader, begun, end, stayedSilent } = reading(...'abcdefghij');
  while (reader.state === 'playing') end('synthesis-failed');
  expect(begun.length).toBeLessThan(10);
  expect(stayedSilent).toHaveBeenCalledOnce();
});

test('a pause goes on in mid-sentence, unless the voice was changed meanwhile; after a stop there is sound again', () => {
  const { reader, begun } = reading('a', 'b');
  reader.pause();
  reader.resume();
  expect(begun).toEqual(['a']);
  reader.pause();
  reader.restartCurrentChunk();
  expect(reader.state).toBe('paused');
  reader.resume();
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
  await clock.pass(20);
  then(reader);
  await clock.pass(100);
  expect(begun).toEqual(heard);
});

test('German voices come first, twelve others after them, and the author’s choice outlasts a new list', () => {
  const foreign = Array.from({ length: 20 }, (_, index) => ({ name: `Voice ${10 + index}`, lang: 'en-US' }));
  const voices = [...foreign, { name: 'Anna', lang: 'de-DE' }, { name: 'Resi', lang: 'de-AT' }, { name: 'Dewi', lang: 'den' }];
  const { options, chosen } = voiceList(voices, '');
  expect(options.slice(0, 3).map(({ label }) => label)).toEqual([
    '🇩🇪 Resi — Deutsch (Österreich)',
    '🇩🇪 Anna — Deutsch (Deutschland)',
    '🌐 Dewi — den',
  ]);
  expect([options.length, chosen]).toEqual([14, 'Anna']);
  expect(voiceList(voices, 'Voice 12').chosen).toBe('Voice 12');
  expect(voiceList(foreign, 'Anna').chosen).toBe('Voice 10');
});
