// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { randomBlocks } from '../../core/model/blocks/random-blocks';
import { blocksFromHtml } from '../../core/model/blocks/read-blocks';
import { renderBlocks } from '../../core/model/blocks/write-block';
import { sameContent } from '../../core/model/published';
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
  const { data } = (await checkProject(project({}, { pages: [renderBlocks(blocks)] }))).project;
  const read = blocksFromHtml(String(data.pages[0]));
  expect(read).toHaveLength(blocks.length);
  for (const [index, block] of blocks.entries()) {
    expect(read[index]).toEqual(block);
    expect(sameContent(read[index]!, block)).toBe(true);
  }
});

test('a damaged record is named and does not lock in the manuscript; what is missing gets its usual value', async () => {
  for (const [damage, part] of [
    [{ timeline: 'x' }, 'Zeitleiste'],
    [{ codex: { chars: 'x' } }, 'Figuren und Welt'],
    [{ autoInitials: {} }, 'Automatische Initialen'],
    [{ snapshots: [{ title: 'Alt', pages: [`${'<ul><li>'.repeat(60)}x`] }] }, 'Version „Alt“'],
  ] as const) {
    const { project: checked, lost } = await checkProject(project({}, damage));
    expect([checked.data.pages, lost]).toEqual([['<p>Text</p>'], [part]]);
  }
  await expect(checkProject(project({}, { pages: [1] }))).rejects.toThrow('Das Manuskript kann nicht gelesen werden.');
  expect([null, [], { work: {} }, { work: [], data: {} }, 'x'].some(isProject)).toBe(false);
  const { work, data } = (await checkProject({ work: { pageSize: 'constructor' }, data: {} } as unknown as ProjectBundle)).project;
  expect(work).toEqual({ id: '', title: 'Mein Roman', genre: 'Belletristik', goal: 80000, pageSize: 'a5', orientation: 'portrait' });
  expect(data).toMatchObject({ pages: [], codex: {}, research: [], snapshots: [] });
});

test('the standard strands come back from a file of an earlier version, but not when the author has removed them all', async () => {
  const strandsIn = async (data: object) => (await checkProject(project({}, { subplots: [], ...data }))).project.data.subplots.length;
  expect([await strandsIn({}), await strandsIn({ strandChapters: null })]).toEqual([3, 0]);
});

test('made-up values that no room could show come out as if they were not there', async () => {
  const trap = JSON.parse('{"toString":1,"__proto__":{"x":1}}');
  const deep = JSON.parse(`${'['.repeat(99)}${']'.repeat(99)}`);
  const { project: checked, lost } = await checkProject(
    project(
      { title: trap, goal: trap },
      {
        comments: [null, { id: 'c', text: 'Ja', page: trap }],
        research: [{ id: 'r', type: 'file', name: null }],
        bookMatter: { deep },
        cover: { author: trap },
      },
    ),
  );
  expect(lost).toEqual([]);
  expect(checked.work).toMatchObject({ title: 'Mein Roman', goal: 80000 });
  expect(checked.data).toMatchObject({ comments: [{ id: 'c', page: {} }], research: [{ name: '' }], cover: { author: {} } });
  expect(JSON.stringify(checked.data.bookMatter)).not.toContain('['.repeat(50));
});

test('nothing in a foreign project can act', async () => {
  const trap = '<p>Hallo<img src="x" onerror="x()"></p><script>x()</script>';
  const link = { id: 'l', type: 'link', title: 'Link', addedAt: 1, url: 'javascript:x()' };
  const { data } = (await checkProject(project({}, { pages: [trap], snapshots: [{ id: 's', pages: [trap] }], research: [link] }))).project;
  expect([data.pages, data.snapshots[0]!.pages]).toEqual([['<p>Hallo</p>'], ['<p>Hallo</p>']]);
  expect(data.research).toEqual([{ id: 'l', type: 'note', title: 'Link', addedAt: 1, text: 'javascript:x()' }]);
});
