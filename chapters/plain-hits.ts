import { type Found, MOST_HITS, MOST_VISITED } from './find-hits';
import { type PlainChapter, plainChapters } from './plain-chapters';
import { type Hit, snippet } from './search-text';

const noText = '.rep-inline-mark,.spell-inline-mark,.continuous-page-guides,[contenteditable=false],script,style';

/** Finds hits in a sheet without editor, each within one piece of text. */
export function findPlainHits(pattern: RegExp): Found {
  const found: Found = { doc: null, places: [], visited: [], chapters: 0, truncated: false };
  const chapters = new Set<PlainChapter>();
  for (const chapter of plainChapters()) {
    for (const element of chapter.elements) {
      const pieces = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
      while (pieces.nextNode()) {
        const text = pieces.currentNode as Text;
        if (text.parentElement!.closest(noText)) continue;
        for (const { 0: match, index } of text.data.matchAll(pattern)) {
          if (found.places.length === MOST_HITS) return { ...found, chapters: chapters.size, truncated: true };
          const place = { from: index, to: index + match.length, text };
          found.places.push(place);
          chapters.add(chapter);
          if (found.visited.length < MOST_VISITED) {
            found.visited.push({ ...place, chapter: chapter.title, snippet: snippet(text.data, index, match.length) });
          }
        }
      }
    }
  }
  return { ...found, chapters: chapters.size };
}

/** Selects a hit and scrolls to it; false when its text has gone or changed. */
export function showPlainHit({ text, from, to }: Hit, match: string): boolean {
  if (!text?.isConnected || text.data.slice(from, to) !== match) return false;
  getSelection()?.setBaseAndExtent(text, from, text, to);
  text.parentElement!.scrollIntoView({ behavior: 'smooth', block: 'center' });
  return true;
}

export function replacePlainHits(places: readonly Hit[], replacement: string) {
  // From the end, so that the places before stay right.
  for (const { text, from, to } of places.toReversed()) text!.replaceData(from, to - from, replacement);
}
