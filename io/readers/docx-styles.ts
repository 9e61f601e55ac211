import { initialStyle } from './looks';
import { allOf, attribute, child } from './xml';

/** What a document says about a paragraph, its letters or a style, by name: "jc", "ind.left". One without a value is "on". */
export type Properties = Record<string, string | undefined>;

export function propertiesIn(...holders: (Element | undefined)[]): Properties {
  const properties: Properties = {};
  for (const element of holders.flatMap(holder => [...(holder?.children ?? [])])) {
    const name = element.localName;
    if (/^(numPr|pBdr)$/.test(name)) Object.assign(properties, propertiesIn(element));
    else properties[name] = 'on';
    for (const { localName, value } of element.attributes) properties[localName === 'val' ? name : `${name}.${localName}`] = value;
  }
  return properties;
}

/** Whether a switch is on. */
export const isOn = (value: string | undefined) => value !== undefined && !/^(0|false|off|none|nil)$/.test(value);

/** The styles of a Word document, each with what it takes from those that it builds on. */
export class DocxStyles {
  #elements = new Map<string, Element>();
  #known = new Map<string, Properties>();
  /** The style of paragraphs that name none. */
  usual = '';
  /** Whether the studio wrote the document, whoever has worked on it since. */
  readonly isFromStudio: boolean;

  constructor(document: Document | null) {
    for (const style of allOf(document, 'style')) {
      const id = attribute(style, 'styleId');
      this.#elements.set(id, style);
      if (attribute(style, 'type') === 'paragraph' && isOn(attribute(style, 'default') || undefined)) this.usual = id;
    }
    this.isFromStudio = [...this.#elements.keys()].some(id => this.of(id).name === initialStyle);
  }

  of(id = '', depth = 0): Properties {
    const known = this.#known.get(id);
    if (known) return known;
    const style = this.#elements.get(id);
    const own: Properties = { id, name: id, ...propertiesIn(style, child(style, 'pPr'), child(style, 'rPr')) };
    const properties = own.basedOn && depth < 20 ? { ...this.of(own.basedOn, depth + 1), ...own } : own;
    this.#known.set(id, properties);
    return properties;
  }
}
