import { endsSentence, frontElement } from '../../core/model/published';
import type { Picture } from '../pictures';
import { halfPoints, type RunStyle, runProperties, runsOf, signStyle, textRun } from './docx-runs';
import { holdsBlocks } from './source';
import { xml } from './xml';

/** One numbered list. Bulleted ones share the instance 1. */
export interface DocxNumbering {
  id: number;
  level: number;
  start: number;
}

/** Where a block lies. */
interface Place {
  list?: { id: number; level: number; isItemStart: boolean };
  /** How many quotations lie around it. */
  quotes: number;
}

const twentiethsPerMm = 56.692913;
const emusPerPixel = 9525;
const deepest = 8;

/** So many empty lines above a title are more than a distance. Fewer make no empty page. */
const mostBetween = 7;

/** Writes the blocks of a book as paragraphs of a Word document. */
export class DocxBody {
  readonly lists: DocxNumbering[] = [];
  /** Each drawing needs a number of its own, also where several show the same picture. */
  #drawings = 0;
  /** How many page breaks have ended the last page; 0 where another block did so, and null in the midst of a page. */
  #pageBreaks: number | null = null;
  #isPageEmpty = true;
  /** Whether the last paragraph stays on the page of the next one. */
  #keepsNext = false;
  /** Those since the last text, which are only written when more text follows on the page. */
  #emptyLines: string[] = [];
  /** Whether that was a sentence. Titles, also "Wohin?", and lines of a title page, which may have any distance, are none. */
  #isBelowSentence = false;
  #marks = 0;

  constructor(
    /** By their addresses. */
    readonly pictures: ReadonlyMap<string, Picture>,
    /** The text area in pixels. */
    private readonly area: { width: number; height: number },
  ) {}

  /**
   * Writes the next block of the book. A page break is a property of the paragraph below it, and empty lines above it are left out: as
   * paragraphs of their own they would make an empty page below a full one. A bookmark tells the studio's reader of page breaks.
   */
  block(node: Node): string {
    const element = node.nodeType === 1 ? (node as HTMLElement) : null;
    if (element?.hasAttribute('data-manual-page-break')) return this.#endPage(1);
    const isBlankPage = !!element?.hasAttribute('data-intentional-blank');
    // The author has pressed Enter until the title stood overleaf.
    const isPushed = this.#isBelowSentence && this.#emptyLines.length > mostBetween && element?.matches('h1, h2, h3');
    if (isBlankPage || isPushed || element?.getAttribute('data-tk-page-break-before') === '1') this.#endPage();
    const isEmpty = !!element && frontElement(element) === 'blank';
    // Else a heading would stay alone at a page's foot.
    if (isEmpty && this.#keepsNext) element.dataset.tkKeepNext = '1';
    const written = isBlankPage ? paragraph('<w:pStyle w:val="TintenkateLeerseite"/>', '') : this.#block(node, { quotes: 0 });
    if (!written) return '';
    this.#keepsNext = written.includes('<w:keepNext/>');
    if (isEmpty && !this.#isPageEmpty) {
      this.#emptyLines.push(written);
      return '';
    }
    const text = this.#emptyLines.splice(0).join('') + this.#beginPage(written);
    this.#isPageEmpty = isEmpty;
    if (!isEmpty) this.#isBelowSentence = !/^H\d$/.test(node.nodeName) && endsSentence(node.textContent!);
    if (isBlankPage) this.#endPage();
    return text;
  }

  #endPage(breaks = 0): string {
    this.#pageBreaks = (this.#pageBreaks ?? 0) + breaks;
    this.#emptyLines = [];
    this.#isPageEmpty = true;
    return '';
  }

