// @vitest-environment jsdom
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { whatEndsWithWindow } from '../lib/long-work';
import type { TintenkateSession } from '../works/published';
import { codex } from './codex/codex-data';
import { storycards, subplots } from './plot/plot-data';
import { publishPlans } from './services';
import { timeline } from './timeline/timeline-data';

const stored = (name: string) => JSON.parse(localStorage.getItem(`tintenkate.${name}`) ?? 'null');
const store = (name: string, value: unknown) => localStorage.setItem(`tintenkate.${name}`, JSON.stringify(value));
const activate = (workId: string) => localStorage.setItem('tintenkate.activeWorkId', workId);
function open(workId: string) {
  activate(workId);
  dispatchEvent(new CustomEvent('tintenkate:work-changed', { detail: { workId } }));
}

beforeAll(publishPlans);
beforeEach(() => open('a'));
afterEach(() => {
  vi.restoreAllMocks();
  localStorage.clear();
  window.TintenkateSession = undefined;
});

test('what is changed in the examples of one work does not appear in the next', () => {
  codex.change(({ worldEntities }) => (worldEntities[0]!.senses.smell = 'Teer'));
  subplots.change(([main]) => (main!.title = 'Flut'));
  open('b');
  expect(stored('codex.b').worldEntities[0].senses.smell).toBe('Feuchtes Moos und Meersalz');
  expect(window.getCurrentSubplots!()[0]!.title).toBe('A-Plot (Hauptstrang)');
  expect(stored('subplots.b')).toBeNull();
  expect(stored('subplots.a')[0].title).toBe('Flut');
});

test('no model hears of an example until the author has written in it', () => {
  codex.change(({ chars }) => Object.assign(chars[0]!, { x: 300, goals: { want: '' } }));
  timeline.change(events => events.push({ ...events[1]!, id: 'eigen', title: 'Sturmflut' }));
  expect(window.getWorldCodexContext!()).toBe('');
  expect(window.getStoryFacts!()).toMatchObject({ chars: [], worldEntities: [], timeline: [{ title: 'Sturmflut' }] });
  codex.change(({ chars }) => (chars[0]!.goals = { want: 'Ruhe' }));
  expect(window.getWorldCodexContext!()).toMatch(/^FIGUREN:\n- Marcus[^\n]*$/);
  const asStoredBefore = { light: 'Fahlen Mondlicht durch Buntglas', touch: 'Eiskalter rauer Sandstein' };
  codex.change(({ worldEntities }) => Object.assign(worldEntities[0]!.senses, asStoredBefore));
  expect(window.getStoryFacts!().worldEntities).toEqual([]);
  codex.change(({ relations }) => relations.push({ from: 'c_1', to: 'we_1', label: 'Erbt' }));
  expect(window.getWorldCodexContext!()).toContain('- Marcus → Schloss Ravencrest: Erbt');
  codex.change(({ relations }) => relations.pop());
  expect(window.getStoryFacts!().worldEntities).toEqual([]);
  codex.change(({ worldEntities }) => (worldEntities[0]!.senses.light = 'Fahles Mondlicht durch Buntglas'));
  expect(window.getStoryFacts!().worldEntities).toMatchObject([{ name: 'Schloss Ravencrest' }]);
});

test('a change in the panels during a switch reaches neither work', () => {
  window.TintenkateSession = { lockedBy: 'switch' } as TintenkateSession;
  activate('b');
  expect(timeline.change(events => events.pop())).toBe(false);
  expect([stored('timeline.a'), stored('timeline.b')]).toEqual([null, null]);
});

test('a work that became active unannounced keeps its own codex', () => {
  store('codex.b', { chars: [{ id: 'i', name: 'Ilse' }], worldEntities: [] });
  activate('b');
  expect(window.getWorldCodexContext!()).toBe('FIGUREN:\n- Ilse');
  expect(codex.change(({ chars }) => chars.pop())).toBe(false);
  expect(codex.read().chars).toMatchObject([{ name: 'Ilse' }]);
});

test('an unreadable record is put aside before the first change takes its place', () => {
  for (const name of ['codex', 'storycards', 'subplots']) localStorage.setItem(`tintenkate.${name}.a`, '{"halb');
  open('a');
  expect([codex.read().worldEntities, storycards.read(), subplots.read().length]).toEqual([[], [], 3]);
  expect(localStorage.getItem('tintenkate.codex.a')).toBe('{"halb');
  codex.change(() => {});
  const aside = Object.keys(localStorage).find(key => key.startsWith('tintenkate.codex.a.unlesbar.'));
  expect(localStorage.getItem(aside!)).toBe('{"halb');
});

test('only a codex without a list of world entries gets the example', () => {
  store('codex.a', {});
  expect(codex.read()).toMatchObject({ chars: [], worldEntities: [{ id: 'we_1' }], relations: [] });
  store('codex.a', { worldEntities: [] });
  expect(codex.read().worldEntities).toEqual([]);
});

test('what a full store refused of the codex goes in with the next change, and the author hears of it once and before she closes the window', () => {
  window.customAlert = vi.fn(async () => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('voll', 'QuotaExceededError');
  });
  expect(codex.change(({ chars }) => (chars[0]!.name = 'Jonte'))).toBe(false);
  expect(codex.change(({ chars }) => (chars[0]!.age = '12'))).toBe(false);
  expect(window.customAlert).toHaveBeenCalledOnce();
  expect(whatEndsWithWindow()).toContain('Noch nicht gespeichert: deine Figuren und deine Welt.');
  full.mockRestore();
  expect(codex.change(({ chars }) => (chars[0]!.role = 'Pegelwart'))).toBe(true);
  expect(whatEndsWithWindow()).toBe('');
  expect(stored('codex.a').chars[0]).toMatchObject({ name: 'Jonte', age: '12', role: 'Pegelwart' });
});

test('nothing that a project file or a model left in a list breaks its readers', () => {
  store('subplots.a', [null, { id: 7, color: 'red;background:url(x)', phase: 'constructor' }]);
  store('timeline.a', [
    { id: 't', chars: ['Ilse', 'Jonte'], year: '1962', type: 'egal' },
    { id: 'u', date: 'Mai', year: 'um 1890' },
  ]);
  expect(window.getCurrentSubplots!()).toEqual([{ id: '7', title: '', desc: '', color: '#c5a45c', phase: 'setup' }]);
  expect(timeline.read()).toMatchObject([
    { chars: 'Ilse, Jonte', year: 1962, type: 'present' },
    { date: 'Mai, um 1890', year: null },
  ]);
});

test('a chapter takes the strand of old versions only when the map does not know it', () => {
  store('chap_subplots.a', { 0: ['sp_c', 'sp_b'], 1: [] });
  for (const position of [1, 2]) localStorage.setItem(`tintenkate.chap_sp.${position}`, 'sp_b');
  expect(window.getChapterStrands!(4)).toEqual([
    { ids: ['sp_c', 'sp_b'], color: '#567b95' },
    { ids: [], color: '#c5a45c' },
    { ids: ['sp_b'], color: '#b66d82' },
    { ids: [], color: '#c5a45c' },
  ]);
});
