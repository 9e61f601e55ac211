import { fillPlaceholders, formatPageNumber, type HeaderFooterSettings } from '../frame/published';
import { roman } from '../lib/roman';
import type { BookLayoutSettings, BookMatterSettings, BooksetSettings, PageNumberStyle } from './published';

/** What a laid-out page is, as far as its head, foot and number depend on it. */
export interface PageFacts {
  matter: 'front' | 'main' | 'back';
  chapterStart: boolean;
  /** The chapter that the page belongs to; empty before the first one. */
  chapterTitle: string;
  mainTextStart: boolean;
  /** One that the author has set by hand. It is counted as the text is: she may have named numbers elsewhere. */
  isTitlePage?: boolean;
  intentionalBlank: boolean;
}

export interface HeadSettings {
  heads: HeaderFooterSettings;
  layout: BookLayoutSettings;
  rules: BooksetSettings;
  matter: BookMatterSettings;
  title: string;
  author: string;
}

/** What is printed in a page's margins; null for nothing. */
export interface PageHeads {
  header: string | null;
  footer: string | null;
  /** In the chosen form, for example "Seite 3". */
  number: string | null;
  /** The same number alone, as a contents page names it, also where a special first page leaves it out; null where pages show none. */
  plainNumber: string | null;
}

/** Heads, feet and numbers of all pages of a book. */
export function pageHeads(pages: readonly PageFacts[], settings: HeadSettings): PageHeads[] {
  const { heads, layout, rules, matter, title, author } = settings;
  const mainStart = Math.max(
    0,
    pages.findIndex(page => page.mainTextStart),
  );
  const restarts = layout.numberRestartAtMain || matter.mainTextStartsAtOne;
  const counted = restarts ? Math.max(1, pages.length - mainStart) : pages.length;
  const style = layout.numberStyle === 'inherit' ? heads.pageNumFormat : layout.numberStyle;
  const last = inStyle(layout.numberStart + counted - 1, style);

  return pages.map((page, index) => {
    const position = restarts && index >= mainStart ? index - mainStart : index;
    const number = inStyle(layout.numberStart + position, style);
    const fill = (text: string) =>
      fillPlaceholders(text, { titel: title, autor: author, kapitel: page.chapterTitle, seite: number, gesamt: last });
    const front = page.matter === 'front' || !!page.isTitlePage;

    let header: string | null = null;
    let footer: string | null = null;
    const isCounted =
      heads.pageNumEnabled &&
      rules.pageNumbers &&
      !(front && matter.hideFrontMatterPageNumbers) &&
      !(layout.numberRestartAtMain && index < mainStart);

    const special = specialPage(page, index, layout);
    if (special) {
      header = special.header.trim() ? fill(special.header) : null;
      footer = special.footer.trim() ? fill(special.footer) : null;
    } else if (!front) {
      const ownHead = heads.headerText.trim() ? fill(heads.headerText) : index % 2 ? title : page.chapterTitle || title;
      const headless = rules.hideHeaderOnChapterStart && page.chapterStart;
      // An empty one would draw its line.
      header = (heads.headerEnabled && rules.runningHeaders && !headless && ownHead) || null;
      footer = heads.footerEnabled && heads.footerText.trim() ? fill(heads.footerText) : null;
    }
    if (page.intentionalBlank) return { header: null, footer: null, number: null, plainNumber: null };
    return {
      header,
      footer,
      number:
        isCounted && special?.numbered !== false ? formatPageNumber(style as HeaderFooterSettings['pageNumFormat'], number, last) : null,
      plainNumber: isCounted ? number : null,
    };
  });
}

/** The first page of the book, or of a chapter, when it has texts of its own. */
function specialPage(page: PageFacts, index: number, layout: BookLayoutSettings) {
  if (index === 0 && layout.firstBookDifferent) {
    return { header: layout.firstBookHeader, footer: layout.firstBookFooter, numbered: layout.numberOnFirstBook };
  }
  if (page.chapterStart && layout.chapterFirstDifferent) {
    return { header: layout.chapterFirstHeader, footer: layout.chapterFirstFooter, numbered: layout.numberOnChapterStart };
  }
  return null;
}

function inStyle(number: number, style: PageNumberStyle): string {
  if (style === 'roman-upper') return roman(number);
  return style === 'roman-lower' ? roman(number).toLowerCase() : String(number);
}
