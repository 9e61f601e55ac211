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

/** Whisper's signs for "nobody speaks" and "German". */
const [NO_SPEECH, GERMAN] = [50_362, 50_261];
/** In its first step "nobody speaks" lies at least so far ahead for noise, and never for speech. */
const NOISE_MARGIN = 4;

class Noise extends Error {}

/** Has the model say in its first step whether anybody speaks. */
function heedNoise({ model }: Pipeline) {
  if (!model) return;
  const { forward } = model;
  let isFirst = true;
  model.forward = async inputs => {
    const output = await forward.call(model, inputs);
    const { data, dims } = output.logits ?? { data: [], dims: [] };
    // A small network for trying things knows fewer signs.
    if (isFirst && dims.at(-1)! > NO_SPEECH && data[NO_SPEECH]! - data[GERMAN]! > NOISE_MARGIN) throw new Noise();
    isFirst = false;
    return output;
  };
  return () => {
    model.forward = forward;
  };
}

async function recognise(listen: Pipeline, { buffer, byteOffset, byteLength }: ArrayBufferView): Promise<string> {
  // Bytes from the channel start at any offset, floats only at a multiple of four.
  const samples = new Float32Array(buffer.slice(byteOffset, byteOffset + byteLength - (byteLength % 4)));
  const options = {
    language: 'german',
    task: 'transcribe',
    // Nobody speaks faster; unclear speech would make it repeat itself for half a minute.
    max_new_tokens: 10 + Math.ceil((8 * samples.length) / 16_000),
    ...(samples.length > WINDOW && { chunk_length_s: 30 }),
  };
  const stopHeeding = heedNoise(listen);
  try {
    return String((await listen(samples, options)).text ?? '');
  } catch (error) {
    if (error instanceof Noise) return '';
    throw new Error(`Die Spracherkennung ist fehlgeschlagen. Technischer Fehler: ${reasonOf(error)}`);
  } finally {
    stopHeeding?.();
  }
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
