import { labelledItem } from '../../core/model/published';
import { isMonospaced, monospaced } from '../columns';
import type { DocxNumbering, Item } from './docx-numbering';
import { type DocxStyles, isOn, type Properties, propertiesIn } from './docx-styles';
import { initialStyle, pageBreak, readableMarkup, type Setting, writeParagraph } from './looks';
import { withLabel } from './numbering';

const titles: Record<string, number> = { title: 1, titel: 1, subtitle: 2, untertitel: 2 };

/** The level of a heading by its place in the outline; 0 for text. */
const outlineLevel = ({ outlineLvl }: Properties) => (Number(outlineLvl ?? 9) < 6 ? Number(outlineLvl) + 1 : 0);

/** What a paragraph is. */
interface Meaning {
  /** The level of a heading; 0 for text. */
  heading: number;
  isTitle: boolean;
  isQuotation: boolean;
  /** An entry of a table of contents, with the page numbers of another layout. */
  isContents: boolean;
  isScene: boolean;
  isLine: boolean;
  isBlankPage: boolean;
  isFrontMatter: boolean;
}

/** By its style, or else by a level of its own. */
function meaningOf(style: Properties, own: Properties): Meaning {
  const name = style.name!.toLowerCase();
  // Other programs give the style a name of their own, but leave it its id.
  const styled = outlineLevel(style) || Number(/^heading ?([1-6])$/im.exec(`${name}\n${style.id}`)?.[1] ?? 0);
  const title = styled ? 0 : (titles[name] ?? 0);
  return {
    heading: styled || title || outlineLevel(own),
    isTitle: title > 0,
    isQuotation: /^((intense )?quote|quotations)$/.test(name),
    isContents: /^toc (\d|heading)$/.test(name),
    // The studio's own.
    isScene: name === 'szenentrenner',
    isLine: name === 'tintenkate linie',
    isBlankPage: name === 'tintenkate leerseite',
    isFrontMatter: name === 'tintenkate vorspann',
  };
}

/** How a paragraph is set, which the converter doesn't keep. */
type Kept = Meaning & Partial<Setting> & { label: string; isFramed: boolean };

/** A paragraph as what it is, and not only as it looks. */
function write(text: string, kept: Kept): string {
  if (kept.isContents) return '';
  if (kept.isScene) return `<div class="scene-divider">${text}</div>`;
  // An editor may have written on it. LibreOffice has the next page break there.
  if (kept.isBlankPage && (!text || text === pageBreak)) return '<div data-intentional-blank="1"></div>';
  if (kept.isLine) return `<hr>${text && `<p>${text}</p>`}`;
  const written = writeParagraph(withLabel(kept.label, text), kept);
  if (kept.isQuotation) return `<blockquote>${written}</blockquote>`;
  const gap = Math.round((kept.space! * 25.4) / 72);
  if (kept.isFrontMatter) return written.replace('<p', `<p data-tk-frontmatter-gap-mm="${gap}"`);
  return kept.isFramed ? written.replace('<p', '<p data-tk-textbox="1"') : written;
}

/** A ground that marks letters. On a dark one these are light, and they come without their colour. */
const isMarker = (fill = '') => /^(?!FFFFFF|(?:[0-8].){3})[\dA-F]{6}$/i.test(fill);

const emphasis = ['b', 'i', 'u', 'strike'];

const deepest = 8;
/** The style of an item of a list on its way through the converter. */
const itemStyle = ({ isBullet, depth }: Item) => `${isBullet ? 'ul' : 'ol'}${Math.min(depth, deepest)}`;
const itemStyles = Array.from({ length: deepest + 1 }, (_, depth) => {
  const around = 'ul|ol > li > '.repeat(depth);
  return ['ul', 'ol'].map(kind => `p.${kind}${depth} => ${around}${kind} > li:fresh > p:fresh`);
});

const token =
  /<(\/?)mc:Choice\b|<w:p(?=[\s>])[^>]*>(?:\s*<w:pPr>([\s\S]*?)<\/w:pPr>)?|<\/w:p>|<w:r(?=[\s>])[^>]*>(?:\s*<w:rPr>([\s\S]*?)<\/w:rPr>)?(\s*<w:t(?=[\s>])[^>]*>[^<]*)?/g;

/** The end of a paragraph above another one, not above a table or at the end of the text: there the converter would lose or misplace its words. */
const endAboveNext = /^<\/w:p>\s*(?:<w:\w+(?:Start|End)\b[^>]*>\s*)*<w:p[\s>]/;

/** A paragraph that is being read: a text box has some within another. */
interface Open {
  style: Properties;
  meaning: Meaning;
  endsSection: boolean;
}

/**
 * The converter keeps neither how paragraphs are set nor what styles say about letters. So it gets each paragraph with a bookmark, whose
 * number leads back to its setting, and all looks of letters at the letters themselves.
 */
export class DocxParagraphs {
  #kept: Kept[] = [];
  /** CSS of letters; their styles on the way have its numbers. */
  #looks: string[] = [];

  constructor(
    private readonly styles: DocxStyles,
    private readonly numbering: DocxNumbering,
  ) {}

