// @vitest-environment jsdom
import { IDBFactory } from 'fake-indexeddb';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import 'fake-indexeddb/auto';
import { createManuscriptCore } from '../manuscript-core';
import type { ManuscriptCore } from '../published';
import { runsText } from '../records';
import { chaptersOf, editingSectionsOf } from './sections';

let core: ManuscriptCore;
const texts = () => core.getState()!.blocks.map(block => runsText(block.runs));
const ids = () => core.getState()!.blocks.map(block => block.id);
const filler = (name: string, length = 10000) => `<p>${name} ${'x'.repeat(length - name.length - 1)}</p>`;

async function open(html: string) {
  await core.loadForWork('w', [html]);
}

beforeEach(() => {
  vi.stubGlobal('indexedDB', new IDBFactory());
  core = createManuscriptCore();
});
// A write that still waits would land in the store of a later test.
afterEach(() => core.persistNow());

test('chapters begin at headings of the first three levels, long ones are cut between blocks', async () => {
  await open(
    `<p>Vorab</p><h2></h2><h4>Kein Kapitel</h4><h1>Lang<br>und breit</h1>${['a', 'b', 'c', 'd'].map(name => filler(name)).join('')}${filler('e', 30000)}`,
  );
  expect(core.listChapters().map(({ title, headingTag, start, end }) => [title, headingTag, start, end])).toEqual([
    ['Auftakt / Prolog', 'h2', 0, 1],
    ['Kapitel 2', 'h2', 1, 3],
    ['Lang und breit', 'h1', 3, 9],
  ]);
  expect(core.listEditingSections().map(({ title, headingTag, start, end }) => [title, headingTag, start, end])).toEqual([
    ['Auftakt / Prolog', 'h2', 0, 1],
    ['Kapitel 2', 'h2', 1, 3],
    ['Lang und breit', 'h1', 3, 6],
    ['Lang und breit · Teil 2', 'p', 6, 8],
    ['Lang und breit · Teil 3', 'p', 8, 9],
  ]);
  const second = core.listChapters()[1]!;
  expect(core.getChapterHtml(1)).toBe(core.getChapterHtml(second.key));
  expect(core.getChapterHtml(7)).toBeNull();
});

test('a chapter with more photos than the sheet can hold is cut between them', () => {
  const photo = (length: number) => `<img src="data:image/png;base64,${'A'.repeat(length)}"><p>Am Meer</p>`;
  const blocks = core.modelFromHtml(
    `<h2>Mai</h2>${photo(400)}${photo(400)}${photo(400)}${photo(2000)}${photo(100)}<h2>Juni</h2>${photo(400)}`,
  );
  expect(editingSectionsOf(blocks, chaptersOf(blocks), 1000).map(({ start }) => start)).toEqual([0, 5, 7, 8, 11]);
});

test('a mounted part can be shortened until it fits into the one before, and every save still finds its place', async () => {
  await open(`<h2>Lang</h2>${['a', 'b', 'c', 'd', 'e'].map(name => filler(name)).join('')}<h2>Ende</h2><p>Schluss</p>`);
  const [, part, next] = core.listEditingSections();
  const others = () => [...texts().slice(0, 3), ...texts().slice(-2)].map(text => text.slice(0, 8));
  const before = others();
  for (const text of ['kurz', 'kürzer', 'k']) {
    core.replaceEditingSectionHtml(part!.key, `<p>${text}</p>${filler('d')}`, 'w', next!.key);
    expect(texts().slice(3, 5)).toEqual([text, expect.stringMatching(/^d x/)]);
    expect(others()).toEqual(before);
  }
  // It may also grow beyond the limit without taking in what follows.
  core.replaceEditingSectionHtml(part!.key, filler('lang', 40000) + filler('d'), 'w', next!.key);
  expect(others()).toEqual(before);
});

test('a section whose border is gone, or whose work was switched, is refused before anything changes', async () => {
  await open('<h2>A</h2><p>a</p><h2>B</h2><p>b</p>');
  const [a, b] = core.listChapters();
  const state = core.getState();
  const cases: [string, () => unknown][] = [
    ['Kapitel nicht geladen', () => core.replaceChapterHtml('', '<p>x</p>')],
    ['Werk wurde gewechselt – Kapitel nicht gespeichert', () => core.replaceChapterHtml(a!.key, '<p>x</p>', 'anderes')],
    ['Kapitelposition geändert – bitte Gesamtansicht prüfen', () => core.replaceChapterHtml('fort', '<p>x</p>', 'w')],
    ['Abschnittsgrenze nicht mehr gültig', () => core.replaceEditingSectionHtml(a!.key, '<p>x</p>', 'w', 'fort')],
    ['Abschnittsgrenze nicht mehr gültig', () => core.replaceEditingSectionHtml(b!.key, '<p>x</p>', 'w', a!.key)],
    ['Werk wurde gewechselt – Titelei nicht eingefügt', () => core.prependFrontMatterHtml('<p>x</p>', 'anderes')],
    ['Ungültige Titelei', () => core.prependFrontMatterHtml(' ', 'w')],
    ['Es konnten keine gültigen Titelei-Blöcke erzeugt werden', () => core.prependFrontMatterHtml('<p>x</p>'.repeat(151), 'w')],
    ['Es konnten keine gültigen Titelei-Blöcke erzeugt werden', () => core.prependFrontMatterHtml('<img src="a.png">', 'w')],
  ];
  for (const [message, action] of cases) expect(action).toThrow(message);
  expect(core.getState()).toBe(state);
});

