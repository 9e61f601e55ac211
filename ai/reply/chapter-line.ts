/** A model names the chapter above its text, although the book has a heading of its own for it. */
import { isAboutChapter } from '../../lib/text';

/** Its first line when that names a chapter; where dashes or stars close the name, the text behind them stays. */
const chapterLine =
  /^[-–—\s#§*]*(?:Kapitel\s*\d+|(?:Prolog|Epilog)(?!\p{L}))(?:[^\n]*?(?:-{3,}|\*\*)(?=[ \t]*[^\s*-])|[^\n]{0,80}(?=\n|$))\s*/iu;
const markedLine = /^---[^\n]*?---\s*/;

/** The text without a chapter's line or a stretch between dashes at its beginning. */
export function withoutChapterLine(text: string): string {
  const [first] = text.split('\n', 1);
  return isAboutChapter(first!) ? text.trim() : text.replace(chapterLine, '').replace(markedLine, '').trim();
}
