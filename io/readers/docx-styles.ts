import { initialStyle } from './looks';

/** The style of paragraphs that are headings by a level of their own, not by their style. */
export const chapterStyle = (level: number) => `tkheading${level}`;

/** The style of quotations that only their looks tell. */
export const quotationStyle = 'tkquote';

/** The style of initials that only their looks tell. */
export const plainInitial = 'tkinitial';

/** What the studio has always written into its styles, in whatever order other programs keep it. */
const ownMarks = ['w:ascii="Georgia"', 'w:before="360" w:after="180"', '<w:sz w:val="34"/>'];

/** The styles of a Word document, which the converter only knows by name. */
export class DocxStyles {
  #styles = new Map<string, string>();
  /** The style of paragraphs that name none. */
  #usual = '';
  /** Whether the studio wrote the document when it still made quotations without a style: all in italics and set in. */
  readonly hasPlainQuotations: boolean;
  /** The same for initials: large letters in bold. */
  readonly hasPlainInitials: boolean;
  /** Whether the studio wrote the document, whoever has worked on it since. */
  readonly isFromStudio: boolean;

  constructor(xml: string) {
    const isOwn = ownMarks.every(mark => xml.includes(mark));
    this.hasPlainQuotations = isOwn && !xml.includes('<w:name w:val="Quote"');
    this.isFromStudio = xml.includes(`<w:name w:val="${initialStyle}"`);
    this.hasPlainInitials = isOwn && !this.isFromStudio;
    this.#styles.set(quotationStyle, '<w:name w:val="Quote"/>');
    for (const level of [0, 1, 2, 3, 4, 5]) this.#styles.set(chapterStyle(level), `<w:outlineLvl w:val="${level}"/>`);
    for (const [tag, id, text] of xml.matchAll(/<w:style\b[^>]*\sw:styleId="([^"]*)"[^>]*>([\s\S]*?)<\/w:style>/g)) {
      this.#styles.set(id!, text!);
      if (/^[^>]*w:type="paragraph"/.test(tag) && /^[^>]*w:default="(1|true)"/.test(tag)) this.#usual = id!;
    }
  }

  /** What a style or the styles that it builds on say about a property; undefined when they say nothing. */
  value(id: string | null | undefined, property: string, attribute?: string, depth = 0): string | undefined {
    const style = this.#styles.get(id ?? '');
    if (!style || depth > 20) return undefined;
    return valueIn(style, property, attribute) ?? this.value(valueIn(style, 'basedOn'), property, attribute, depth + 1);
  }

  /** The room above a paragraph, in points. */
  spaceAbove(id: string | undefined, own: string): number {
    return Number(valueIn(own, 'spacing', 'before') ?? this.value(id ?? this.#usual, 'spacing', 'before') ?? 0) / 20;
  }

  /** The level of a heading, from 1; null for a style whose paragraphs are text. */
  headingLevel(id: string | null | undefined): number | null {
    const level = Number(this.value(id, 'outlineLvl') ?? Number.NaN);
    return level < 6 ? level + 1 : null;
  }

  isHeading(id: string | null | undefined): boolean {
    // The converter knows headings by their ids, too, whatever other programs call them.
    const isKnown = this.headingLevel(id) !== null || /^Heading[1-6]$/.test(id ?? '');
    return isKnown || /^(heading \d|(sub)?title|(unter)?titel)$/i.test(this.value(id, 'name') ?? '');
  }

  isQuotation(id: string | null | undefined): boolean {
    // LibreOffice has a name of its own for it.
    return /^((intense )?quote|quotations)$/i.test(this.value(id, 'name') ?? '');
  }

  /** Whether paragraphs of this style are lines of title pages that the studio has written. */
  isFrontMatter(id: string | null | undefined): boolean {
    return this.value(id, 'name') === 'Tintenkate Vorspann';
  }

  /** Whether paragraphs of this style are entries of a table of contents, with the page numbers of another layout. */
  isContents(id: string | null | undefined): boolean {
    return /^toc (\d|heading)$/i.test(this.value(id, 'name') ?? '');
  }

  /** Whether paragraphs of this style get their looks from the book: headings, titles, quotations and scene breaks. */
  hasMeaning(id: string | null | undefined): boolean {
    return this.isHeading(id) || this.isQuotation(id) || /^szenentrenner$/i.test(this.value(id, 'name') ?? '');
  }
}

/** The value of the first element of this name; "on" for one that has none. */
export function valueIn(xml: string, property: string, attribute = 'val'): string | undefined {
  const [found, value] = new RegExp(`<w:${property}(?=[\\s/>])(?:[^>]*?\\sw:${attribute}="([^"]*)")?`).exec(xml) ?? [];
  return found && (value ?? (attribute === 'val' ? 'on' : undefined));
}

const toggles = ['b', 'i', 'u', 'strike'];
/** Whether the value of a switch means yes. */
export const isOn = (value: string | undefined) => value !== undefined && !/^(0|false|off|none)$/.test(value);
const token =
  /<w:p(?=[\s>])[^>]*>|<\/w:p>|<w:pStyle [^>]*>|<w:r(?=[\s>])[^>]*>(?:\s*<w:rPr>([\s\S]*?)<\/w:rPr>)?|(<w:t(?=[\s>])[^>]*>)[^<]*/g;

/** Writes the emphasis that lies in styles beside the text itself, and leaves out the text that Word doesn't show. */
export function applyStyles(xml: string, styles: DocxStyles): string {
  /** The styles of the open paragraphs: a text box has some within another. */
  const open: string[] = [];
  let isHidden = false;
  return xml.replace(token, (tag, own: string = '', textStart?: string) => {
    if (textStart) return isHidden ? textStart : tag;
    if (tag === '</w:p>') open.pop();
    else if (tag.endsWith('/>')) {
      if (tag.startsWith('<w:pStyle') && open.length) open[open.length - 1] = /w:val="([^"]*)"/.exec(tag)?.[1] ?? '';
    } else if (!tag.startsWith('<w:r')) {
      open.push('');
    } else {
      const around = styles.hasMeaning(open.at(-1)) ? undefined : open.at(-1);
      const named = valueIn(own, 'rStyle');
      isHidden = isOn(valueIn(own, 'vanish') ?? styles.value(named, 'vanish'));
      // Emphasis within emphasis stands out by having none.
      const added = toggles.filter(
        name => valueIn(own, name) === undefined && isOn(styles.value(around, name)) !== isOn(styles.value(named, name)),
      );
      const properties = added.map(name => `<w:${name} w:val="${name === 'u' ? 'single' : 1}"/>`).join('');
      const italic = valueIn(own, 'i');
      // A quotation is italic anyway; what is upright in it stands out.
      if (italic !== undefined && styles.isQuotation(open.at(-1)) && isOn(styles.value(open.at(-1), 'i'))) {
        tag = tag.replace(/<w:i(?=[\s/>])[^>]*>/, `<w:i w:val="${isOn(italic) ? 0 : 1}"/>`);
      }
      if (!properties) return tag;
      return tag.includes('<w:rPr>') ? tag.replace('<w:rPr>', `<w:rPr>${properties}`) : `${tag}<w:rPr>${properties}</w:rPr>`;
    }
    return tag;
  });
}
