import { existsSync } from 'node:fs';
import path from 'node:path';

/** A model of the hub, as the runtime is asked for it. */
export interface SpeechModel {
  task: 'text-to-speech' | 'automatic-speech-recognition';
  id: string;
  /** Without it the runtime takes the files of full precision, four times the size. */
  dtype: 'fp32' | 'q8';
}

/** The German voice. Its licence, CC BY-NC 4.0, forbids commercial use. */
export const VOICE: SpeechModel = { task: 'text-to-speech', id: 'Xenova/mms-tts-deu', dtype: 'fp32' };

export const DICTATION_MODELS = {
  base: { id: 'Xenova/whisper-base', label: 'Schnell (base, ca. 80 MB)' },
  small: { id: 'Xenova/whisper-small', label: 'Genau (small, ca. 250 MB)' },
};

export type DictationKey = keyof typeof DICTATION_MODELS;

/** "small" for everything that is no key. */
export const dictationKey = (key: unknown): DictationKey => (key === 'base' ? key : 'small');

/** Whether both networks of a model lie in the cache. A download that was cut off leaves files whose names only begin like these. */
export function isDictationModelCached(cacheDir: string, key: DictationKey): boolean {
  return ['encoder_model_quantized.onnx', 'decoder_model_merged_quantized.onnx'].every(name =>
    existsSync(path.join(cacheDir, DICTATION_MODELS[key].id, 'onnx', name)),
  );
}
