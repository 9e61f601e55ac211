import { longestBlock, type Measure, memoryInUse, pause } from '../lib/measure';
import { recordAudiobook } from './speech/audiobook';

const CHAPTERS = 40;
/** Ten seconds of sound for every chunk, five minutes for a chapter. */
const SAMPLES = 160_000;
const text = `${'a'.repeat(140)}. `.repeat(30);

function record(chapters: number, chapterBegins: (chapter: number) => unknown = () => {}) {
  let begins: number | null = null;
  return recordAudiobook(Array(chapters).fill({ title: 'Kapitel', text }), {
    progress: ({ chapter, chunk }) => (begins = chunk === 1 ? chapter : null),
    async synthesize() {
      if (begins) await chapterBegins(begins);
      return { ok: true, samplingRate: 16_000, audio: new Float32Array(SAMPLES).fill(0.1) };
    },
    breathe: () => pause(0),
    packing() {},
  });
}

/** Records three hours with a voice that answers at once. */
export async function measureAudiobook(): Promise<Measure[]> {
  const memory: number[] = [];
  await record(CHAPTERS, async chapter => [2, CHAPTERS].includes(chapter) && memory.push(await memoryInUse()));
  return [
    { name: 'Speicher im 40. Kapitel des Hörbuchs gegen das zweite', value: memory[1]! / memory[0]!, limit: 1.1, unit: '×' },
    { name: 'Fenster steht beim Vertonen', value: await longestBlock(() => record(3)), limit: 50, unit: 'ms' },
  ];
}
