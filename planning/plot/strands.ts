import type { ChapterSubplotMap, Subplot } from '../published';

/** The colour of the main plot, and of whatever has no strand. */
export const mainColour = '#c5a45c';

/** The phases of a strand, in the order in which it passes them. */
export const phases: Record<Subplot['phase'], { sign: string; name: string }> = {
  setup: { sign: '🟢', name: 'Setup' },
  escalation: { sign: '🟡', name: 'Eskalation' },
  climax: { sign: '🔴', name: 'Klimax' },
  resolved: { sign: '⚪', name: 'Aufgelöst' },
};

/** The strand in whose colour and name a card is shown. */
export function strandOf(subplotId: string, strands: readonly Subplot[]): Pick<Subplot, 'title' | 'color'> {
  return strands.find(({ id }) => id === subplotId) ?? strands[0] ?? { title: 'Hauptplot', color: mainColour };
}

const article = /^(der|die|das|ein|eine|the)$/i;

/** For each title its fewest first words that tell it from the others and are more than an article. Equal titles stay whole. */
export function shortTitles(titles: readonly string[]): string[] {
  return titles.map((title, index) => {
    const words = title.split(' ');
    const isClear = (start: string) =>
      !article.test(start) && titles.every((other, at) => at === index || !`${other} `.startsWith(`${start} `));
    const count = words.findIndex((_, last) => isClear(words.slice(0, last + 1).join(' ')));
    return count < 0 ? title : words.slice(0, count + 1).join(' ');
  });
}

/** In how many of these chapters a strand is marked. Behind the last one the map keeps the marks of chapters that are gone. */
export const timesMarked = (map: ChapterSubplotMap, id: string, chapters: readonly { position: number }[]) =>
  chapters.filter(({ position }) => map[position]?.includes(id)).length;

/** Sets a strand's mark in a chapter, or takes it away. A chapter without marks keeps its empty entry. */
export function toggleMark(map: ChapterSubplotMap, position: number, id: string) {
  const ids = map[position] ?? [];
  map[position] = ids.includes(id) ? ids.filter(each => each !== id) : [...ids, id];
}

const shortestGap = 3;

/** The open strands that have begun and are missing from the last three chapters or more. `last` counts chapters from 1. */
export function findGaps(strands: readonly Subplot[], idsByChapter: readonly (readonly string[])[]) {
  return strands
    .filter(({ phase }) => phase !== 'resolved')
    .map(({ id, title }) => ({ title, last: idsByChapter.findLastIndex(ids => ids.includes(id)) + 1 }))
    .map(strand => ({ ...strand, gap: idsByChapter.length - strand.last }))
    .filter(({ last, gap }) => last > 0 && gap >= shortestGap);
}
