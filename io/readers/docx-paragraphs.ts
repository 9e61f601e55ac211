import { chapterStyle, type DocxStyles, isOn, plainInitial, quotationStyle, valueIn } from './docx-styles';
import { opensScene, sectionPages } from './looks';
import { Counter, type NumberLevel } from './numbering';

// What the properties of a Word paragraph say and the converter passes over is written into the paragraph's text.

const formats: Record<string, string> = {
  none: '',
  bullet: '',
  decimalZero: '01',
  ordinal: '1.',
  upperRoman: 'I',
  lowerRoman: 'i',
  upperLetter: 'A',
  lowerLetter: 'a',
};

/** The elements of one name, each with the value of the attribute that tells them apart. */
function elements(xml: string, name: string, key: string): [id: string, content: string][] {
  const pattern = new RegExp(`<w:${name}\\s[^>]*?w:${key}="([^"]*)"[^>]*(?<!/)>([\\s\\S]*?)</w:${name}>`, 'g');
  return [...xml.matchAll(pattern)].map(([, id, content]) => [id!, content!]);
}

interface List {
  /** Lists of one definition count on from each other. */
  counter: Counter;
  levels: (NumberLevel & { style?: string })[];
  /** Where this list begins anew, by depth. */
  starts: Map<number, number>;
}

function readLists(xml: string, styles: DocxStyles): Map<string, List> {
  const definitions = new Map(elements(xml, 'abstractNum', 'abstractNumId').map(([id, text]) => [id, { text, counter: new Counter() }]));
  const uses = new Map(elements(xml, 'num', 'numId'));
  const definitionOf = (id = '') => definitions.get(valueIn(uses.get(id) ?? '', 'abstractNumId') ?? '');
  const lists = new Map<string, List>();
  for (const [id, use] of uses) {
    const own = definitionOf(id);
    // It may only name a list style, which has the levels.
    const definition = definitionOf(styles.value(valueIn(own?.text ?? '', 'numStyleLink'), 'numId')) ?? own;
    if (!definition) continue;
    const list: List = { counter: definition.counter, levels: [], starts: new Map() };
    for (const [depth, text] of elements(definition.text + use, 'lvl', 'ilvl').filter(([depth]) => /^\d$/.test(depth))) {
      const format = valueIn(text, 'numFmt') ?? '';
      list.levels[Number(depth)] = {
        start: Number(valueIn(text, 'start')) || 0,
        format: Object.hasOwn(formats, format) ? formats[format]! : '1',
        label: format === 'bullet' ? '' : (/<w:lvlText\s[^>]*?w:val="([^"]*)"/.exec(text)?.[1] ?? ''),
        style: valueIn(text, 'pStyle'),
      };
    }
    for (const [depth, text] of elements(use, 'lvlOverride', 'ilvl')) {
      const start = Number(valueIn(text, 'startOverride'));
      if (start >= 0) list.starts.set(Number(depth), start);
    }
    lists.set(id, list);
  }
  return lists;
}

/** A paragraph's start tag and its properties. */
const paragraphHead = /^<w:p(?=[\s>])[^>]*(?<!\/)>(?:\s*<w:pPr\s*\/>|\s*<w:pPr>([\s\S]*?)<\/w:pPr>)?/;

/** The rest of a paragraph that nothing but empty elements separate from the next one. */
const beforeNeighbour = /^([\s\S]*?)<\/w:p>((?:\s*<[^<>]*\/>)*\s*)$/;

/** The converter keeps no property of a paragraph, but it can be made to keep this element. */
const breakBefore = '<w:r><w:br w:type="column"/></w:r>';

/**
 * And of a bookmark it keeps the name, which tells the label of a list's item, or the millimetres above a line of the title pages and the size
 * of its letters, or that the paragraph is a text box.
 */
function frontLine(points: number, part: string): string {
  const gap = Math.min(80, Math.round((points * 25.4) / 72));
  return `<w:bookmarkStart w:id="0" w:name="tkfront-${gap}-${Number(valueIn(part, 'sz') ?? 24) / 2}"/>`;
}

const emptyParagraph = '<w:p/>';
/** What the converter makes a scene divider of. */
const sceneParagraph = '<w:p><w:pPr><w:pStyle w:val="tkscene"/></w:pPr><w:r><w:t>* * *</w:t></w:r></w:p>';

