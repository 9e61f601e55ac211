import { strFromU8, type Unzipped } from 'fflate';
import { labelledItem } from '../../core/model/published';
import { Pace } from '../../lib/async/pause';
import { escapeXml } from '../../lib/text';
import { inFont } from '../columns';
import { pictureAddress } from '../pictures';
import { passwordText } from './file-kind';
import { asInitial, initialStyle, pictureWidth, readableMarkup, type Setting, settle, wrap, writeParagraph, writePicture } from './looks';
import { Notes } from './notes';
import { withLabel } from './numbering';
import { OdtNumbering, startValue } from './odt-numbering';
import { type ConvertedDocument, remarksOn } from './remarks';
import { allOf, attribute, parsePart } from './xml';

/** Makes HTML of an OpenDocument text, in the order of the document and every paragraph once. */
export async function odtToHtml(entries: Unzipped): Promise<ConvertedDocument> {
  const isEncrypted =
    !!entries['encrypted-package'] || /encryption-data/.test(strFromU8(entries['META-INF/manifest.xml'] ?? new Uint8Array()));
  if (isEncrypted) throw new Error(passwordText);
  const document = parsePart(entries, 'content.xml');
  if (!document) throw new Error('Im Dokument fehlt der Text.');
  const reader = new OdtReader(entries, new Styles([parsePart(entries, 'styles.xml'), document]));
  const text = allOf(document, 'text').find(element => element.prefix === 'office');
  if (!text) throw new Error('Das Dokument enthält keinen Text, sondern eine Tabelle oder eine Zeichnung.');
  const pace = new Pace();
  let html = '';
  for (const node of text.children) {
    html += reader.block(node);
    await pace.next();
  }
  const remarks = remarksOn('odt', strFromU8(entries['content.xml']!));
  return { html: settle(html) + reader.notes.list(), pictures: reader.pictures, remarks };
}

interface Look extends Pick<Setting, 'align' | 'space' | 'margins' | 'line'> {
  tags: string[];
  breakBefore: boolean;
  /** Whether another kind of page begins with it. */
  beginsPageKind: boolean;
  isHidden: boolean;
  isQuotation: boolean;
  /** The level of a title or subtitle; 0 for all else. */
  title: number;
  isInitial: boolean;
  font: string;
  /** The list style that it names; an empty name takes a heading out of the counting. */
  list?: string;
}

const plainLook: Look = {
  tags: [],
  align: '',
  breakBefore: false,
  beginsPageKind: false,
  isHidden: false,
  isQuotation: false,
  title: 0,
  isInitial: false,
  space: 0,
  margins: [0, 0, 0],
  line: 'none',
  font: '',
};

const pointsOf: Record<string, number> = { cm: 72 / 2.54, mm: 72 / 25.4, in: 72, pt: 1 };

/** A length in points; undefined for none, and for a share of something else. */
function points(length: string): number | undefined {
  const [, value, unit] = /^(-?[\d.]+)(cm|mm|in|pt)$/.exec(length) ?? [];
  return value ? Number(value) * pointsOf[unit!]! : undefined;
}

function textWidthOf(page: Element): number {
  const length = (name: string) => points(attribute(page, name)) ?? 0;
  return length('page-width') - (length('margin-left') || length('margin')) - (length('margin-right') || length('margin'));
}

/** What styles mean, their ancestors' meaning included. */
class Styles {
  #elements = new Map<string, Element>();
  #looks = new Map<string, Look>();
  readonly numbering = new OdtNumbering();
  /** Of the first kind of page, in points; 0 when the document doesn't say it. */
  textWidth = 0;

  constructor(documents: readonly (Document | null)[]) {
    for (const document of documents) {
      for (const element of allOf(document, '*')) {
        if (element.localName === 'style') this.#elements.set(attribute(element, 'family') + attribute(element, 'name'), element);
        if (element.localName === 'page-layout-properties') this.textWidth ||= textWidthOf(element);
        this.numbering.learn(element);
      }
    }
  }

