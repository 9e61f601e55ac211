import { unicodeWordCount } from '../core/model/published';
import { headingText } from '../lib/text';
import { el } from '../lib/ui/dom';
import type { ChapterInfo } from './published';

// Chapters of a sheet without editor. Its elements themselves are moved, so nothing of the text can get lost on the way.

export interface PlainChapter {
  title: string;
  headingTag: ChapterInfo['headingTag'];
  elements: HTMLElement[];
}

const editors = () => window.editors?.() ?? [];

export function plainChapters(): PlainChapter[] {
  const chapters: PlainChapter[] = [];
  for (const element of editors().flatMap(editor => [...editor.children] as HTMLElement[])) {
    if (/^H[123]$/.test(element.tagName)) {
      const title = headingText(element).replace(/^[-#§\s]+|[-#§\s]+$/g, '') || `Kapitel ${chapters.length + 1}`;
      chapters.push({ title, headingTag: element.tagName.toLowerCase() as 'h2', elements: [element] });
    } else if (chapters.length) chapters.at(-1)!.elements.push(element);
    else chapters.push({ title: 'Auftakt / Prolog', headingTag: 'h2', elements: [element] });
  }
  return chapters;
}

export function describePlainChapter({ title, headingTag, elements }: PlainChapter): Omit<ChapterInfo, 'id' | 'bodyId'> {
  return {
    title,
    headingTag,
    htmlParts: elements.map(element => element.outerHTML),
    pageIndex: Math.max(
      0,
      editors().findIndex(editor => editor.contains(elements[0]!)),
    ),
    wordCount: elements.reduce((words, element) => words + unicodeWordCount(element.textContent!), 0),
  };
}

/** Swaps a chapter with its neighbour; false when there is none on that side. */
export function movePlainChapter(index: number, direction: -1 | 1): boolean {
  const chapters = plainChapters();
  const lower = chapters[Math.min(index, index + direction)];
  const higher = chapters[Math.max(index, index + direction)];
  if (!lower || !higher) return false;
  lower.elements[0]!.before(...higher.elements);
  return true;
}

export function duplicatePlainChapter(index: number): boolean {
  const chapter = plainChapters()[index];
  if (!chapter) return false;
  const copies = chapter.elements.map(element => element.cloneNode(true) as HTMLElement);
  if (/^H[123]$/.test(copies[0]!.tagName)) copies[0]!.textContent = `${chapter.title.replace(/\s*\(Kopie\)$/i, '')} (Kopie)`;
  chapter.elements.at(-1)!.after(...copies);
  return true;
}

export function deletePlainChapter(index: number): boolean {
  const chapter = plainChapters()[index];
  if (!chapter) return false;
  for (const element of chapter.elements) element.remove();
  if (!plainChapters().length) editors()[0]?.append(el('p', {}, el('br')));
  return true;
}
