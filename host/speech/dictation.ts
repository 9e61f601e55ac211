/*
 * Answers the page's dictation requests and leaves the listening to a worker process. A request
 * first waits for the runtime, then goes to the worker with the model's id and the cache folder,
 * and the answer comes back as a result object. Failures on the way are thrown inside and turned
 * into `ok: false` at the edge. The status is read from the cache folder alone and starts nothing.
 */
import { reasonOf } from '../../lib/text';
import type { DictationProgress, DictationStatus, Failed } from '../published';
import { cleanDictationText } from './invented-phrases';
import { DICTATION_MODELS, type DictationKey, dictationKey, isDictationModelCached } from './models';
import { installingRuntime, type SpeechSettings } from './voice';
import { linkWorker } from './worker-link';

/**
 * Four bytes a sample make 64000 bytes a second, so the limits below are 25600 and 3840000 bytes.
 */
const BYTES_A_SECOND = 4 * 16_000;
const SHORTEST = 0.4 * BYTES_A_SECOND;
const LONGEST = 60 * BYTES_A_SECOND;

export interface DictationWorkerRequest {
  type: 'prepare' | 'transcribe';
  /** The key as the page sent it. */
  model: unknown;
  /** Mono samples, 16000 a second, as 32-bit floats. */
  audio?: ArrayBufferView;
  cacheDir: string;
  /**
   * The worker keeps its loaded model as long as this stays the same.
   */
  modelId: string;
}

function failed(tag: string, error: unknown): Failed {
  console.error(tag, reasonOf(error));
  return { ok: false, error: reasonOf(error) };
}

/** The requests of `desktopDictation`. They never reject. */
export function dictation({ runtime, cacheDir, startWorker, progress }: SpeechSettings<DictationProgress>) {
  const ask = linkWorker<DictationWorkerRequest, { text?: string }, DictationProgress>(startWorker, progress);

  async function dictationRequest(request: Pick<DictationWorkerRequest, 'type' | 'model' | 'audio'>) {
    // Must come before `ask`: the worker loads its engine from the folder that this fills.
    await runtime.provide(() => progress(installingRuntime));
    // An unknown key becomes "small" here, so the lookup always finds a model.
    return ask({ ...request, cacheDir, modelId: DICTATION_MODELS[dictationKey(request.model)].id });
  }

  const describe = (key: DictationKey) => ({ label: DICTATION_MODELS[key].label, cached: isDictationModelCached(cacheDir, key) });

  return {
    status(given: unknown): DictationStatus {
      const model = dictationKey(given);
      const models = (Object.keys(DICTATION_MODELS) as DictationKey[]).map(key => ({ key, ...describe(key) }));
      return { ok: true, model, ...describe(model), models };
    },

    async prepare(model: unknown): Promise<{ ok: true } | Failed> {
      try {
        const answer = await dictationRequest({ type: 'prepare', model });
        if (answer.ok) return { ok: true };
        // Looked up after the failure: if both networks are on the disk, the download was not the
        // trouble, and the worker's own reason is passed on.
        if (isDictationModelCached(cacheDir, dictationKey(model))) throw new Error(answer.error);
        throw new Error(
          `Das Spracherkennungs-Modell konnte nicht geladen werden. Für den einmaligen Download wird Internet benötigt. (${answer.error})`,
        );
      } catch (error) {
        return failed('[Dictation prepare]', error);
      }
    },

    async transcribe(audio: unknown, model: unknown): Promise<{ ok: true; text: string } | Failed> {
      // Too short to hold a word, or no samples at all: an empty text rather than an error, and
      // neither the runtime nor the worker is troubled.
      if (!ArrayBuffer.isView(audio) || audio.byteLength < SHORTEST) return { ok: true, text: '' };
      try {
        if (audio.byteLength > LONGEST) throw new Error('Audioabschnitt ist zu lang.');
        const answer = await dictationRequest({ type: 'transcribe', model, audio });
        if (!answer.ok) throw new Error(answer.error);
        // The cleaning also takes a missing text and makes it an empty one.
        return { ok: true, text: cleanDictationText(answer.text) };
      } catch (error) {
        return failed('[Dictation transcribe]', error);
      }
    },
  };
}