/** The usual style of a heading for a paragraph that has its level by itself. */
function styleChapter(part: string, styles: DocxStyles): string {
  const own = propertiesOf(part) ?? '';
  const level = Number(valueIn(own, 'outlineLvl') ?? Number.NaN);
  if (!(level < 6) || styles.isHeading(valueIn(own, 'pStyle'))) return part;
  return part.replace(own, () => `<w:pStyle w:val="${chapterStyle(level)}"/>${own.replace(/<w:pStyle [^>]*>/, '')}`);
}

/** The style of quotations for one from the time when these had none. */
function styleQuotation(part: string, styles: DocxStyles): string {
  const own = propertiesOf(part) ?? '';
  const left = Number(valueIn(own, 'ind', 'left') ?? 0);
  if (!styles.hasPlainQuotations || !left || left % 720 || /<w:numPr\b/.test(own) || styles.hasMeaning(valueIn(own, 'pStyle'))) return part;
  const texts = part.match(/<w:r(?=[\s>])(?:(?!<\/w:r>)[\s\S])*<w:t[\s>]/g) ?? [];
  if (!texts.length || !texts.every(run => isOn(valueIn(run, 'i')))) return part;
  const styled = `<w:pStyle w:val="${quotationStyle}"/>${own.replace(/<w:pStyle [^>]*>/, '')}`;
  return part.replace(own, () => styled).replace(/<w:i(?=[\s/>])[^>]*>/g, '');
}

/** A paragraph's first letter, or the marks before it, in a run of its own. */
const firstLetter =
  /^((?:(?!<w:t[\s>])[\s\S])*?<w:r(?=[\s>])[^>]*>\s*<w:rPr>)((?:(?!<\/w:rPr>)[\s\S])*)(<\/w:rPr>\s*<w:t(?:\s[^>]*)?>(?!<)[^<\p{L}]{0,3}\p{L}?<\/w:t>)/u;

/** The style of initials for one from the time when these had none: in bold, and much larger than its text. */
function styleInitial(part: string, styles: DocxStyles): string {
  const [found = '', start, looks = '', letter] = (styles.hasPlainInitials && firstLetter.exec(part)) || [];
  if (!isOn(valueIn(looks, 'b'))) return part;
  const sizes = (part.match(/<w:r(?=[\s>])[\s\S]*?<w:t[\s>]/g) ?? []).map(run => Number(valueIn(run, 'sz') ?? 24));
  const isInitial = sizes[0]! >= 2 * Math.min(...sizes);
  return isInitial ? `${start}<w:rStyle w:val="${plainInitial}"/>${looks}${letter}${part.slice(found.length)}` : part;
}

/** A paragraph's properties; undefined for what is no paragraph. */
const propertiesOf = (part = '') => {
  const head = paragraphHead.exec(part);
  return head ? (head[1] ?? '') : undefined;
};

