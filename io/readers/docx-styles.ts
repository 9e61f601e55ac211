import { initialStyle } from './looks';

/** What a document says about a paragraph, its letters or a style, by name: "jc", "ind.left". One without a value is "on". */
export type Properties = Record<string, string | undefined>;

export function propertiesIn(xml = ''): Properties {
  const properties: Properties = {};
  for (const [, name, attributes] of xml.matchAll(/<w:(\w+)([^>]*)>/g)) {
    properties[name!] = 'on';
    for (const [, attribute, value] of attributes!.matchAll(/\sw:(\w+)="([^"]*)"/g)) {
      properties[attribute === 'val' ? name! : `${name}.${attribute}`] = value;
    }
  }
  return properties;
}

/** Whether a switch is on. */
export const isOn = (value: string | undefined) => value !== undefined && !/^(0|false|off|none|nil)$/.test(value);

/** The elements of one name, each with the value of the attribute that tells them apart. */
export function elements(xml: string, name: string, key: string): [id: string, element: string][] {
  const pattern = new RegExp(`<w:${name}\\s[^>]*?w:${key}="([^"]*)"[^>]*(?<!/)>[\\s\\S]*?</w:${name}>`, 'g');
  return Array.from(xml.matchAll(pattern), ([element, id]) => [id!, element]);
}

/** What the studio has always written into its styles, in whatever order other programs keep it. */
const ownMarks = ['w:ascii="Georgia"', 'w:before="360" w:after="180"', '<w:sz w:val="34"/>'];

/** The styles of a Word document, each with what it takes from those that it builds on. */
export class DocxStyles {
  #elements: Map<string, string>;
  #known = new Map<string, Properties>();
  /** The style of paragraphs that name none. */
  readonly usual: string;
  /** Whether the studio wrote the document, whoever has worked on it since. */
  readonly isFromStudio: boolean;
  /** Whether it did so before 28 December 2026, when quotations and initials had no styles, but only looks. */
  readonly #hasPlainLooks: boolean;

  constructor(xml: string) {
    const styles = elements(xml, 'style', 'styleId');
    this.#elements = new Map(styles);
    this.usual = styles.find(([, style]) => /^(?=[^>]*w:type="paragraph")[^>]*w:default="(1|true)"/.test(style))?.[0] ?? '';
    this.isFromStudio = xml.includes(`<w:name w:val="${initialStyle}"`);
    this.#hasPlainLooks = !this.isFromStudio && ownMarks.every(mark => xml.includes(mark));
  }

  /** The style of a paragraph with these properties. */
  ofParagraph(own: Properties): Properties {
    const isIndented = !!own['ind.left'] && Number(own['ind.left']) % 720 === 0;
    if (this.#hasPlainLooks && isIndented && !own.numId) return { name: 'Quote', i: 'on' };
    return this.of(own.pStyle ?? this.usual);
  }

  /** The style of letters with these properties. */
  ofLetters(own: Properties): Properties {
    return this.of(this.#hasPlainLooks && isOn(own.b) && own.sz === '68' ? initialStyle : own.rStyle);
  }

  of(id = '', depth = 0): Properties {
    const known = this.#known.get(id);
    if (known) return known;
    const own: Properties = { name: id, ...propertiesIn(this.#elements.get(id)), id };
    const properties = own.basedOn && depth < 20 ? { ...this.of(own.basedOn, depth + 1), ...own } : own;
    this.#known.set(id, properties);
    return properties;
  }
}
