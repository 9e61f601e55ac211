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

/** The styles of a Word document, each with what it takes from those that it builds on. */
export class DocxStyles {
  #elements: Map<string, string>;
  #known = new Map<string, Properties>();
  /** The style of paragraphs that name none. */
  readonly usual: string;
  /** Whether the studio wrote the document, whoever has worked on it since. */
  readonly isFromStudio: boolean;

  constructor(xml: string) {
    const styles = elements(xml, 'style', 'styleId');
    this.#elements = new Map(styles);
    this.usual = styles.find(([, style]) => /^(?=[^>]*w:type="paragraph")[^>]*w:default="(1|true)"/.test(style))?.[0] ?? '';
    this.isFromStudio = xml.includes(`<w:name w:val="${initialStyle}"`);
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
