import { OdtNumbering } from './odt-numbering';
import { allOf, attribute } from './xml';

/** What a style says about paragraphs or letters, by the names of its attributes: "margin-left". */
export type Look = Record<string, string | undefined>;

const pointsOf: Record<string, number> = { cm: 72 / 2.54, mm: 72 / 25.4, in: 72, pt: 1 };

/** A length in points; 0 for none, and for a share of something else. */
export function points(length = ''): number {
  const [, value, unit] = /^(-?[\d.]+)(cm|mm|in|pt)$/.exec(length) ?? [];
  return value ? Number(value) * pointsOf[unit!]! : 0;
}

function textWidthOf(page: Element): number {
  const length = (name: string) => points(attribute(page, name));
  return length('page-width') - (length('margin-left') || length('margin')) - (length('margin-right') || length('margin'));
}

/** The second name of quotations is Word's. */
const meanings = /^(Title|Subtitle|Quotations|Quote|Tintenkate_20_Initiale)$/;

const properties = /^(style|(text|paragraph)-properties)$/;

/** The styles of an OpenDocument text, each with what it takes from those that it builds on. */
export class OdtStyles {
  #elements = new Map<string, Element>();
  #looks = new Map<string, Look>();
  readonly numbering = new OdtNumbering();
  /** Of the first kind of page, in points; 0 when the document doesn't say it. */
  textWidth = 0;

  constructor(documents: readonly (Document | null)[]) {
    for (const element of documents.flatMap(document => allOf(document, '*'))) {
      if (element.localName === 'style') this.#elements.set(attribute(element, 'family') + attribute(element, 'name'), element);
      if (element.localName === 'page-layout-properties') this.textWidth ||= textWidthOf(element);
      this.numbering.learn(element);
    }
  }

  /** Its `meaning` is the nearest name that has one. */
  of(family: 'paragraph' | 'text', name: string, depth = 0): Look {
    const key = family + name;
    const known = this.#looks.get(key);
    if (known) return known;
    const style = this.#elements.get(key);
    const own: Look = {};
    for (const holder of style ? [style, ...style.children] : []) {
      if (properties.test(holder.localName)) for (const { localName, value } of holder.attributes) own[localName] = value;
    }
    const parent = own['parent-style-name'];
    const around = parent && depth < 20 ? this.of(family, parent, depth + 1) : {};
    const look = { ...around, ...own, ...(meanings.test(name) && { meaning: name }) };
    this.#looks.set(key, look);
    return look;
  }
}
