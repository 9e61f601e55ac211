/*
 * Turns a piece of text into audio samples by way of a worker. A request is checked, waits for the
 * runtime and then goes to the worker. All requests share the one link made at the beginning, and
 * the link starts the worker with the first request that reaches it.
 */
import { reasonOf } from '../../lib/text';
import type { SpeechModelProgress, SpeechSynthesisResult } from '../published';
import type { SpeechRuntime } from './install-runtime';
import { linkWorker, type StartWorker } from './worker-link';

const LONGEST_TEXT = 2500;

export interface VoiceRequest {
  text: string;
  cacheDir: string;
}

export interface Voiced {
  samplingRate: number;
  audio: Float32Array;
}

/** What the voice and dictation need of the host. */
export interface SpeechSettings<Progress> {
  runtime: SpeechRuntime;
  cacheDir: string;
  startWorker: StartWorker;
  progress(payload: Progress): void;
}

/** Shown while the runtime is being installed. */
export const installingRuntime = { status: 'engine', message: 'Die Sprachengine wird einmalig eingerichtet (ca. 170 MB Download) …' };

/** The requests of `desktopAudio`. They never reject. */
export function voice({ runtime, cacheDir, startWorker, progress }: SpeechSettings<SpeechModelProgress>) {
  const ask = linkWorker<VoiceRequest, Voiced, SpeechModelProgress>(startWorker, progress);

  return {
    async synthesizeText(given: unknown): Promise<SpeechSynthesisResult> {
      const text = String(given ?? '').trim();
      if (!text) return { ok: false, error: 'Kein Text zur Vertonung übergeben.' };
      // Counted after trimming: 2500 UTF-16 units still pass, 2501 don't.
      if (text.length > LONGEST_TEXT) return { ok: false, error: 'Der Textabschnitt ist zu lang für einen einzelnen TTS-Durchlauf.' };
      try {
        // Must be finished before the worker is asked, because the worker is given this runtime's
        // folder to load its engine from.
        await runtime.provide(() => progress(installingRuntime));
        const answer = await ask({ text, cacheDir });
        // A refusal from the worker is thrown, so it is logged and answered exactly like a failed
        // installation or a worker that ended.
        if (!answer.ok) throw new Error(answer.error);
        return { ok: true, samplingRate: answer.samplingRate, audio: answer.audio };
      } catch (error) {
        console.error('[Audiobook TTS]', reasonOf(error));
        return { ok: false, error: reasonOf(error) };
      }
    },
  };
}
