// @vitest-environment jsdom
import 'fake-indexeddb/auto';
import { IDBFactory } from 'fake-indexeddb';
import { beforeEach, expect, test, vi } from 'vitest';
import { starts } from '../../core/model/start';
import type { mountSheet } from '../mount';
import { ChapterModeController } from './chapter-mode';

const sentence = 'Der Wind kam vom Meer und brachte den Geruch von Tang mit. ';
const paragraph = (characters: number, start = '') => `<p>${(start + sentence.repeat(characters / 50)).slice(0, characters)}</p>`;
const chapter = (title: string, characters: number, size = 1000) =>
  `<h2>${title}</h2>${Array.from({ length: characters / size }, (_, index) => paragraph(size, `${title} ${index}. `)).join('')}`;

let sheet: { html: string; mounts: string[]; breaks: number };
let session: { phase: 'live' | 'loading' | 'failed'; workId: string | null; lockedBy: null | 'switch'; mayCapture(): boolean };
let mode: ChapterModeController;
let duringSave: () => void;
let saveAnswers: boolean;
const core = () => window.ManuscriptCore!;
const text = () => core().getPlainText();
const type = (words: string) => {
  sheet.html = sheet.html.replace(/<\/p>$/, ` ${words}</p>`);
};

const mount: typeof mountSheet = (html, workId, commit) => {
  sheet.mounts.push(html);
  const live = sheet.breaks-- <= 0;
  session.phase = live ? 'live' : 'failed';
  session.workId = live ? workId : null;
  sheet.html = live ? html : '<p>Der Schreibeditor konnte nicht gestartet werden.</p>';
  if (live) commit?.();
  return live;
};

/** Opens a book as a load does. */
async function open(html: string, workId = 'a') {
  localStorage.setItem('tintenkate.activeWorkId', workId);
  await core().loadForWork(workId, [html]);
  const section = mode.prepareStartup(workId);
  sheet.html = section ?? core().toContinuousHtml();
  mode.commitStartup(workId);
  session.workId = workId;
  return section;
}

beforeEach(() => {
  vi.stubGlobal('indexedDB', new IDBFactory());
  vi.stubGlobal('alert', vi.fn());
  vi.spyOn(console, 'error').mockImplementation(() => {});
  localStorage.clear();
  sheet = { html: '', mounts: [], breaks: 0 };
  session = { phase: 'live', workId: null, lockedBy: null, mayCapture: () => session.phase === 'live' && !session.lockedBy };
  saveAnswers = true;
  duringSave = () => {};
  mode = new ChapterModeController(session, mount);
  starts['manuscript model']!();
  const editor = {
    getHTML: () => sheet.html,
    getBlocks: () =>
      [...new DOMParser().parseFromString(sheet.html, 'text/html').body.children].map(({ outerHTML }) => ({ html: outerHTML })),
  };
  Object.assign(window, {
    TintenkateChapterMode: mode,
    TintenkateSession: session,
    EditorBridge: { getEditor: () => (session.phase === 'live' ? editor : null), getHTML: () => sheet.html, focus: vi.fn() },
    serializePages: () => [sheet.html],
    customConfirm: vi.fn(async () => true),
    saveLocal: vi.fn(async () => {
      if (saveAnswers) core().syncFromEditor();
      await Promise.resolve();
      duringSave();
      return saveAnswers;
    }),
  });
});

test.each([
  ['99.999 characters open whole', paragraph(99_999), null, false],
  ['100.000 open in their first section', paragraph(100_000), null, true],
  ['a huge book opens whole when the author wanted that', paragraph(100_000), 'off', false],
  ['a lost section falls back to the size', paragraph(500), 'gone', false],
])('at a load %s', async (_, html, preference, isActive) => {
  if (preference) localStorage.setItem('tintenkate.chapterMode.a', preference);
  await open(html);
  expect(mode.isActive()).toBe(isActive);
  expect(localStorage.getItem('tintenkate.chapterMode.a')).toBe(isActive ? mode.activeKey() : preference);
});

test('a book whose photos are too much for one text opens by chapters and stays so, also when the author wanted it whole', async () => {
  window.TintenkateChapterMode = mode = new ChapterModeController(session, mount, 5000);
  localStorage.setItem('tintenkate.chapterMode.a', 'off');
  const photo = `<img src="data:image/png;base64,${'A'.repeat(3000)}">`;
  await open(`<h2>Mai</h2>${photo}<p>Am Meer.</p><h2>Juni</h2>${photo}<p>Im Wald.</p>`);
  expect([mode.isActive(), sheet.html.includes('Am Meer.'), sheet.html.includes('Im Wald.')]).toEqual([true, true, false]);
  type('Noch ein Satz.');
  expect(await mode.leave()).toBe(false);
  expect(alert).toHaveBeenLastCalledWith(expect.stringContaining('Es bleibt kapitelweise geöffnet'));
  expect(await mode.enter(1)).toBe(true);
  expect(sheet.html).toContain('Im Wald.');
  expect(text()).toBe('Mai\n\n\n\nAm Meer. Noch ein Satz.\n\nJuni\n\n\n\nIm Wald.');
});

test('a load that fails after its choice leaves the mode of the open book as it was', async () => {
  await open(chapter('Eins', 60_000) + chapter('Zwei', 60_000));
  const key = mode.activeKey();
  await core().loadForWork('b', [paragraph(500)]);
  mode.prepareStartup('b');
  await core().loadForWork('a', []);
  expect([mode.isActive(), mode.activeKey()]).toEqual([true, key]);
  type('Noch ein Satz.');
  mode.flush();
  expect(text()).toContain('Noch ein Satz.');
  expect(text().length).toBeGreaterThan(120_000);
});