test.each([
  ['a new title stays', '<h2>Neu</h2><p>a</p>', ['Neu', 'a']],
  ['a new level does not double the title', '<h1>Alt</h1><p>a</p>', ['Alt', 'a']],
  ['text typed before the heading goes behind it', '<p>davor</p><h2>Alt</h2><p>a</p>', ['Alt', 'davor', 'a']],
  ['a deleted heading comes back', '<p>a</p>', ['Alt', 'a']],
  ['an emptied chapter keeps its heading', '', ['Alt', '']],
  ['but one that was made ordinary text is not doubled', '<p>Alt</p><p>a</p>', ['Alt', 'a']],
  ['new text in place of all that names it is no heading', '<p>Alt war sie nicht.</p>', ['Alt', 'Alt war sie nicht.']],
  ['nor on a new level behind a new line', '<p></p><h1>Alt</h1><p>a</p>', ['Alt', '', 'a']],
  ['a line before it that begins like it is not the heading', '<p>Also</p><h2>Alt</h2><p>a</p>', ['Alt', 'Also', 'a']],
])('a chapter keeps its heading: %s', async (_, html, expected) => {
  await open('<h2>Alt</h2><p>a</p><h2>Zwei</h2>');
  const [first] = core.listChapters();
  core.replaceChapterHtml(first!.key, html, 'w');
  expect(texts()).toEqual([...expected, 'Zwei']);
  expect(ids()[0]).toBe(first!.key);
  expect(new Set(ids()).size).toBe(ids().length);
});

test.each(['<p>Ich ging.</p>', '<p>Als I kam</p>'])('a short title is not mistaken for a part of %s', async text => {
  await open('<h2>I</h2><p>Ich ging.</p><p>Als I kam</p>');
  core.replaceChapterHtml(core.listChapters()[0]!.key, text, 'w');
  expect(core.listChapters()[0]!.title).toBe('I');
});

test('a heading written later stays with its text when the one before it is deleted', async () => {
  await open('<h2>Alt</h2><p>a</p><h2>Neu</h2><p>b</p>');
  const [first] = core.listEditingSections();
  core.replaceEditingSectionHtml(first!.key, '<p>a</p><h2>Neu</h2><p>b</p>', 'w', null);
  expect(texts()).toEqual(['Alt', 'a', 'Neu', 'b']);
});

test('what did not change keeps its id, and looking at a section makes no revision', async () => {
  await open('<h2>A</h2><p>eins</p><p>zwei</p><p>drei</p>');
  const [chapter] = core.listChapters();
  const before = core.getState();
  const old = ids();
  expect(core.replaceChapterHtml(chapter!.key, '<h2>A</h2><p>eins</p><p>zwei</p><p>drei</p>', 'w')).toBe(before);
  core.replaceChapterHtml(chapter!.key, '<h2>A</h2><p>eins</p><p>neu</p><p>und neu</p><p>drei</p>', 'w');
  expect([ids()[0], ids()[1], ids()[4]]).toEqual([old[0], old[1], old[3]]);
  expect(before!.blocks).toHaveLength(4);
});

test('whole-book changes reach every block and leave the others as they are', async () => {
  await open(
    '<h2>A</h2><p><mark data-comment-id="c0">eins <mark data-comment-id="c1"><b>fett</b></mark></mark></p><blockquote>Zitat</blockquote><pre>G    C</pre>',
  );
  const [heading, , quote] = core.getState()!.blocks;
  expect(core.setGlobalLineHeight('1.4')).toBe(false);
  expect(core.setGlobalLineHeight(' 1.5 ')).toBe(true);
  expect(core.getState()!.blocks.map(block => block.lineHeight)).toEqual(['1.5', '1.5', undefined, '1.5']);
  const { revision } = core.getState()!;
  expect(core.setGlobalLineHeight('1.5')).toBe(true);
  expect(core.removeCommentAnchorId('c2')).toBe(false);
  expect(core.getState()!.revision).toBe(revision);
  expect(core.removeCommentAnchorId('c1')).toBe(true);
  expect(core.getState()!.blocks[1]!.runs!.map(run => run.marks)).toEqual([{ commentId: 'c0' }, { bold: true, commentId: 'c0' }]);
  const { firstKey, insertedBlocks, originalBlocks } = core.prependFrontMatterHtml(`<p data-block-id="${heading!.id}">Titel</p>`, 'w');
  expect([insertedBlocks, originalBlocks, firstKey === ids()[0]]).toEqual([1, 4, true]);
  expect(ids().slice(1)).toContain(heading!.id);
  expect(core.getState()!.blocks[3]).toBe(quote);
});
