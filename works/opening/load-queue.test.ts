/*
 * Runs load queue scenarios against a fake studio, whose surroundings log what a load did into one
 * ordered list while a small mutable state stands for the active work, the open manuscript and the
 * stored ones. Each test changes that state or replaces single surroundings, awaits the loads, and
 * compares the log. Because order is part of the expectation, a step that moves fails a test just
 * as a missing one does.
 */
import { expect, test, vi } from 'vitest';
import type { ManuscriptModel } from '../../core/model/published';
import { LoadQueue, type LoadSurroundings } from './load-queue';

/**
 * The text doubles as the id of the only block, so `wholeBook` can hand it back without real block
 * content.
 */
const book = (workId: string, text: string) =>
  ({ version: 1, workId, revision: 1, updatedAt: 1, blocks: [{ id: text }] }) as unknown as ManuscriptModel;

/** Works with stored manuscripts, and everything that a load did in order. */
function studio(changes: Partial<LoadSurroundings> = {}) {
  const steps: string[] = [];
  const state = {
    active: 'a',
    model: null as ManuscriptModel | null,
    stored: new Map([
      ['a', 'alt'],
      ['b', 'neu'],
    ]),
  };
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const loads = new LoadQueue({
    repaired: async () => {},
    activeWork: () => state.active,
    // Logged only by a load that fails, since a successful one never takes the loading phase back.
    beginLoad: () => () => steps.push('phase back'),
    seedPages: async () => null,
    model: () => state.model,
    async loadModel(workId, pages) {
      steps.push(`model ${workId}`);
      // Stored text wins over the pages passed in; 'neu' has none, so its pages become the text.
      state.model = book(workId, state.stored.get(workId) ?? pages.join(''));
      return { migrated: false, state: state.model };
    },
    resolveRecovery: async () => {},
    chooseSection: async () => null,
    wholeBook: () => state.model!.blocks[0]!.id,
    writePages: async () => true,
    mount: html => steps.push(`mount ${html}`),
    mounted: workId => steps.push(`open ${workId}`),
    tellDamage: (workId, count) => steps.push(`damage ${workId} ${count}`),
    showError: () => steps.push('banner'),
    ...changes,
  });
  return { state, steps, loads };
}

test('loads never overlap, and each takes the work that is active when its turn comes', async () => {
  const { state, steps, loads } = studio();
  const first = loads.load();
  const second = loads.load();
  await first;
  state.active = 'b';
  await second;
  expect(steps).toEqual(['model a', 'mount alt', 'open a', 'model b', 'mount neu', 'open b']);
});

const broken = () => Promise.reject(new Error('kaputt'));

// The first two faults strike before `loadModel` has replaced anything, so no 'model a' follows
// the banner. In the last two, b is already loaded and a must be loaded again.
test.each<[string, Partial<LoadSurroundings>, string[]]>([
  ['copies that can’t be read', { seedPages: broken }, ['banner', 'phase back']],
  ['a manuscript that can’t be read', { loadModel: broken }, ['banner', 'phase back']],
  ['a restore that fails half-way', { resolveRecovery: broken }, ['model b', 'banner', 'model a', 'phase back']],
  ['a section that can’t be built', { chooseSection: broken }, ['model b', 'banner', 'model a', 'phase back']],
])('%s: nothing is mounted and the earlier manuscript is the open one again', async (_, fault, expected) => {
  const { state, steps, loads } = studio(fault);
  state.model = book('a', 'alt');
  state.active = 'b';
  await expect(loads.load()).rejects.toThrow('kaputt');
  expect(steps).toEqual(expected);
  expect(state.model.workId).toBe('a');
});

test('a new work is built from the given pages, then from stored copies, then from the last resort', async () => {
  const seeds: (readonly string[] | null)[] = [['Kopie'], ['Kopie'], null];
  const { state, steps, loads } = studio({ seedPages: async () => seeds.shift()! });
  state.active = 'neu';
  await loads.load({ lastPages: ['Titel'] });
  await loads.load({ pages: ['Import'], lastPages: ['Titel'] });
  // The second load brought its own pages and never asked for a seed. Dropping its unused entry
  // leaves null for the third, which falls back to 'Titel'.
  seeds.shift();
  await loads.load({ lastPages: ['Titel'] });
  expect(steps.filter(step => step.startsWith('mount'))).toEqual(['mount Kopie', 'mount Import', 'mount Titel']);
});