  of(family: 'paragraph' | 'text', name: string, depth = 0): Look {
    const key = family + name;
    const known = this.#looks.get(key);
    if (known) return known;
    const style = this.#elements.get(key);
    const parent = style && depth < 20 ? attribute(style, 'parent-style-name') : '';
    const around: Look = parent ? this.of(family, parent, depth + 1) : plainLook;
    const property = (name: string) => {
      for (const child of style?.children ?? []) {
        const value = /^(text|paragraph)-properties$/.test(child.localName) && attribute(child, name);
        if (value) return value;
      }
      return '';
    };
    const named = (name: string) => [...(style?.attributes ?? [])].find(each => each.localName === name)?.value;
    const says = (tag: string, value: string, yes: RegExp) => (value ? yes.test(value) : around.tags.includes(tag)) && tag;
    const position = property('text-position');
    const hasBorder = (side: string) => /^(?!none)/.test(property(`border-${side}`));
    const hasLine = hasBorder('bottom') && !hasBorder('left') && !hasBorder('top');
    const length = (name: string, turn: number) => points(property(name)) ?? around.margins[turn]!;
    const look: Look = {
      tags: [
        says('strong', property('font-weight'), /bold|[6-9]00/),
        says('em', property('font-style'), /italic|oblique/),
        says('u', property('text-underline-style'), /^(?!none)/),
        says('s', property('text-line-through-style'), /^(?!none)/),
        says('sup', position, /^(super|[1-9])/),
        says('sub', position, /^(sub|-)/),
      ].filter(tag => tag !== false),
      align: property('text-align') || around.align,
      breakBefore: property('break-before') ? property('break-before') === 'page' : around.breakBefore,
      // An empty name takes back what the style around it says.
      beginsPageKind: !!(named('master-page-name') ?? around.beginsPageKind),
      list: named('list-style-name') ?? around.list,
      isHidden: property('display') ? property('display') === 'none' : around.isHidden,
      // The second name is Word's.
      isQuotation: /^(Quotations|Quote)$/.test(name) || around.isQuotation,
      title: ['Title', 'Subtitle'].indexOf(name) + 1 || around.title,
      isInitial: name === initialStyle.replace(' ', '_20_') || around.isInitial,
      space: points(property('margin-top')) ?? around.space,
      margins: [length('margin-left', 0), length('margin-right', 1), length('text-indent', 2)],
      line: hasLine ? (property('join-border') === 'false' ? 'own' : 'shared') : 'none',
      font: property('font-name') || around.font,
    };
    this.#looks.set(key, look);
    return look;
  }
}

/** A section or a paragraph that the author has hidden by itself, not by its style. */
const isHidden = (element: Element) =>
  attribute(element, 'display') === 'none' ||
  [...element.children].some(child => child.localName === 'hidden-paragraph' && attribute(child, 'is-hidden') === 'true');

/** What is no text of the document: deleted text, comments, what is only said about them, and the page numbers of another layout. */
const passedOver =
  /^(table-of-content|tracked-changes|annotation|annotation-end|sequence-decls|variable-decls|user-field-decls|forms|title|desc|soft-page-break|bookmark(-start|-end)?|.*-source)$/;

/** A few bytes can ask for any number of blanks. */
const longestGap = 1000;

class OdtReader {
  readonly notes = new Notes();
  readonly pictures: string[] = [];
  /** What frames in the present paragraph hold; it follows the paragraph. */
  #frames = '';
  /** The first paragraph names the kind of its page, too, and begins none. */
  #hasBegun = false;
  #lists: string[] = [];
  /** The labels of the paragraphs that begin an item of a list. */
  #labels = new Map<Element, string>();

  constructor(
    private readonly entries: Unzipped,
    private readonly styles: Styles,
  ) {}

  block(element: Element): string {
    const name = element.localName;
    if (isHidden(element)) return '';
    if (name === 'p' || name === 'h') return this.#paragraph(element);
    if (name === 'list') return this.#list(element);
    if (name === 'table-cell') return `<td>${this.#blocks(element)}</td>`;
    if (name === 'table-row') return `<tr>${this.#blocks(element)}</tr>`;
    if (name === 'table') return `<table>${this.#blocks(element)}</table>`;
    if (passedOver.test(name) || name === 'covered-table-cell') return '';
    if (name === 'frame') {
      const picture = this.#frame(element);
      return (picture && `<p>${picture}</p>`) + this.#takeFrames();
    }
    return this.#blocks(element);
  }