test('an hour of cutting, splitting and retitling a part is never refused and changes nothing around it', async () => {
  await open(chapter('Eins', 60_000, 5000) + chapter('Zwei', 60_000, 5000));
  expect(await mode.enter(1)).toBe(true);
  const [before, , ...after] = mode.chapters().map(section => core().getEditingSectionHtml(section.index)!);
  let seed = 7;
  const random = (size: number) => (seed = (seed * 48_271) % 2_147_483_647) % size;
  const edits = [
    (block: Element) => block.remove(),
    (block: Element) => (block.textContent = block.textContent!.slice(0, random(80))),
    (block: Element) => block.replaceWith(...new DOMParser().parseFromString('<h2>Neu</h2><p>Geteilt.</p>', 'text/html').body.children),
    (block: Element) => block.after(Object.assign(document.createElement('p'), { textContent: sentence.repeat(20) })),
    (block: Element) => block.previousElementSibling?.append(...block.childNodes),
  ];
  for (let round = 0; round < 80; round++) {
    const { body } = new DOMParser().parseFromString(sheet.html, 'text/html');
    // The first blocks matter most: after them the part may count as the end of the part before.
    const block = body.children[random(2) ? 0 : random(body.children.length)];
    if (block) edits[random(edits.length)]!(block);
    sheet.html = body.innerHTML || '<p><br></p>';
    expect(() => mode.flush()).not.toThrow();
  }
  const whole = core().toContinuousHtml();
  expect(whole.startsWith(before!)).toBe(true);
  expect(whole.endsWith(after.join(''))).toBe(true);
  mode.refresh();
  expect(await mode.leave()).toBe(true);
  expect(sheet.html).toBe(whole);
});

test('words typed while the save runs are in the book when another section, or the whole book, is opened', async () => {
  await open(chapter('Eins', 3000) + chapter('Zwei', 3000));
  duringSave = () => type('Spät im ganzen Buch.');
  expect(await mode.enter(0)).toBe(true);
  duringSave = () => type('Spät im ersten Kapitel.');
  expect(await mode.enter(1)).toBe(true);
  duringSave = () => type('Spät im zweiten Kapitel.');
  expect(await mode.leave()).toBe(true);
  for (const words of ['Spät im ganzen Buch.', 'Spät im ersten Kapitel.', 'Spät im zweiten Kapitel.']) {
    expect(text().split(words)).toHaveLength(2);
    expect(sheet.html).toContain(words);
  }
  expect(localStorage.getItem('tintenkate.chapterMode.a')).toBe('off');
});

test('when the new content can’t be mounted, the old one is back and goes on being saved', async () => {
  await open(chapter('Eins', 3000) + chapter('Zwei', 3000));
  const whole = sheet.html;
  sheet.breaks = 1;
  expect([await mode.enter(1), sheet.html, mode.isActive()]).toEqual([false, whole, false]);
  await mode.enter(1);
  const old = sheet.html;
  for (const attempt of [() => mode.enter(0), () => mode.leave()]) {
    sheet.breaks = 1;
    expect(await attempt()).toBe(false);
    expect(sheet.html).toBe(old);
  }
  type('Weiter geht es.');
  mode.flush();
  expect(text()).toMatch(/^Eins[\s\S]*Zwei[\s\S]*Weiter geht es\.$/);

  sheet.breaks = 2; // not even the old one
  expect(await mode.enter(0)).toBe(false);
  expect(text()).toContain('Weiter geht es.');
  expect(await mode.enter(0)).toBe(true);
});

test('a refused save, a refused question and a switch of works leave the mounted section alone', async () => {
  await open(chapter('Eins', 60_000) + chapter('Zwei', 60_000));
  const key = mode.activeKey();
  saveAnswers = false;
  expect(await mode.enter(1)).toBe(false);
  expect(alert).toHaveBeenLastCalledWith('Kapitelmodus: Kapitel konnte nicht gespeichert werden');
  saveAnswers = true;
  vi.mocked(window.customConfirm!).mockResolvedValue(false);
  expect(await mode.leave()).toBe(false);
  duringSave = () => (session.lockedBy = 'switch');
  const entering = mode.enter(1);
  expect(await mode.leave()).toBe(false);
  expect(await entering).toBe(false);
  expect([sheet.mounts, mode.activeKey()]).toEqual([[], key]);
  expect(alert).toHaveBeenCalledTimes(1);
});

test('only what the sheet shows can get into the mounted section', async () => {
  await open(chapter('Eins', 3000) + chapter('Zwei', 3000));
  await mode.enter(0);
  expect(() => core().updateFromHtml('<p>Vorschau einer anderen Seite</p>')).toThrow('Fremdfunktion');
  session.phase = 'failed';
  expect(() => mode.flush()).toThrow('nicht erreichbar');
  expect(text()).toMatch(/^Eins[\s\S]*Zwei/);
});

test('a part of a chapter is found also when the edit before has given its first paragraph a new id', async () => {
  await open(chapter('Eins', 60_000) + chapter('Zwei', 60_000));
  expect(await mode.leave()).toBe(true);
  const offered = mode.chapters();
  const part = offered[1]!;
  // Its first paragraph is corrected and parted in two.
  const [start] = /Eins 23\. .{20}/.exec(sheet.html)!;
  sheet.html = sheet.html.replace(start, `Neu beginnt es.</p><p>Und ${start}`);
  expect(await mode.enter(part.key)).toBe(true);
  expect(sheet.html).toContain('Eins 30.');
  expect(await mode.enter(offered[2])).toBe(true);
  expect(await mode.enter(part)).toBe(true);
  expect(sheet.html).toContain('Eins 30.');
});
