import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { voice } from '../../host/speech/voice';
import { speechProcess } from '../../host/speech/worker-link';
import { expect, test } from '../support/studio';

/** Blocks its thread as inference does, until a file appears in the cache. A text may ask it to fail. */
const runtime = `const { existsSync, writeFileSync } = require('node:fs');
exports.env = {};
exports.pipeline = async () => async text => {
  if (text === 'stumm') return { audio: [] };
  if (text === 'sterben') process.exit(7);
  writeFileSync(exports.env.cacheDir + '/rechnet', '');
  while (!existsSync(exports.env.cacheDir + '/fertig')) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 10);
  return { audio: Float64Array.of(9, 0.5, 9).subarray(1, 2) };
};`;

test('the host goes on while the voice computes, loads it once, and outlives its process', async () => {
  const folder = test.info().outputPath();
  const [cacheDir, runtimePackage] = [path.join(folder, 'cache'), path.join(folder, 'node_modules/@huggingface/transformers')];
  mkdirSync(runtimePackage, { recursive: true });
  writeFileSync(path.join(runtimePackage, 'index.js'), runtime);
  const stages: string[] = [];
  const { synthesizeText } = voice({
    runtime: { folder, provide: async () => {} },
    cacheDir,
    startWorker: speechProcess(path.resolve(import.meta.dirname, '../../dist/voice-worker.mjs'), folder, {
      tag: '[Audiobook TTS]',
      name: 'Sprachausgabe',
    }),
    progress: ({ status }) => stages.push(status),
  });
  const voiced = { ok: true, samplingRate: 16_000, audio: Float32Array.of(0.5) };

  const both = Promise.all([synthesizeText('Eins'), synthesizeText('a'.repeat(2500))]);
  await expect.poll(() => existsSync(path.join(cacheDir, 'rechnet'))).toBe(true);
  writeFileSync(path.join(cacheDir, 'fertig'), '');
  expect(await both).toEqual([voiced, voiced]);
  expect(stages).toEqual(['engine', 'ready']);

  expect(await synthesizeText('stumm')).toEqual({ ok: false, error: 'Das Sprachmodell hat keine Audiodaten zurückgegeben.' });
  expect(await synthesizeText('sterben')).toEqual({
    ok: false,
    error: expect.stringContaining('Sprachausgabe-Prozess wurde unerwartet beendet (Code 7)'),
  });
  expect(await synthesizeText('Noch einmal')).toEqual(voiced);
  await synthesizeText('sterben');
});
