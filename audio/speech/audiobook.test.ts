/*
 * Records small books with a scripted speech host and reads the resulting archive back. The helper
 * unzips it and returns the texts that were requested, the files and their compression methods.
 * The tests check samples and pauses byte by byte, then the refusals and the file names.
 */
import { unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import type { SpeechSynthesisResult } from '../../host/published';
import { audiobookFileName, recordAudiobook } from './audiobook';

const voiced = (audio: unknown, samplingRate = 16_000) => ({ ok: true, samplingRate, audio }) as SpeechSynthesisResult;
/** Bytes of the 0.4 seconds behind a sentence. */
const PAUSE = 2 * 6400;
/**
 * Each sentence has 150 characters, so two don't fit one chunk. The closing sign is a third,
 * inaudible chunk; with it there, both sentences get the 0.4 second pause instead of a
 * paragraph's.
 */
const twoChunks = `${'a'.repeat(149)}. ${'b'.repeat(149)}. …`;

/** The host gives these answers in turn, and the last one from then on. */
async function record(chapters: { title: string; text: string }[], ...answers: (SpeechSynthesisResult | undefined)[]) {
  const asked: string[] = [];
  // The push returns the new count: with two answers the third request gives min(3, 2) - 1 = 1,
  // the last answer.
  const synthesize = async (text: string) => answers[Math.min(asked.push(text), answers.length) - 1];
  const archive = await recordAudiobook(chapters, { synthesize, progress() {}, breathe: async () => {}, packing() {} });
  const methods = new Set<number>();
  // The filter is used to note the method. Adding returns the Set, which is truthy, so no file is
  // left out.
  const files = unzipSync(new Uint8Array(await archive.arrayBuffer()), { filter: file => !!methods.add(file.compression) });
  return { asked, files, methods };
}

test('a chapter is one stored WAV file of all its chunks, in whichever form they came, and signs alone are never sent', async () => {
  // The nines lie outside the views passed below; code that ignored a view's offset would read
  // them.
  const floats = Float32Array.of(9, 0.5, -0.5, 9);
  const { asked, files, methods } = await record(
    [
      { title: 'Auftakt / Prolog', text: twoChunks },
      { title: '...', text: twoChunks },
    ],
    voiced([1.5, -2]),
    voiced(floats.subarray(1, 3)),
    voiced(floats.buffer.slice(4, 8), 8000),
    voiced(Buffer.from(floats.buffer, 8, 4).toJSON(), 8000),
  );
  expect(asked).toHaveLength(4);
  // Method 0 means stored without compression.
  expect([...methods]).toEqual([0]);
  const [first, second] = Object.values(files).map(wav => Buffer.from(wav));
  expect(Object.keys(files)).toEqual(['01_Auftakt _ Prolog.wav', '02_Hoerbuch.wav']);
  expect(first!.toString('hex', 0, 44)).toBe('524946462c64000057415645666d74201000000001000100803e0000007d0000020010006461746108640000');
  // The samples 1.5 and -2 are clamped. The pause begins at 48, and the second chunk follows it.
  expect([44, 46, 48, 48 + PAUSE, 50 + PAUSE].map(at => first!.readInt16LE(at))).toEqual([32_767, -32_768, 0, 16_384, -16_384]);
  // At 8000 Hz the pause takes half the bytes, 6400.
  expect([second!.readUInt32LE(24), second!.readInt16LE(44), second!.readInt16LE(46 + PAUSE / 2)]).toEqual([8000, 16_384, -16_384]);
});

test('an archive of many parts loses no sample', async () => {
  // Whole steps of 1/32767 come back as the integers 0 to 999. Four chunks make about 5.6 MB, well
  // beyond one part of 1 MiB.
  const sound = Float32Array.from({ length: 700_001 }, (_, at) => (at % 1000) / 32_767);
  const { files } = await record([{ title: 'Lang', text: twoChunks.repeat(2) }], voiced(sound));
  // The slice copies, so its buffer starts at the first sample and not at the archive's.
  const samples = new Int16Array(files['01_Lang.wav']!.slice(44).buffer);
  const breath = sound.length + PAUSE / 2;
  expect(samples).toHaveLength(4 * breath);
  expect(samples.every((sample, at) => sample === (at % breath < sound.length ? (at % breath) % 1000 : 0))).toBe(true);
});

test.each([
  [[{ ok: false, error: 'Kein Netz.' } as const], 'Kapitel 1: Kein Netz.'],
  [[undefined], 'Kapitel 1: Der Hörbuchdienst konnte diesen Text nicht vertonen.'],
  [[voiced(new ArrayBuffer(3))], 'Beschädigte Audiodaten empfangen.'],
  [[voiced({})], 'ungültige Audiodaten'],
  [[voiced([])], 'Kapitel 1: Die Sprachausgabe war leer.'],
  [[voiced([0], Number.NaN)], 'Kapitel 1: Ungültige Abtastrate vom Sprachdienst.'],
  [[voiced([0]), voiced([0], 22_050)], 'Kapitel 1: Der Sprachdienst hat unterschiedliche Abtastraten geliefert.'],
  [[voiced([0], 7999)], 'Die Sprachengine hat eine ungültige Abtastrate geliefert.'],
  [[voiced([Number.NaN])], 'Die Sprachengine hat ungültige Audiosamples geliefert.'],
])('bad audio ends in a sentence, never in an archive: %#', async (answers, sentence) => {
  await expect(record([{ title: 'Eins', text: twoChunks }], ...answers)).rejects.toThrow(sentence);
});

test('a chapter that no WAV file can hold is refused before its first word', async () => {
  // 2,000,000 characters exceed the limit of 1,500,000. No answer is scripted, so a request would
  // fail with another sentence.
  await expect(record([{ title: 'Alles', text: 'Wort '.repeat(400_000) }])).rejects.toThrow('zu groß für das WAV-Format');
});

test('no title makes a name that a file system refuses', () => {
  expect(['Kapitel 1: Der  Anfang? .', '../x', 'ä'.repeat(99)].map(audiobookFileName)).toEqual([
    'Kapitel 1_ Der Anfang_',
    '.._x',
    'ä'.repeat(90),
  ]);
});
