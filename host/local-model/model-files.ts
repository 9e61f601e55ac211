import { readdir, rm } from 'node:fs/promises';
import path from 'node:path';
import type { Machine } from './machine';

/** Where a server of this user, or of the system, keeps its models. */
const modelFolders = ({ env, home }: Machine) =>
  [env.OLLAMA_MODELS, path.join(home, '.ollama/models'), '/usr/share/ollama/.ollama/models'].filter(folder => folder !== undefined);

/** Free bytes on the volume of the models; null when it can't be told. */
export async function freeForModels(machine: Machine): Promise<number | null> {
  return machine.free([...modelFolders(machine), machine.home].find(machine.exists) ?? machine.home);
}

/** Removes what an ended download of a layer has left. Files of the system's own server stay out of reach. */
export async function forgetUnfinished(machine: Machine, digest: unknown) {
  const hash = /^sha256:([0-9a-f]{64})$/.exec(String(digest))?.[1];
  if (!hash) return;
  // The server lets go of them a moment after the download has ended.
  await machine.pause(1000);
  for (const folder of modelFolders(machine).map(models => path.join(models, 'blobs'))) {
    const names = await readdir(folder).catch(() => []);
    const unfinished = names.filter(name => name.startsWith(`sha256-${hash}-partial`));
    await Promise.all(unfinished.map(name => rm(path.join(folder, name), { force: true }).catch(() => {})));
  }
}
