import path from 'node:path';
import { dictation } from './dictation';
import { speechRuntime } from './install-runtime';
import { voice } from './voice';
import { speechProcess } from './worker-link';

/** The host's requests for voice and dictation. Nothing is installed, started or loaded before the first of them needs it. */
export function speechServices(programFolder: string, dataFolder: string, push: (event: string, payload: unknown) => Promise<void>) {
  const runtime = speechRuntime(path.join(programFolder, 'speech-runtime'), path.join(dataFolder, 'speech-runtime'));
  const cacheDir = path.join(dataFolder, 'speech-model-cache');
  // A load goes on when its page has gone.
  const progressOf = (object: string) => (payload: unknown) => void push(`${object}.onProgress`, payload).catch(() => {});
  return {
    desktopAudio: voice({
      runtime,
      cacheDir,
      startWorker: speechProcess(path.join(programFolder, 'voice-worker.mjs'), runtime.folder, {
        tag: '[Audiobook TTS]',
        name: 'Sprachausgabe',
      }),
      progress: progressOf('desktopAudio'),
    }),
    desktopDictation: dictation({
      runtime,
      cacheDir,
      startWorker: speechProcess(path.join(programFolder, 'dictation-worker.mjs'), runtime.folder, {
        tag: '[Dictation]',
        name: 'Spracherkennungs',
      }),
      progress: progressOf('desktopDictation'),
    }),
  };
}