  /** The text or the notes of a document, made ready for the converter. */
  mark(xml: string): string {
    /** How each section begins. */
    const sections = Array.from(xml.matchAll(/<w:sectPr\b[\s\S]*?<\/w:sectPr>/g), ([section]) => propertiesIn(section).type ?? '');
    const open: Open[] = [];
    /** How many versions of a text box for newer programs are open. The converter reads the one for older ones. */
    let choices = 0;
    /** What began above the next paragraph. */
    let [beginsPage, beginsSection] = [false, false];

    const startParagraph = (markup = '', offset: number): string => {
      const own = propertiesIn(markup.replace(/<w:sectPr[\s\S]*/, ''));
      const style = this.styles.ofParagraph(own);
      const meaning = meaningOf(style, own);
      const isDeleted = !!(own.del ?? own.moveFrom);
      open.push({ style, meaning, endsSection: markup.includes('<w:sectPr') && !isDeleted });
      beginsPage ||= isOn(own.pageBreakBefore ?? style.pageBreakBefore);
      // A paragraph without its end goes on in the next one. So does an initial, which Word keeps in a frame of its own.
      const goesOn = isDeleted || /^(drop|margin)$/.test(own['framePr.dropCap'] ?? '');
      if (goesOn && endAboveNext.test(xml.slice(xml.indexOf('</w:p>', offset)))) return '<w:p><w:pPr><w:rPr><w:del/></w:rPr></w:pPr>';
      const item = this.numbering.next(own);
      const number = this.#kept.push(this.#settingOf(own, style, meaning, item, { beginsPage, beginsSection })) - 1;
      [beginsPage, beginsSection] = [false, false];
      const styled = item && !meaning.heading ? `<w:pPr><w:pStyle w:val="${itemStyle(item)}"/></w:pPr>` : '';
      return `<w:p>${styled}<w:bookmarkStart w:name="tk${number}"/>`;
    };

    return xml.replace(token, (found, closing, paragraph, letters, text, offset) => {
      if (found.endsWith('mc:Choice')) choices += closing ? -1 : 1;
      if (choices || found.endsWith('mc:Choice')) return found;
      if (found.startsWith('<w:p')) return startParagraph(paragraph, offset);
      if (found.startsWith('<w:r')) return this.#startRun(propertiesIn(letters), text, open.at(-1));
      if (open.pop()?.endsSection) {
        sections.shift();
        beginsSection = !/^(continuous|nextColumn)$/.test(sections[0] ?? '');
      }
      return found;
    });
  }

  #settingOf(own: Properties, style: Properties, meaning: Meaning, item: Item | null, begins: Partial<Setting>): Kept {
    const all = { ...style, ...own };
    const points = (name: string) => Number(all[name] ?? 0) / 20;
    return {
      ...meaning,
      ...begins,
      label: item?.label ?? '',
      // An address in a frame has room and margins of its own, too.
      isRunning: !meaning.isQuotation && !item && !meaning.isFrontMatter && !own.framePr,
      // Word's own style centres quotations.
      align: meaning.isQuotation ? own.jc : all.jc,
      space: points('spacing.before'),
      margins: [points('ind.left') || points('ind.start'), points('ind.right') || points('ind.end'), -points('ind.hanging')],
      line: isOn(own.bottom) && !isOn(own.left) && !isOn(own.top) ? 'shared' : 'none',
      isFramed: this.styles.isFromStudio && isOn(own.left),
    };
  }

  #startRun(own: Properties, text = '', { style, meaning }: Partial<Open> = {}): string {
    const named = this.styles.ofLetters(own);
    const around = !style || meaning?.heading || meaning?.isScene ? {} : style;
    // Emphasis within emphasis stands out by having none. A quotation is italic anyway; what is upright in it stands out.
    const isEmphasised = (name: string) => {
      const isSo = own[name] === undefined ? isOn(around[name]) !== isOn(named[name]) : isOn(own[name]);
      return isSo !== (!!meaning?.isQuotation && isOn(style![name]));
    };
    const font = own['rFonts.ascii'] ?? own['rFonts.hAnsi'];
    const looks = [
      isMonospaced(font ?? around['rFonts.ascii'] ?? '') && monospaced,
      this.styles.isFromStudio && isMarker(own['shd.fill']) && `background-color:#${own['shd.fill']}`,
      meaning?.isFrontMatter && `font-size:${Number(own.sz ?? 24) / 2}pt`,
    ].filter(Boolean);
    const properties = [
      isOn(own.vanish ?? named.vanish)
        ? '<w:rStyle w:val="hidden"/>'
        : named.name === initialStyle
          ? '<w:rStyle w:val="initial"/>'
          : looks.length && `<w:rStyle w:val="${this.#styleOf(looks.join(';'))}"/>`,
      ...emphasis.map(name => isEmphasised(name) && `<w:${name} w:val="single"/>`),
      `<w:vertAlign w:val="${own.vertAlign ?? named.vertAlign ?? ''}"/>`,
    ];
    return `<w:r><w:rPr>${properties.filter(Boolean).join('')}</w:rPr>${readableMarkup(text, font)}`;
  }

  #styleOf(css: string): string {
    const known = this.#looks.indexOf(css);
    return `look${known < 0 ? this.#looks.push(css) - 1 : known}`;
  }

  /** What the converter has to know about the marked text. */
  styleMap(): string[] {
    const looks = this.#looks.map((css, index) => `r.look${index} => span[style='${css}']`);
    return [...itemStyles.flat(), ...looks, 'r.initial => span.drop-cap', 'r.hidden => !', 'u => u'];
  }

  /** Gives the paragraphs that come from the converter their settings again. */
  restore(html: string): string {
    return html.replace(/(<li>)?<p>(.*?)<\/p>/gs, (found, item, text) => {
      const [mark, number] = /<a id="tk(\d+)"><\/a>/.exec(text) ?? [];
      const kept = this.#kept[Number(number)];
      if (!kept) return found;
      const inner = text.replace(mark, '');
      return item ? labelledItem(kept.label) + writeParagraph(inner, kept) : write(inner, kept);
    });
  }
}
