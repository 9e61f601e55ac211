/*
 * Tests dictation from the request down to the worker link, with a small script in a temporary
 * folder in place of the process that runs the model. The script echoes the request number, the
 * model id and the sample count, so a test can read from the text what reached the worker. The
 * cache, the script and the runtime share one folder, made anew for each test. The last test needs
 * no worker and calls the text cleaning directly.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { dictation } from './dictation';
import { cleanDictationText } from './invented-phrases';
import { voice } from './voice';
import { speechProcess } from './worker-link';

/** Says what it was sent. A model key tells it how to misbehave. */
const standIn = `process.on('message', ({ id, type, model, modelId, audio }) => {
  if (model === 'silent') return;
  if (model === 'crash') return process.stderr.write('x'.repeat(3000) + 'Ende ', () => process.exit(3));
  if (type === 'prepare') process.send({ type: 'progress', payload: { message: 'Lade' } });
  process.send(type === 'prepare' ? { id, ok: false, error: 'Kaputt.' } : { id, ok: true, text: ' ' + [id, modelId, audio.length].join('\\n ') });
});
process.on('disconnect', () => process.exit());`;

let folder = '';
const provide = vi.fn(async () => {});
const progress = vi.fn();
/**
 * A function, because `folder` only gets its value in `beforeEach`; an object built here would
 * keep the empty string.
 */
const settings = () => ({
  runtime: { folder, provide },
  cacheDir: folder,
  startWorker: speechProcess(path.join(folder, 'worker.cjs'), folder, { tag: '[Dictation]', name: 'Spracherkennungs' }),
  progress,
});
/**
 * `count` must be a multiple of four, or the array constructor throws. 25600 bytes make 6400
 * samples.
 */
const bytes = (count: number) => new Float32Array(count / 4);

function download(...names: string[]) {
  // The cache check only asks whether the files exist under this path, so empty ones will do.
  const onnx = path.join(folder, 'Xenova/whisper-base/onnx');
  mkdirSync(onnx, { recursive: true });
  for (const name of names) writeFileSync(path.join(onnx, name), '');
}

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'diktat-'));
  writeFileSync(path.join(folder, 'worker.cjs'), standIn);
  // `provide` and `progress` are shared by all tests; without this, `not.toHaveBeenCalled` would
  // see calls of an earlier one.
  vi.clearAllMocks();
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
});
afterEach(() => rmSync(folder, { recursive: true }));

test('a download that was cut off does not count as the model, and only then a failure speaks of the internet', async () => {
  const { status, prepare } = dictation(settings());
  // The second name goes on after `.onnx`, and the check wants the exact name, so the model still
  // counts as missing.
  download('encoder_model_quantized.onnx', 'decoder_model_merged_quantized.onnx.tmp.7.x');
  expect(status('base').cached).toBe(false);
  expect(await prepare('base')).toEqual({ ok: false, error: expect.stringMatching(/wird Internet benötigt\. \(Kaputt\.\)$/) });
  expect(progress).toHaveBeenCalledWith({ message: 'Lade' });

  // With both files there, the same failure can't be blamed on the connection and comes through
  // unchanged.
  download('decoder_model_merged_quantized.onnx');
  expect(await prepare('base')).toEqual({ ok: false, error: 'Kaputt.' });
  // "riesig" is no key and falls back to "small", while the list still describes both models.
  expect(status('riesig')).toMatchObject({
    model: 'small',
    cached: false,
    models: [
      { key: 'base', cached: true },
      { key: 'small', cached: false },
    ],
  });
});

test('a cough, an endless segment and a text that can’t be spoken wake no worker', async () => {
  const { transcribe } = dictation(settings());
  const { synthesizeText } = voice(settings());
  // One sample less than 0.4 seconds: 25596 bytes against the limit of 25600. The next line is one
  // sample more than 60 seconds.
  expect(await transcribe(bytes(25_596), 'base')).toEqual({ ok: true, text: '' });
  expect(await transcribe(bytes(3_840_004), 'base')).toEqual({ ok: false, error: 'Audioabschnitt ist zu lang.' });
  expect(await synthesizeText(' \n')).toEqual({ ok: false, error: 'Kein Text zur Vertonung übergeben.' });
  expect(await synthesizeText('a'.repeat(2501))).toMatchObject({ error: expect.stringContaining('zu lang') });
  expect(provide).not.toHaveBeenCalled();
  // Both limits themselves are allowed. The number 1 shows that the refused requests never got
  // one, and the line breaks in the echo have become single blanks.
  expect(await transcribe(bytes(25_600), 'base')).toEqual({ ok: true, text: '1 Xenova/whisper-base 6400' });
  expect(await transcribe(bytes(3_840_000), null)).toEqual({ ok: true, text: '2 Xenova/whisper-small 960000' });
});

test('a crash leaves no sentence waiting, and the next one gets a new worker', async () => {
  const { transcribe } = dictation(settings());
  // The script writes 3000 times "x" and then "Ende "; the message keeps the last 400 characters
  // without the blank, 396 and 4.
  const error = `Der Spracherkennungs-Prozess wurde unerwartet beendet (Code 3). Details: ${'x'.repeat(396)}Ende`;
  // Both keys reach the worker as they are. "silent" gets no answer, so its promise can only
  // settle through the crash that the second request causes.
  expect(await Promise.all(['silent', 'crash'].map(model => transcribe(bytes(32_000), model)))).toEqual([
    { ok: false, error },
    { ok: false, error },
  ]);
  // Request numbers go on counting across the restart, hence 3.
  expect(await transcribe(bytes(32_000), 'small')).toEqual({ ok: true, text: '3 Xenova/whisper-small 8000' });
});

// Each pair is what was heard and what is kept. A phrase goes only if it fills a whole sentence,
// so "Untertitel brauchte sie nicht" stays. A loop needs four in a row: "Worte des" comes six
// times and goes, "nein" three times and stays.
test.each([
  ['Die Musik verstummte.', 'Die Musik verstummte.'],
  ['Untertitel im Auftrag des ZDF, 2021', ''],
  ['Sie ging. Untertitelung des ZDF, 2020', 'Sie ging.'],
  ['„Komm!“ Vielen Dank fürs Zuschauen! Er kam. [Musik]', '„Komm!“ Er kam.'],
  ['(Er schwieg.) www.zdf.de', '(Er schwieg.)'],
  ['Er schwieg. www.zdf.de', 'Er schwieg.'],
  ['Copyright stand auf dem Vorsatzblatt. (Er log natürlich.)', 'Copyright stand auf dem Vorsatzblatt. (Er log natürlich.)'],
  ['Untertitel brauchte sie nicht, sie verstand jedes Wort.', 'Untertitel brauchte sie nicht, sie verstand jedes Wort.'],
  ['Musik', 'Musik'],
  [' .', ''],
  ['Er kam. die Worte des Worte des Worte des Worte des Worte des Worte des', 'Er kam. die'],
  ['Nein, nein, nein, sagte sie.', 'Nein, nein, nein, sagte sie.'],
  ['Sie las die Untertitel (leise).', 'Sie las die Untertitel (leise).'],
])('invented phrases go and the author’s sentences stay: %s', (heard, kept) => {
  expect(cleanDictationText(heard)).toBe(kept);
});