  #beginPage(text: string): string {
    const breaks = this.#pageBreaks;
    this.#pageBreaks = null;
    if (breaks === null) return text;
    return text.replace(firstProperties, `<w:p><w:pPr>$1<w:pageBreakBefore/>$2</w:pPr>${breaks ? this.#mark(breaks) : ''}`);
  }

  /** A "u" for each. Word hides a bookmark whose name begins with a low line, and knows none with more than 40 characters. */
  #mark(breaks: number): string {
    const id = ++this.#marks;
    return `<w:bookmarkStart w:id="${id}" w:name="_Seitenende_${id}_${'u'.repeat(Math.min(breaks, 20))}"/><w:bookmarkEnd w:id="${id}"/>`;
  }

  #block(node: Node, place: Place): string {
    if (node.nodeType === 3) return node.nodeValue?.trim() ? paragraph('', textRun(node.nodeValue, {})) : '';
    if (node.nodeType !== 1) return '';
    const element = node as HTMLElement;
    const { tagName } = element;
    // In a list or quotation.
    if (element.hasAttribute('data-manual-page-break') || element.hasAttribute('data-intentional-blank')) {
      return '<w:p><w:r><w:br w:type="page"/></w:r></w:p>';
    }
    if (element.classList.contains('scene-divider')) {
      const endsChapter = element.nextElementSibling?.matches('h1, h2, h3');
      return paragraph(`<w:pStyle w:val="Szenentrenner"/>${endsChapter ? '' : '<w:keepNext/>'}`, runsOf(element, {}));
    }
    if (tagName === 'HR')
      return paragraph(`<w:pStyle w:val="TintenkateLinie"/>${element.dataset.tkKeepNext === '1' ? '<w:keepNext/>' : ''}`, '');
    if (tagName === 'IMG') return this.#picture(element);
    if (tagName === 'UL' || tagName === 'OL') return this.#list(element, place);
    const isText = /^(P|H[1-6]|PRE)$/.test(tagName) || (/^(LI|BLOCKQUOTE)$/.test(tagName) && !holdsBlocks(element));
    const inner = tagName === 'BLOCKQUOTE' ? { ...place, quotes: place.quotes + 1 } : place;
    return isText ? textParagraph(element, inner) : this.#blocks(element, inner);
  }

  #blocks(parent: Element, place: Place): string {
    let text = '';
    for (const node of parent.childNodes) {
      text += this.#block(node, place);
      // Only an item's first paragraph has its sign.
      if (place.list && node.nodeType === 1) place = { ...place, list: { ...place.list, isItemStart: false } };
    }
    return text;
  }

  #list(element: Element, place: Place): string {
    const level = place.list ? Math.min(deepest, place.list.level + 1) : 0;
    let id = 1;
    if (element.tagName === 'OL') {
      id = this.lists.length + 2;
      this.lists.push({ id, level, start: Number(element.getAttribute('start') ?? 1) });
    }
    return [...element.childNodes].map(item => this.#block(item, { ...place, list: { id, level, isItemStart: true } })).join('');
  }

  #picture(element: HTMLElement): string {
    const alt = element.getAttribute('alt') ?? '';
    const address = element.getAttribute('src') ?? '';
    const picture = this.pictures.get(address);
    if (!picture) return paragraph('', `<w:r><w:t xml:space="preserve">[${xml(alt) || 'Externes Bild'}]</w:t></w:r>`);
    return drawing(
      ++this.#drawings,
      [...this.pictures.keys()].indexOf(address) + 1,
      xml(alt) || `Bild ${this.#drawings}`,
      this.#sizeOf(element, picture),
      !!element.dataset.captioned,
    );
  }

  /** As wide as in the writing sheet, never distorted, and on one page with the title above it and its caption. */
  #sizeOf(element: HTMLElement, { width, height }: Picture): DrawnSize {
    const own = element.style.width;
    const wanted = own.endsWith('%') ? (this.area.width * Number.parseFloat(own)) / 100 : Number(element.getAttribute('width')) || width;
    const usual = Math.min(wanted, this.area.width);
    const titleRoom = this.#keepsNext && !this.#isPageEmpty ? titleHeight + this.#emptyLines.length * lineHeight : 0;
    const captionRoom = element.dataset.captioned ? captionHeight : 0;
    const room = Math.max(this.area.height / 2, this.area.height - titleRoom - captionRoom);
    const scale = Math.min(usual / width, room / height);
    return {
      width: Math.max(1, Math.round(width * scale)),
      height: Math.max(1, Math.round(height * scale)),
      usualPercent: Math.round((100 * usual) / this.area.width),
    };
  }
}