  #blocks(parent: Element): string {
    return [...parent.children].map(child => this.block(child)).join('');
  }

  /** Reads something whose frames have nothing to do with those around it. */
  #apart(read: () => string): string {
    const around = this.#takeFrames();
    const inner = read();
    this.#frames = around;
    return inner;
  }

  #takeFrames(): string {
    const frames = this.#frames;
    this.#frames = '';
    return frames;
  }

  #paragraph(element: Element): string {
    const look = this.styles.of('paragraph', attribute(element, 'style-name'));
    const isChapter = element.localName === 'h' || attribute(element, 'outline-level') !== '';
    const isHeading = isChapter || look.title > 0;
    const level = Math.min(6, Math.max(1, Number(attribute(element, 'outline-level')) || look.title));
    if (look.isHidden) return '';
    const hasBegun = this.#hasBegun;
    this.#hasBegun = true;
    // A quotation at an item's start would leave its number alone on a line.
    const isQuotation = look.isQuotation && !isHeading && !this.#labels.has(element);
    const label = isHeading ? escapeXml(this.#labelOf(element, look)) : '';
    const text = withLabel(label, this.#inline(element));
    // A heading is bold anyway, a line that its style makes bold or italic is not.
    const letters = isHeading ? text : inFont(wrap(text, look.tags), look.font);
    const whole = writeParagraph(letters, {
      ...look,
      heading: isHeading ? level : 0,
      isTitle: isHeading && !isChapter,
      isRunning: !look.isQuotation && !this.#lists.length,
      beginsPage: hasBegun && look.breakBefore,
      beginsSection: hasBegun && look.beginsPageKind,
    });
    return (isQuotation ? `<blockquote>${whole}</blockquote>` : whole) + this.#takeFrames();
  }

  #labelOf(heading: Element, { list }: Look): string {
    const { numbering } = this.styles;
    const isCounted =
      !this.#lists.length &&
      (list === undefined || (!!list && list === numbering.outline)) &&
      attribute(heading, 'is-list-header') !== 'true';
    const start = attribute(heading, 'restart-numbering') === 'true' ? (startValue(heading) ?? 1) : undefined;
    const depth = (Number(attribute(heading, 'outline-level')) || 1) - 1;
    const counted = isCounted ? numbering.next(numbering.outline, depth, start) : this.#labels.get(heading);
    // Some programs write down what they have counted.
    return heading.firstElementChild?.localName === 'number' ? (heading.firstElementChild.textContent ?? '').trim() : (counted ?? '');
  }

  #list(element: Element): string {
    const { numbering } = this.styles;
    const around = this.#lists.at(-1);
    const style = attribute(element, 'style-name') || around || '';
    const depth = this.#lists.push(style) - 1;
    if (style !== around && style !== numbering.outline) numbering.begin(element, style);
    const tag = numbering.isNumbered(style, depth) ? 'ol' : 'ul';
    const items = [...element.children]
      .filter(item => item.localName === 'list-item' || item.localName === 'list-header')
      .map(item => {
        const first = [...item.children].find(child => /^(p|h|list)$/.test(child.localName));
        const isCounted = first && first.localName !== 'list' && item.localName === 'list-item';
        if (isCounted) this.#labels.set(first, numbering.next(style, depth, startValue(item)));
        const label = tag === 'ol' && isCounted ? this.#labels.get(first) : '';
        const inner = this.#blocks(item);
        return /^<h\d/.test(inner) ? inner : `${labelledItem(label)}${inner}</li>`;
      });
    this.#lists.pop();
    // Numbered headings are written as items of a list.
    return items.some(item => item.startsWith('<li')) ? `<${tag}>${items.join('')}</${tag}>` : items.join('');
  }

  #inline(parent: Element): string {
    let html = '';
    for (const node of parent.childNodes) {
      if (node.nodeType === 3) html += escapeXml(node.nodeValue).replace(/[\n\r\t ]+/g, ' ');
      if (node.nodeType === 1) html += this.#inlineElement(node as Element);
    }
    return html;
  }

  #inlineElement(element: Element): string {
    const name = element.localName;
    if (passedOver.test(name) || (name === 'number' && element.parentElement?.localName === 'h')) return '';
    if (name === 's') return ' '.repeat(Math.min(Math.abs(Number(attribute(element, 'c'))) || 1, longestGap));
    if (name === 'tab') return '\t';
    if (name === 'line-break') return '<br>';
    if (name === 'span') {
      const { tags, isHidden, isInitial, font } = this.styles.of('text', attribute(element, 'style-name'));
      const text = isHidden ? '' : inFont(wrap(readableMarkup(this.#inline(element), font), tags), font);
      return isInitial ? asInitial(text) : text;
    }
    if (name === 'a') return `<a href="${escapeXml(attribute(element, 'href'))}">${this.#inline(element)}</a>`;
    if (name === 'note') {
      const body = [...element.children].find(child => child.localName === 'note-body');
      return body ? this.notes.add(this.#apart(() => this.#blocks(body))) : '';
    }
    if (name === 'frame') return this.#frame(element);
    if (/^(text-box|p|h|list|table)$/.test(name)) {
      // Text boxes and shapes have paragraphs of their own.
      const inner = this.#apart(() => (name === 'text-box' ? this.#blocks(element) : this.block(element)));
      this.#frames += inner;
      return '';
    }
    // The reading of a ruby, and the text of a field, are text as it stands.
    return this.#inline(element);
  }

  /** A frame may hold the same picture several times, for readers that know fewer formats. */
  #frame(frame: Element): string {
    const about = [...frame.children].find(child => child.localName === 'title' || child.localName === 'desc')?.textContent;
    const percent = pictureWidth(points(attribute(frame, 'width')) ?? 0, this.styles.textWidth);
    const images = [...frame.children].filter(child => child.localName === 'image');
    const addresses = images.map(image => {
      const entry = this.entries[attribute(image, 'href').replace(/^\.\//, '')];
      const inner = [...image.children].find(child => child.localName === 'binary-data')?.textContent?.replace(/\s+/g, '');
      return entry ? pictureAddress(entry) : inner && `data:image/png;base64,${inner}`;
    });
    return images.length ? writePicture(this.pictures, addresses.find(Boolean), about, percent) : this.#inline(frame);
  }
}
