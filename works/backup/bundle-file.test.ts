// @vitest-environment jsdom
import { Blob as NodeBlob } from 'node:buffer';
import { expect, test, vi } from 'vitest';
import { LongText } from '../../lib/store/long-text';
import type { ProjectBundle } from '../published';
import { checkProject } from './bundle-check';
import { projectFile, readProjectFile, wordsInPages } from './bundle-file';

// That of the test's page has no `text`.
vi.stubGlobal('Blob', NodeBlob);
// A slow machine lets the writer pause.
vi.stubGlobal('requestAnimationFrame', (draw: () => void) => setTimeout(draw));

test('a project file is the JSON of its project, whatever pieces it is written in', async () => {
  const bundle = {
    work: { id: 'w', title: 'Der Weg' },
    data: { pages: ['<p>Text</p>'], codex: {}, timeline: [], snapshots: [{ pages: ['a\n"b"', ''], more: { deep: [1, { x: null }] } }] },
  } as unknown as ProjectBundle;
  const file = await projectFile(bundle);
  expect(await file.text()).toBe(JSON.stringify(bundle, null, 2));
});

test('a book that is too long for one text is written as one, read again, checked, and none of its photos or words is lost', async () => {
  const photo = (sign: string) => `data:image/png;base64,${sign.repeat(100_000)}==`;
  const elements = [
    `<p>„Am Meer“ 🌊</p>`,
    `<img src="${photo('A')}" alt="">`,
    '<p>"Ja"\n</p>',
    `<img src="${photo('B')}" alt=""><p>Ende</p>`,
  ];
  const book = new LongText(elements.map(html => ({ html })));
  const bundle = {
    work: { id: 'w', title: 'Fotos', coverImage: photo('C') },
    data: { pages: [book], snapshots: [{ pages: [photo('D')] }] },
  };
  const file = await projectFile(bundle as unknown as ProjectBundle);
  const text = await file.text();
  expect(text).toBe(JSON.stringify({ ...bundle, data: { ...bundle.data, pages: [String(book)] } }, null, 2));
  expect(await readProjectFile(file)).toEqual(JSON.parse(text));

  const read = (await readProjectFile(file, 150_000)) as ProjectBundle;
  const [page] = read.data.pages;
  expect([page instanceof LongText, String(page) === String(book)]).toEqual([true, true]);
  expect([read.work.coverImage, read.data.snapshots]).toEqual([photo('C'), [{ pages: [photo('D')] }]]);
  expect(wordsInPages(read.data.pages)).toBe(4);
  const { project } = await checkProject(read);
  expect(project.data.pages.map(String)).toEqual([String(book)]);
});

test('a project counts as many words as its book, however the signs between them are written', () => {
  expect(wordsInPages(['<h1>Wie geht&#39;s?</h1><p>&quot;Gut &amp; <em>wa</em>rm&quot;</p>'])).toBe(4);
  const pageBreak = '<div data-manual-page-break="1"><span class="manual-page-break-label">┼ Seitenumbruch</span></div>';
  expect(wordsInPages([`<p>Eins</p>${pageBreak}<p>zwei</p>`])).toBe(2);
});