const pageBreak = '<w:p><w:r><w:br w:type="page"/></w:r></w:p>';
const pageEnd = /<w:bookmarkStart [^>]*?w:name="_Seitenende_\d+_(\w*)"[^>]*>/;
const endOfBook = new RegExp(`${pageEnd.source}(?=\\s*<w:bookmarkEnd [^>]*>\\s*<w:sectPr)`);
/** LibreOffice writes the page break into the paragraph above. */
const breakAbove = /<w:r><w:br w:type="page"\/><\/w:r><\/w:p>\s*<w:p>\s*<w:pPr>(?=(?:(?!<\/w:p>)[\s\S])*?w:name="_Seitenende_)/g;
const leftOut = (end: string) =>
  Array.from(end.match(/\d+|u/g) ?? [], sign => (sign === 'u' ? pageBreak : emptyParagraph.repeat(Number(sign))));

/** Whether the paragraph still is the studio's blank page: an editor may have written on it, or taken the page break away. */
const isBlankPage = (part = '') =>
  !!pageEnd.exec(part)?.[1]?.endsWith('l') && beginsPage(part) && !/<w:t(\s[^>]*)?>[^<]|<w:drawing\b/.test(part);
const beginsPage = (part: string) => isOn(valueIn(propertiesOf(part) ?? '', 'pageBreakBefore'));

/** Puts back what the studio's own documents leave out at the end of a page. A bookmark's name tells what it was: `DocxBody`. */
function restorePageEnd(part: string, index: number, parts: readonly string[]): string[] {
  const end = pageEnd.exec(part)?.[1];
  if (end === undefined || !beginsPage(part)) return [part];
  if (end.endsWith('p')) return [...leftOut(end), part];
  if (isBlankPage(part)) return [...leftOut(end), part.replace(paragraphHead, '<w:p><w:pPr><w:pStyle w:val="tkblank"/></w:pPr>')];
  // Only a blank page, and empty lines that fill one, need no page break behind them.
  const isEnded = /[ue]/.test(end) || isBlankPage(parts[index - 1]);
  return [...leftOut(isEnded ? end : `${end}u`), part.replace(/<w:pageBreakBefore\b[^>]*>/, '')];
}

/** Whether a paragraph with these properties has a line on this side. */
const hasSide = (own: string, side: string) => !/^(nil|none)?$/.test(valueIn(own, side) ?? '');

/** The line at a paragraph's foot alone, without one around it. */
function footLine(part: string | undefined): string | undefined {
  const border = /<w:pBdr>([\s\S]*?)<\/w:pBdr>/.exec(propertiesOf(part) ?? '')?.[1] ?? '';
  return hasSide(border, 'bottom') && !hasSide(border, 'left') && !hasSide(border, 'top') ? border : undefined;
}

/** The room above each paragraph of running text; null for what has room of its own. */
function spacesAbove(parts: readonly string[], styles: DocxStyles): (number | null)[] {
  return parts.map(part => {
    const own = propertiesOf(part);
    const style = valueIn(own ?? '', 'pStyle');
    const isText = own !== undefined && !/<w:(numPr|framePr)\b/.test(own) && /<w:t(\s[^>]*)?>[^<]*\p{L}/u.test(part);
    return isText && !styles.hasMeaning(style) && !styles.isFrontMatter(style) ? styles.spaceAbove(style, own) : null;
  });
}

const beginsPageIn = (styles: DocxStyles, style: string | undefined, own: string) =>
  isOn(valueIn(own, 'pageBreakBefore') ?? styles.value(style, 'pageBreakBefore'));

/** A paragraph as `sectionPages` reads it. */
function signsOf(part: string, styles: DocxStyles): string {
  const own = propertiesOf(part) ?? '';
  const style = valueIn(own, 'pStyle');
  if (styles.isContents(style)) return '';
  const found = part.matchAll(/<w:t(?:\s[^>]*)?>([^<]*)|<w:br\b[^>]*"page"|<w:(?:br|drawing|pict)\b/g);
  const signs = Array.from(found, ([sign, text]) => text ?? (sign === '<w:br' ? '\n' : sign.endsWith('"page"') ? '\f' : '\ufffc'));
  return (styles.isHeading(style) || beginsPageIn(styles, style, own) ? '\f' : '') + signs.join('');
}

/** The index behind a paragraph with all that its text boxes hold. */
function endOf(parts: readonly string[], index: number): number {
  let end = index;
  let open = 0;
  do {
    const part = parts[end++]!;
    open += Number(paragraphHead.test(part)) - (part.split('</w:p>').length - 1);
  } while (open > 0 && end < parts.length);
  return end;
}

/** The paragraphs that begin a page because a section ends above them. */
function sectionStarts(parts: readonly string[], styles: DocxStyles): Set<number> {
  const sections = parts.flatMap((part, index) => {
    // Without its last paragraph's end a section goes on in the next one.
    if (!part.includes('<w:sectPr') || valueIn(propertiesOf(part) ?? '', 'del')) return [];
    const found = part.matchAll(/<w:sectPr\b[^>]*(?:\/>|>[\s\S]*?<\/w:sectPr>)/g);
    return Array.from(found, ([text]) => ({ end: endOf(parts, index), type: valueIn(text, 'type') ?? '' }));
  });
  // Each section says itself how it begins.
  const isNewPage = (turn: number) => !/^(continuous|nextColumn)$/.test(sections[turn]?.type ?? '');
  const starts = sections.flatMap(({ end }, turn) => (end < parts.length && isNewPage(turn + 1) ? end : []));
  if (!starts.length) return new Set();
  const texts = parts.map(part => signsOf(part, styles));
  return new Set(sectionPages(starts, texts));
}

/**
 * Gives headings the numbers that their styles count, marks paragraphs that begin a page, brings initials to their words, and says
 * where a scene ends that only its looks set apart.
 */
export function spellOutParagraphs(xml: string, styles: DocxStyles, numbering: string): string {
  const lists = readLists(numbering, styles);
  const labelOf = (style: string | undefined, own: string): string => {
    const list = lists.get(valueIn(own, 'numId') ?? styles.value(style, 'numId') ?? '');
    // A paragraph whose end was deleted is none any more.
    if (!list || valueIn(own, 'del')) return '';
    const linked = list.levels.findIndex(level => style && level?.style === style);
    const depth = Number(valueIn(own, 'ilvl') ?? (linked >= 0 ? linked : (styles.value(style, 'ilvl') ?? 0)));
    const label = list.counter.next(list.levels, depth, list.starts.get(depth));
    list.starts.delete(depth);
    return label;
  };

  /** How many versions of a text box for newer programs are open. The converter reads the one for older ones. */
  let choices = 0;
  /** Word keeps an initial as a paragraph of its own, in a frame beside the one that it begins. */
  let initial = '';
  const parts = xml
    .replace(/<w:br\s[^>]*?w:type="column"/g, '<w:br')
    .replace(breakAbove, '</w:p><w:p><w:pPr><w:pageBreakBefore/>')
    .replace(endOfBook, (_, end) => leftOut(end).join(''))
    .split(/(?=<w:p[\s>])/)
    .flatMap(restorePageEnd)
    .map(part => styleInitial(styleQuotation(styleChapter(part, styles), styles), styles));
  const isOpening = opensScene(spacesAbove(parts, styles));
  const beginsSection = sectionStarts(parts, styles);
  const spellOut = (part: string, index: number): string => {
    const [head, own = ''] = paragraphHead.exec(part) ?? [];
    if (!head) return beginsSection.has(index) ? part.replace(/^<w:p\b([^>]*)\/>/, `<w:p$1>${breakBefore}</w:p>`) : part;
    const style = valueIn(own, 'pStyle');
    if (styles.isContents(style)) return part.replace(/^<w:p[\s>][\s\S]*?<\/w:p>/, '');
    // LibreOffice writes the border of a drawn line into its last paragraph, too.
    const isDrawnLine = styles.value(style, 'name') === 'Tintenkate Linie';
    const line = styles.isHeading(style) || isDrawnLine ? undefined : footLine(part);
    // Neighbours with the same line share one.
    const isLineShown = line !== undefined && line !== footLine(parts[index + 1]);
    const rest = isLineShown ? part.slice(head.length).replace('</w:p>', `</w:p>${sceneParagraph}`) : part.slice(head.length);
    const room = styles.isFrontMatter(style) ? frontLine(styles.spaceAbove(style, own), rest) : '';
    const isNewPage = beginsSection.has(index) || beginsPageIn(styles, style, own);
    const box = styles.isFromStudio && hasSide(own, 'left') ? '<w:bookmarkStart w:id="0" w:name="tkbox"/>' : '';
    const opening = room + box + initial + (isNewPage ? breakBefore : '');
    const [, letters, between] = (/\sw:dropCap="(drop|margin)"/.test(own) && beforeNeighbour.exec(rest)) || [];
    if (letters !== undefined && paragraphHead.test(parts[index + 1] ?? '')) {
      initial = opening + letters;
      return between!;
    }
    initial = '';
    const label = choices ? '' : labelOf(style, own);
    if (!label || !styles.isHeading(style)) {
      const item = label && `<w:bookmarkStart w:id="0" w:name="tklabel-${label}"/>`;
      return (isOpening[index] ? emptyParagraph : '') + head + item + opening + rest;
    }
    const blank = /^\S/.test(/<w:t(?=[\s>])[^>]*>([^<]+)/.exec(rest)?.[1] ?? '') ? ' ' : '';
    return `${head}${opening}<w:r><w:t xml:space="preserve">${label}${blank}</w:t></w:r>${rest}`;
  };
  const write = (part: string, index: number) => {
    const text = spellOut(part, index);
    choices += part.split('<mc:Choice').length - part.split('</mc:Choice>').length;
    return text;
  };
  return parts.map(write).join('');
}
