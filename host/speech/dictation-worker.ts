// The process in which Whisper listens. Its one argument is the runtime's folder.
import { Queue } from '../../lib/async/queue';
import { reasonOf } from '../../lib/text';
import type { DictationProgress } from '../published';
import type { DictationWorkerRequest } from './dictation';
import { loadModel, type Pipeline, surviveFailedWrites } from './load-model';
import type { WorkerReply } from './worker-link';

/** Whisper hears so many samples at once, and drops the rest unless it is told to cut. */
const WINDOW = 30 * 16_000;

type DictationWorkerReply = WorkerReply<{ text?: string }, DictationProgress>;

const reply = (message: DictationWorkerReply) => process.send!(message);

let loaded: { modelId: string; listen: Pipeline } | null = null;

/** One model at a time stays in memory. */
async function modelFor({ modelId, cacheDir }: DictationWorkerRequest): Promise<Pipeline> {
  if (loaded?.modelId === modelId) return loaded.listen;
  const earlier = loaded;
  loaded = null;
  await earlier?.listen.dispose();
  const listen = await loadModel(
    { task: 'automatic-speech-recognition', id: modelId, dtype: 'q8' },
    { runtimeDir: process.argv[2]!, cacheDir },
    pct => reply({ type: 'progress', payload: { pct, message: `Lade Spracherkennung: ${pct} %` } }),
  );
  loaded = { modelId, listen };
  return listen;
}

async function recognise(listen: Pipeline, { buffer, byteOffset, byteLength }: ArrayBufferView): Promise<string> {
  // Bytes from the channel start at any offset, floats only at a multiple of four.
  const samples = new Float32Array(buffer.slice(byteOffset, byteOffset + byteLength - (byteLength % 4)));
  const options = { language: 'german', task: 'transcribe', ...(samples.length > WINDOW && { chunk_length_s: 30 }) };
  const { text } = await listen(samples, options).catch(error => {
    throw new Error(`Die Spracherkennung ist fehlgeschlagen. Technischer Fehler: ${reasonOf(error)}`);
  });
  return String(text ?? '');
}

// The page inserts each sentence when its answer comes, so the answers keep the order of the requests.
const queue = new Queue();

surviveFailedWrites();
process.on('disconnect', () => process.exit());
process.on('message', (request: DictationWorkerRequest & { id: number }) =>
  queue.add(async () => {
    const { id, audio } = request;
    try {
      const listen = await modelFor(request);
      reply({ id, ok: true, ...(audio && { text: await recognise(listen, audio) }) });
    } catch (error) {
      reply({ id, ok: false, error: reasonOf(error) });
    }
  }),
);
