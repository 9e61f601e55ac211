import { strFromU8, type Unzipped } from 'fflate';
import { labelledItem } from '../../core/model/published';
import { Pace } from '../../lib/async/pause';
import { escapeXml } from '../../lib/text';
import { inFont } from '../columns';
import { pictureAddress } from '../pictures';
import { passwordText } from './file-kind';
import { asInitial, initialStyle, pictureWidth, readableMarkup, settle, wrap, writeParagraph, writePicture } from './looks';
import { Notes } from './notes';
import { withLabel } from './numbering';
import { startValue } from './odt-numbering';
import { type Look, OdtStyles, points } from './odt-styles';
import { type ConvertedDocument, remarksOn } from './remarks';
import { allOf, attribute, parsePart } from './xml';

/** Makes HTML of an OpenDocument text, in the order of the document and every paragraph once. */
export async function odtToHtml(entries: Unzipped): Promise<ConvertedDocument> {
  const isEncrypted =
    !!entries['encrypted-package'] || /encryption-data/.test(strFromU8(entries['META-INF/manifest.xml'] ?? new Uint8Array()));
  if (isEncrypted) throw new Error(passwordText);
  const document = parsePart(entries, 'content.xml');
  if (!document) throw new Error('Im Dokument fehlt der Text.');
  const reader = new OdtReader(entries, new OdtStyles([parsePart(entries, 'styles.xml'), document]));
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

/** What letters mean by their looks. */
const emphasis: [property: string, value: RegExp, tag: string][] = [
  ['font-weight', /bold|[6-9]00/, 'strong'],
  ['font-style', /italic|oblique/, 'em'],
  ['text-underline-style', /^(?!none)/, 'u'],
  ['text-line-through-style', /^(?!none)/, 's'],
  ['text-position', /^(super|[1-9])/, 'sup'],
  ['text-position', /^(sub|-)/, 'sub'],
];
const tagsOf = (look: Look) => emphasis.flatMap(([property, value, tag]) => (value.test(look[property] ?? 'none') ? tag : []));

const hasLine = (look: Look, side: string) => !/^none/.test(look[`border-${side}`] ?? look.border ?? 'none');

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
    private readonly styles: OdtStyles,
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
    if (look.display === 'none') return '';
    const isChapter = element.localName === 'h' || attribute(element, 'outline-level') !== '';
    const title = ['Title', 'Subtitle'].indexOf(look.meaning ?? '') + 1;
    const isHeading = isChapter || title > 0;
    const level = Math.min(6, Math.max(1, Number(attribute(element, 'outline-level')) || title));
    const hasBegun = this.#hasBegun;
    this.#hasBegun = true;
    const isQuotation = /^Quot/.test(look.meaning ?? '');
    const label = isHeading ? escapeXml(this.#labelOf(element, look)) : '';
    const text = withLabel(label, this.#inline(element));
    // A heading is bold anyway, a line that its style makes bold or italic is not.
    const letters = isHeading ? text : inFont(wrap(text, tagsOf(look)), look['font-name']);
    const whole = writeParagraph(letters, {
      heading: isHeading ? level : 0,
      isTitle: isHeading && !isChapter,
      isRunning: !isQuotation && !this.#lists.length,
      align: look['text-align'],
      beginsPage: hasBegun && look['break-before'] === 'page',
      beginsSection: hasBegun && !!look['master-page-name'],
      space: points(look['margin-top']),
      margins: [points(look['margin-left']), points(look['margin-right']), points(look['text-indent'])],
      line:
        !hasLine(look, 'bottom') || hasLine(look, 'left') || hasLine(look, 'top')
          ? 'none'
          : look['join-border'] === 'false'
            ? 'own'
            : 'shared',
    });
    // One at an item's start would leave its number alone on a line.
    const isApart = isQuotation && !isHeading && !this.#labels.has(element);
    return (isApart ? `<blockquote>${whole}</blockquote>` : whole) + this.#takeFrames();
  }

  #labelOf(heading: Element, { 'list-style-name': list }: Look): string {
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
      const look = this.styles.of('text', attribute(element, 'style-name'));
      if (look.display === 'none') return '';
      const font = look['font-name'];
      const text = inFont(wrap(readableMarkup(this.#inline(element), font), tagsOf(look)), font);
      return look.meaning === initialStyle.replace(' ', '_20_') ? asInitial(text) : text;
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
    const percent = pictureWidth(points(attribute(frame, 'width')), this.styles.textWidth);
    const images = [...frame.children].filter(child => child.localName === 'image');
    const addresses = images.map(image => {
      const entry = this.entries[attribute(image, 'href').replace(/^\.\//, '')];
      return entry && pictureAddress(entry);
    });
    return images.length ? writePicture(this.pictures, addresses.find(Boolean), about, percent) : this.#inline(frame);
  }
}
