// The process in which the German voice computes. Its one argument is the runtime's folder.
import { reasonOf } from '../../lib/text';
import type { SpeechModelProgress } from '../published';
import { loadModel, type Pipeline, surviveFailedWrites } from './load-model';
import { VOICE } from './models';
import type { Voiced, VoiceRequest } from './voice';
import type { WorkerReply } from './worker-link';

const reply = (message: WorkerReply<Voiced, SpeechModelProgress>) => process.send!(message);
const tell = (payload: SpeechModelProgress) => reply({ type: 'progress', payload });

let loading: Promise<Pipeline> | null = null;

/** Requests that overlap share one load; after a failed one the next request starts again. */
function getAudiobookTtsPipeline(cacheDir: string): Promise<Pipeline> {
  loading ??= load(cacheDir).catch(error => {
    loading = null;
    throw error;
  });
  return loading;
}

async function load(cacheDir: string) {
  tell({ status: 'engine', message: 'Lade lokale Sprachengine …' });
  const speak = await loadModel(VOICE, { runtimeDir: process.argv[2]!, cacheDir }, pct =>
    tell({ status: 'progress', pct, message: `Lade Sprachmodell: ${pct}%` }),
  );
  tell({ status: 'ready', pct: 100, message: 'Sprachmodell bereit.' });
  return speak;
}

surviveFailedWrites();
process.on('disconnect', () => process.exit());
process.on('message', async ({ id, text, cacheDir }: VoiceRequest & { id: number }) => {
  try {
    const speak = await getAudiobookTtsPipeline(cacheDir);
    const output = await speak(text).catch(error => {
      throw new Error(`Das Sprachmodell konnte den Text nicht vertonen. Technischer Fehler: ${reasonOf(error)}`);
    });
    const samples = output.audio as ArrayLike<number> | undefined;
    if (!samples?.length) throw new Error('Das Sprachmodell hat keine Audiodaten zurückgegeben.');
    // A copy: the samples may be a view of a larger buffer, which would travel along.
    reply({ id, ok: true, audio: new Float32Array(samples), samplingRate: Number(output.sampling_rate ?? output.samplingRate ?? 16_000) });
  } catch (error) {
    reply({ id, ok: false, error: reasonOf(error) });
  }
});