/** The start of a paragraph, around the place that the format's schema has for a page break. */
const firstProperties = /^<w:p>(?:<w:pPr>((?:<w:pStyle [^>]*>)?(?:<w:keepNext\/>)?)(?:<w:pageBreakBefore\/>)?(.*?)<\/w:pPr>)?/;

const paragraph = (properties: string, runs: string) =>
  `<w:p>${properties && `<w:pPr>${properties}</w:pPr>`}${runs || '<w:r><w:t xml:space="preserve"></w:t></w:r>'}</w:p>`;

/** The line break that holds an empty line open. In Word it would begin another one. */
const heldOpen = '<w:r><w:br/></w:r>';

function textParagraph(element: HTMLElement, place: Place): string {
  const heading = Number(/^H([1-6])$/.exec(element.tagName)?.[1] ?? 0);
  const isQuoted = place.quotes > 0 && !heading && element.tagName !== 'PRE';
  const style: RunStyle = element.tagName === 'PRE' ? { font: 'Courier New' } : { isQuoted: isQuoted && !isAllItalic(element) };
  const runs = runsOf(element, style);
  return paragraph(properties(element, heading, place, isQuoted), runs === heldOpen ? '' : runs);
}

/** Nothing stands out where all is emphasised, as in quotations from other programs. */
function isAllItalic(element: Element): boolean {
  const upright = element.cloneNode(true) as Element;
  for (const part of upright.querySelectorAll('em')) part.remove();
  return !upright.textContent?.trim();
}

/** Around a text box. */
const frame = ['top', 'left', 'bottom', 'right'].map(side => `<w:${side} w:val="single" w:sz="4" w:space="6" w:color="auto"/>`).join('');

/** The places to which the tabs of a list lead, behind the indent of its first line, in twentieths of a point. */
function tabPlaces(element: HTMLElement, firstLine: number): number[] {
  const tabs = [...element.querySelectorAll<HTMLElement>('[data-tab-stop]')].reverse();
  let place = 0;
  const places = tabs.map((tab, index) => {
    const size = halfPoints(tab.closest<HTMLElement>('[style*="font-size"]')?.style.fontSize ?? null) ?? 24;
    const own = Math.round(Number(tab.dataset.tabStop) * size * 10 + firstLine);
    // Lines of one paragraph share their places: those of several tabs in a row must not catch the single tab of another line.
    place = index && tab.nextSibling === tabs[index - 1] ? place - 20 : own;
    return place;
  });
  return [...new Set(places)].sort((a, b) => a - b);
}

