import { inAnyCase } from '../../lib/text';
import type { UniverseTextBlock } from '../published';

/** A block of a work's text, with the heading under which it stands. */
export interface Entry {
  blockId: string;
  chapter: string;
  text: string;
}

/** One occurrence of the search text. `occurrence` counts the earlier ones in its entry. */
export interface Found extends Entry {
  query: string;
  at: number;
  length: number;
  occurrence: number;
}

/** The paragraphs and headings in a list of HTML texts. A page without any is one block. */
export function blocksFromPages(pages: readonly string[]): UniverseTextBlock[] {
  return pages.flatMap(page => {
    const { body } = new DOMParser().parseFromString(page, 'text/html');
    for (const hidden of body.querySelectorAll('script,style')) hidden.remove();
    for (const lineBreak of body.querySelectorAll('br')) lineBreak.replaceWith('\n');
    const blocks = [...body.querySelectorAll<HTMLElement>('h1,h2,h3,h4,h5,h6,p,li,blockquote,pre')].filter(
      block => !block.querySelector('p,li,blockquote,pre'),
    );
    return (blocks.length ? blocks : [body]).map(block => ({
      id: block.dataset.blockId ?? '',
      type: block.localName,
      text: block.textContent,
    }));
  });
}

/** The blocks that hold text, each with its chapter. */
export function entriesOf(blocks: readonly UniverseTextBlock[]): Entry[] {
  let chapter = 'Ohne Kapitelüberschrift';
  return blocks
    .filter(({ text }) => text.trim())
    .map(({ id, type, text }) => {
      if (/^h[1-6]$/.test(type)) chapter = text;
      return { blockId: id, chapter, text };
    });
}

/** Every occurrence of the search text in any letter case, from left to right without overlap. */
export function* findIn(entries: readonly Entry[], query: string): Generator<Found> {
  // Lower-casing the text instead would shift the places behind an "İ".
  const pattern = new RegExp(inAnyCase(query), 'giu');
  for (const entry of entries) {
    let occurrence = 0;
    for (let match = pattern.exec(entry.text); match; match = pattern.exec(entry.text)) {
      yield { ...entry, query, at: match.index, length: match[0].length, occurrence: occurrence++ };
    }
  }
}

/** Where a hit is in the text as it stands now: in its own block, else in one with its text, else wherever the search text is first. */
export function findAgain(blocks: readonly UniverseTextBlock[], hit: Found): Found | undefined {
  const letters = (text: string) => text.replace(/\s/g, '');
  const all = [...findIn(entriesOf(blocks), hit.query)];
  const inOwnBlock = all.filter(({ blockId }) => blockId && blockId === hit.blockId);
  const inSameText = all.filter(({ text }) => letters(text) === letters(hit.text));
  const candidates = [inOwnBlock, inSameText.filter(({ chapter }) => chapter === hit.chapter), inSameText].find(list => list.length);
  return candidates ? (candidates.find(({ occurrence }) => occurrence === hit.occurrence) ?? candidates[0]) : all[0];
}
