import type { SheetNode } from '../core/editor/published';
import { Pace } from '../lib/async/pause';
import { eachTextBlock, type Hit, openedChapter, positionedText, type Snippet, snippet } from './search-text';

/** Counting ends here: nobody looks through more, and a single letter must not stop the window. */
export const MOST_HITS = 10_000;
/** So many hits can be visited one by one. */
export const MOST_VISITED = 240;
const SLICE = 9;

export interface FoundHit extends Hit {
  chapter: string;
  snippet: Snippet;
}

export interface Found {
  /** The document in which the places are right; null for a sheet without editor, where a hit names its own piece of text. */
  doc: SheetNode | null;
  /** Every counted hit in order. */
  places: Hit[];
  /** The first of them, with what a list needs to show. */
  visited: FoundHit[];
  chapters: number;
  truncated: boolean;
}

/**
 * Finds all hits in a document of the sheet, across formatting inside a paragraph. The window goes on answering meanwhile; when
 * `isWanted` says no, the search ends with null.
 */
export async function findHits(doc: SheetNode, pattern: RegExp, isWanted: () => boolean): Promise<Found | null> {
  const found: Found = { doc, places: [], visited: [], chapters: 0, truncated: false };
  // By the places of their headings: several may have the same title.
  const chapters = new Set<number>();
  const pace = new Pace(SLICE);
  let chapter = 'Auftakt / Prolog';
  let chapterStart = -1;
  let offset = 0;
  for (const block of doc.children) {
    const opened = openedChapter(block);
    if (opened !== null) [chapter, chapterStart] = [opened, offset];
    eachTextBlock(block, offset, (paragraph, start) => {
      const text = positionedText(paragraph);
      for (const { 0: match, index } of text.matchAll(pattern)) {
        if (found.places.length === MOST_HITS) return;
        const place = { from: start + index, to: start + index + match.length };
        found.places.push(place);
        chapters.add(chapterStart);
        if (found.visited.length < MOST_VISITED) found.visited.push({ ...place, chapter, snippet: snippet(text, index, match.length) });
      }
    });
    if (found.places.length === MOST_HITS) {
      found.truncated = true;
      break;
    }
    offset += block.nodeSize;
    await pace.next();
    if (!isWanted()) return null;
  }
  found.chapters = chapters.size;
  return found;
}