/** The order is that of the format's schema: Word refuses any other. */
function properties(element: HTMLElement, heading: number, { list, quotes }: Place, isQuoted: boolean): string {
  const { tkKeepNext, tkPageBreakBefore, tkWidowControl, tkFirstLineMm, tkFrontmatterGapMm, tkTitleLine, tkTextbox } = element.dataset;
  const lineHeight = Number(element.style.lineHeight);
  const spacing = [
    Number(tkFrontmatterGapMm) > 0 && `w:before="${Math.round(Number(tkFrontmatterGapMm) * twentiethsPerMm)}"`,
    lineHeight >= 1 && lineHeight <= 3 && `w:line="${Math.round(lineHeight * 240)}" w:lineRule="auto"`,
  ].filter(Boolean);
  const firstLine = Math.round(Number(tkFirstLineMm ?? 0) * twentiethsPerMm);
  const tabs = tabPlaces(element, firstLine);
  // The further lines of an entry stand below its text.
  const entry = tabs.length === 1 && element.classList.contains('entry') ? tabs[0]! : 0;
  // The item's own sign stands in the indent that its list defines; further paragraphs of the item line up with its text.
  const left = entry || quotes * 720 + (list && !list.isItemStart ? (list.level + 1) * 720 : 0);
  const sign = list?.isItemStart ? signStyle(element) : {};
  const indent = [
    left > 0 && `w:left="${left}"`,
    entry ? `w:hanging="${entry - firstLine}"` : tkFirstLineMm !== undefined && `w:firstLine="${firstLine}"`,
  ].filter(Boolean);
  const align = element.style.textAlign;
  const titleStyle = tkTitleLine && ['Title', 'Subtitle'][heading - 1];
  const headingStyle = heading && (titleStyle ?? `Heading${heading}`);
  const style = headingStyle || (tkFrontmatterGapMm !== undefined ? 'TintenkateVorspann' : isQuoted && 'Quote');
  return [
    style && `<w:pStyle w:val="${style}"/>`,
    (heading || tkKeepNext === '1') && '<w:keepNext/>',
    tkPageBreakBefore === '1' && '<w:pageBreakBefore/>',
    tkWidowControl && `<w:widowControl w:val="${tkWidowControl === 'on' ? 1 : 0}"/>`,
    list?.isItemStart && `<w:numPr><w:ilvl w:val="${list.level}"/><w:numId w:val="${list.id}"/></w:numPr>`,
    tkTextbox === '1' && `<w:pBdr>${frame}</w:pBdr>`,
    tabs.length && `<w:tabs>${tabs.map(place => `<w:tab w:val="left" w:pos="${place}"/>`).join('')}</w:tabs>`,
    spacing.length && `<w:spacing ${spacing.join(' ')}/>`,
    indent.length && `<w:ind ${indent.join(' ')}/>`,
    /^(left|right|center|justify)$/.test(align) && `<w:jc w:val="${align.replace('justify', 'both')}"/>`,
    runProperties(sign),
  ]
    .filter(Boolean)
    .join('');
}

const drawingMl = 'http://schemas.openxmlformats.org/drawingml/2006';
const relations = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';

/** In pixels, with the space around them. */
const titleHeight = 72;
const lineHeight = 36;
const captionHeight = 48;

interface DrawnSize {
  width: number;
  height: number;
  /** Of the text's width, where the page has room. The studio's reader finds it in the picture's name. */
  usualPercent: number;
}

function drawing(id: number, picture: number, about: string, { width, height, usualPercent }: DrawnSize, keepsNext: boolean): string {
  const name = `${about} (${width} px, ${usualPercent} %)`;
  const size = `cx="${width * emusPerPixel}" cy="${height * emusPerPixel}"`;
  return (
    `<w:p><w:pPr>${keepsNext ? '<w:keepNext/>' : ''}<w:jc w:val="center"/></w:pPr><w:r><w:drawing>` +
    `<wp:inline xmlns:wp="${drawingMl}/wordprocessingDrawing" distT="0" distB="0" distL="0" distR="0">` +
    `<wp:extent ${size}/><wp:docPr id="${id}" name="${name}" descr="${about}"/>` +
    `<a:graphic xmlns:a="${drawingMl}/main"><a:graphicData uri="${drawingMl}/picture"><pic:pic xmlns:pic="${drawingMl}/picture">` +
    `<pic:nvPicPr><pic:cNvPr id="${id}" name="${about}"/><pic:cNvPicPr/></pic:nvPicPr>` +
    `<pic:blipFill><a:blip xmlns:r="${relations}" r:embed="rIdImg${picture}"/><a:stretch><a:fillRect/></a:stretch></pic:blipFill>` +
    `<pic:spPr><a:xfrm><a:off x="0" y="0"/><a:ext ${size}/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></pic:spPr>` +
    '</pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r></w:p>'
  );
}
