// Runs in the workers: inference blocks its thread, so the host itself never loads the runtime.
import { mkdir, readdir, readFile, rm } from 'node:fs/promises';
import { createRequire } from 'node:module';
import path from 'node:path';
import { reasonOf } from '../../lib/text';
import { germanMessage } from '../german-errors';
import type { SpeechModel } from './models';

/** A loaded model. What goes in and comes out depends on its task. */
export interface Pipeline {
  (input: unknown, options?: object): Promise<Record<string, unknown>>;
  dispose(): Promise<void>;
  /** The network itself, which answers one step at a time. */
  model?: { forward(inputs: unknown): Promise<{ logits?: { data: ArrayLike<number>; dims: readonly number[] } }> };
}

interface Runtime {
  pipeline(task: string, id: string, options: object): Promise<Pipeline>;
  env: { cacheDir: string; remoteHost: string; allowRemoteModels: boolean; allowLocalModels: boolean };
}

interface Places {
  runtimeDir: string;
  cacheDir: string;
}

/**
 * Loads a model, from the hub when it is not in the cache yet. Tells every whole per cent of all its files once. Rejects with a
 * sentence for the author, and leaves nothing behind that would make the next try fail too.
 */
export async function loadModel(model: SpeechModel, { runtimeDir, cacheDir }: Places, progress: (pct: number) => void): Promise<Pipeline> {
  const { pipeline, env } = loadRuntime(runtimeDir);
  await mkdir(cacheDir, { recursive: true }).then(
    () => (env.cacheDir = cacheDir),
    error => console.warn('Der Ordner für Sprachmodelle fehlt:', reasonOf(error)),
  );
  env.allowRemoteModels = true;
  env.allowLocalModels = true;
  env.remoteHost = process.env.TINTENKATE_MODEL_HUB || env.remoteHost;

  const folder = path.join(cacheDir, model.id);
  await removeFiles(folder, isAbandonedDownload);
  let told = -1;
  // Files load side by side, so only their sum makes a figure that doesn't jump about.
  const progress_callback = ({ status, loaded, total }: { status: string; loaded: number; total: number }) => {
    if (status !== 'progress_total' || !(total > 0)) return;
    const pct = Math.min(100, Math.max(0, Math.round((loaded / total) * 100)));
    if (pct !== told) progress((told = pct));
  };
  try {
    return await pipeline(model.task, model.id, { dtype: model.dtype, progress_callback });
  } catch (error) {
    console.error(reasonOf(error));
    if (!(await removeFiles(folder, file => isDamaged(file, reasonOf(error))))) throw new Error(loadFailure(error));
    throw new Error('Eine Datei des Sprachmodells war beschädigt. Beim nächsten Versuch wird sie neu heruntergeladen.');
  }
}

function loadRuntime(runtimeDir: string): Runtime {
  const advice = `Lösche den Ordner „${runtimeDir}“ und starte die Tintenkate neu; dann wird sie neu eingerichtet.`;
  let runtime: Partial<Runtime>;
  try {
    runtime = createRequire(path.join(runtimeDir, 'package.json'))('@huggingface/transformers');
  } catch (error) {
    // Windows says so when it lacks what the engine's own files are built on.
    if (
      process.platform === 'win32' &&
      /specified module could not be found|ERR_DLOPEN_FAILED/i.test(`${(error as NodeJS.ErrnoException).code} ${reasonOf(error)}`)
    )
      throw new Error(
        'Der Sprachengine fehlt ein Baustein von Windows. Installiere „Microsoft Visual C++ Redistributable“ (x64) von der Webseite von Microsoft und starte die Tintenkate neu.',
      );
    throw new Error(
      `Die Sprachengine (@huggingface/transformers) konnte nicht geladen werden. ${advice} Technischer Fehler: ${reasonOf(error)}`,
    );
  }
  if (typeof runtime.pipeline === 'function' && runtime.env) return runtime as Runtime;
  throw new Error(`Die Sprachengine ist unvollständig. ${advice}`);
}

/** Removes the files of a model that the test picks; whether there were any. */
async function removeFiles(folder: string, pick: (file: string) => boolean | Promise<boolean>): Promise<boolean> {
  let removed = false;
  for (const name of await readdir(folder, { recursive: true }).catch(() => [])) {
    const file = path.join(folder, name);
    if (!(await pick(file))) continue;
    await rm(file, { force: true }).catch(() => {});
    removed = true;
  }
  return removed;
}

/** The runtime downloads into `<name>.tmp.<process id>.<random>`. */
function isAbandonedDownload(file: string): boolean {
  const owner = /\.tmp\.(\d+)\.[^.]+$/.exec(file)?.[1];
  return !!owner && Number(owner) !== process.pid;
}

/** Only a file that can't be parsed counts: a load that failed for want of memory must not cost a download. */
async function isDamaged(file: string, failure: string): Promise<boolean> {
  if (file.endsWith('.onnx')) return failure.includes(path.basename(file)) && /protobuf|not have a graph|no graph/i.test(failure);
  if (!file.endsWith('.json')) return false;
  return readFile(file, 'utf8')
    .then(JSON.parse)
    .then(
      () => false,
      error => error instanceof SyntaxError,
    );
}

function loadFailure(error: unknown): string {
  const reason = reasonOf(error);
  if (/^(fetch failed|terminated)$/.test(reason))
    return 'Der Download ist fehlgeschlagen. Bitte prüfe die Verbindung und versuche es noch einmal.';
  const sentence = germanMessage(error);
  return sentence === reason ? `Das Sprachmodell ließ sich nicht laden. Technischer Fehler: ${reason}` : sentence;
}

/**
 * The runtime doesn't listen for errors of the stream that it downloads into, so a full disk would end the worker. The load
 * fails with the same error anyway.
 */
export function surviveFailedWrites() {
  process.on('uncaughtException', (error: NodeJS.ErrnoException) => {
    console.error(error);
    if (!error.syscall) process.exit(1);
  });
}
