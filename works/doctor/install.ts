import { renderBlock, renderBlocks } from '../../core/model/published';
import { publish } from '../../lib/publish';
import { blockKey, findDuplicateRuns } from './duplicates';
import { bundleParts } from './file';

const operations = () => import('./operations');
const storedWork = () => import('./stored-work');

/** An operation as the console calls it, with the connection of `withDb` first. Its code is loaded at the first call. */
function onConnection<Values extends unknown[], Result>(load: () => Promise<(...values: Values) => Promise<Result>>) {
  return async (_connection: IDBDatabase, ...values: Values) => (await load())(...values);
}

const core = {
  findDuplicateRuns,
  blockKey,
  renderBlock,
  blocksToHtml: renderBlocks,
  bundleParts,
  withDb: async <T>(operation: (connection: IDBDatabase) => T | Promise<T>) => (await storedWork()).withDb(operation),
  analyzeAll: async () => (await import('./analysis')).analyzeAll(),
  loadBlocks: onConnection(async () => (await storedWork()).loadBlocks),
  buildBundle: onConnection(async () => (await operations()).buildBundle),
  applyClean: onConnection(async () => (await operations()).applyClean),
  removeWorkFromStorage: onConnection(async () => (await operations()).removeWorkFromStorage),
  removeSnapshots: onConnection(async () => (await operations()).removeSnapshots),
  removeRepairBackups: onConnection(async () => (await operations()).removeRepairBackups),
};

export type DoctorCore = typeof core;

const openStorageDoctor = async () => (await import('./overlay')).openOverlay();

/** Publishes the storage doctor. What it works with is loaded when it is opened. */
export function installStorageDoctor() {
  publish({ SpeicherDoktor: core, openStorageDoctor });
}
