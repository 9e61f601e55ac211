import { lineWidth } from '../core/editor/published';
import { entryStyle, tabStops, tabStyle } from '../core/model/published';

/** A block of the book, or a paragraph without tabs that has yet to be written. */
type Block = HTMLElement | { html: string };

function textOf(block: Block): string | null {
  if ('html' in block) return plainText(block.html);
  if (block.tagName !== 'P') return null;
  if (!block.textContent!.includes('\t')) return block.textContent;
  const html = block.innerHTML;
  // A centred line, or a date on the right, keeps its place. The letters of a typewriter are as wide as its blanks, by which the stops are measured.
  const isAsTyped = /center|right|end/.test(block.style.textAlign) || /courier|monospace/i.test(html);
  return isAsTyped ? '-' : plainText(html);
}

const plainText = (html: string) =>
  html
    .replace(/<br\b[^>]*>/g, '\n')
    .replace(/<[^>]*>/g, '')
    .replace(/&\w+;/g, '-');

/**
 * Lets the cells of lists with tabs stand below each other. The answer tells where, in em from the margin. What is a paragraph of its own gets
 * the class `entry`: its further lines are set in, here and in exported files.
 */
export function alignTabs(blocks: readonly Block[]): number[] {
  if (!blocks.some(block => !('html' in block) && block.textContent!.includes('\t'))) return [];
  return tabStops(blocks.map(textOf), lineWidth()).flatMap((stops, index) => {
    const places = stops.filter(stop => stop !== undefined);
    if (!places.length) return [];
    const block = blocks[index] as HTMLElement;
    const ahead = stops.values();
    const isEntry = !block.querySelector('br');
    block.classList.toggle('entry', isEntry);
    if (isEntry && stops.length === 1) block.style.cssText += `;${entryStyle(places[0]!)}`;
    block.innerHTML = block.innerHTML.replace(/\t(?![^<>]*>)/g, tab => {
      const stop = ahead.next().value;
      return stop === undefined ? tab : `<span data-tab-stop="${stop}" style="${tabStyle(stop)}">${tab}</span>`;
    });
    return places;
  });
}
