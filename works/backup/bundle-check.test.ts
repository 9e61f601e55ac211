// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { sameContent } from '../../core/model/published';
import { randomBlocks } from '../../core/model/random-blocks';
import { blocksFromHtml } from '../../core/model/read-blocks';
import { renderBlocks } from '../../core/model/write-block';
import type { ProjectBundle } from '../published';
import { checkProject, isProject } from './bundle-check';

const project = (work: object = {}, data: object = {}) =>
  ({
    app: 'Die Tintenkate',
    version: '2.0',
    exportedAt: '2026-03-05T17:04:09.000Z',
    work: { id: 'w', title: 'Der Weg', genre: '', goal: 0, pageSize: 'a5', orientation: 'portrait', ...work },
    data: { pages: ['<p>Text</p>'], ...data },
  }) as unknown as ProjectBundle;

test('every text that the program can write passes the check of a project file unchanged', async () => {
  const blocks = randomBlocks(7, 500);
  const { data } = await checkProject(project({}, { pages: [renderBlocks(blocks)] }));
  const read = blocksFromHtml(data.pages[0]!);
  expect(read).toHaveLength(blocks.length);
  for (const [index, block] of blocks.entries()) {
    expect(read[index]).toEqual(block);
    expect(sameContent(read[index]!, block)).toBe(true);
  }
});

test('what is damaged is refused by its name, what is missing gets its usual value', async () => {
  for (const [data, part] of [
    [{ pages: [1] }, 'das Manuskript'],
    [{ timeline: {} }, 'die Zeitleiste'],
    [{ codex: { chars: 'x' } }, 'der Kodex'],
    [{ autoInitials: {} }, '„Automatische Initialen“'],
    [{ bookMatter: JSON.parse(`${'['.repeat(99)}${']'.repeat(99)}`) }, '„Titelei und Nachspann“'],
    [{ comments: [null] }, 'die Kommentare'],
    [{ snapshots: [{ pages: 'x' }] }, 'eine gespeicherte Fassung'],
  ] as const) {
    await expect(checkProject(project({}, data))).rejects.toThrow(`beschädigt: ${part} kann nicht`);
  }
  expect([null, [], { work: {} }, { work: [], data: {} }, 'x'].some(isProject)).toBe(false);
  const { work, data } = await checkProject({ work: { pageSize: 'constructor' }, data: {} } as unknown as ProjectBundle);
  expect(work).toEqual({ id: '', title: 'Mein Roman', genre: 'Belletristik', goal: 80000, pageSize: 'a5', orientation: 'portrait' });
  expect(data).toMatchObject({ pages: [], codex: {}, research: [], snapshots: [] });
});

test('nothing in a foreign project can act', async () => {
  const trap = '<p>Hallo<img src="x" onerror="x()"></p><script>x()</script>';
  const link = { id: 'l', type: 'link', title: 'Link', addedAt: 1, url: 'javascript:x()' };
  const { data } = await checkProject(project({}, { pages: [trap], snapshots: [{ id: 's', pages: [trap] }], research: [link] }));
  expect([data.pages, data.snapshots[0]!.pages]).toEqual([['<p>Hallo</p>'], ['<p>Hallo</p>']]);
  expect(data.research).toEqual([{ id: 'l', type: 'note', title: 'Link', addedAt: 1, text: 'javascript:x()' }]);
});
