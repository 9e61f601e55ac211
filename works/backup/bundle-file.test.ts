import { expect, test, vi } from 'vitest';
import type { ProjectBundle } from '../published';
import { projectFile, wordsInPages } from './bundle-file';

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

test('a project counts as many words as its book, however the signs between them are written', () => {
  expect(wordsInPages(['<h1>Wie geht&#39;s?</h1><p>&quot;Gut &amp; <em>wa</em>rm&quot;</p>'])).toBe(4);
});
