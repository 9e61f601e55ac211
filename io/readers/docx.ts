import { strFromU8, type Unzipped } from 'fflate';
import { labelledItem } from '../../core/model/published';
import { Pace } from '../../lib/async/pause';
import { escapeXml } from '../../lib/text';
import { inFont } from '../columns';
import { pictureAddress } from '../pictures';
import { DocxNumbering } from './docx-numbering';
import { restorePageEnds } from './docx-page-ends';
import { DocxStyles, isOn, type Properties, propertiesIn } from './docx-styles';
import {
  asInitial,
  initialStyle,
  ornament,
  pageBreak,
  pictureWidth,
  readableMarkup,
  settle,
  wrap,
  writeParagraph,
  writePicture,
} from './looks';
import { Notes } from './notes';
import { withLabel } from './numbering';
import { OpenLists } from './open-lists';
import { type ConvertedDocument, remarksOn } from './remarks';
import { allOf, attribute, child, parsePart } from './xml';

/** The text, or its notes, with the files and addresses to which it refers. */
interface Part {
  document: Document | null;
  source: string;
  targets: ReadonlyMap<string, string>;
  notes: ReadonlyMap<string, Element>;
}

/** Some programs number the files of a document. */
const nameOf = (entries: Unzipped, part: string) =>
  Object.keys(entries).find(name => new RegExp(`^word/${part}\\d*\\.xml$`).test(name)) ?? '';

function readPart(entries: Unzipped, part: string): Part {
  const name = nameOf(entries, part);
  const document = parsePart(entries, name);
  const relations = allOf(parsePart(entries, name.replace('word/', 'word/_rels/').concat('.rels')), 'Relationship');
  return {
    document,
    source: strFromU8(entries[name] ?? new Uint8Array()),
    targets: new Map(relations.map(each => [attribute(each, 'Id'), attribute(each, 'Target')])),
    notes: new Map(Array.from(document?.documentElement.children ?? [], each => [attribute(each, 'id'), each])),
  };
}

/** Makes HTML of a Word document, in the order of the document and every paragraph once. */
export async function docxToHtml(entries: Unzipped): Promise<ConvertedDocument> {
  const text = readPart(entries, 'document');
  const notes = { footnoteReference: readPart(entries, 'footnotes'), endnoteReference: readPart(entries, 'endnotes') };
  const body = allOf(text.document, 'body')[0];
  if (!body) throw new Error('Die Datei ist kein lesbares Word-Dokument.');
  restorePageEnds(text.document!);
  const styles = new DocxStyles(parsePart(entries, nameOf(entries, 'styles')));
  const numbering = new DocxNumbering(parsePart(entries, nameOf(entries, 'numbering')), styles);
  const reader = new DocxReader(entries, text, notes, styles, numbering);
  const pace = new Pace();
  let html = '';
  for (const node of body.children) {
    html += reader.block(node);
    await pace.next();
  }
  const source = [text, ...Object.values(notes)].map(part => part.source).join('');
  return { html: settle(html + reader.end()) + reader.notes.list(), pictures: reader.pictures, remarks: remarksOn('docx', source) };
}

const titles: Record<string, number> = { title: 1, titel: 1, subtitle: 2, untertitel: 2 };

/** The level of a heading by its place in the outline; 0 for text. */
const outlineLevel = ({ outlineLvl }: Properties) => (Number(outlineLvl ?? 9) < 6 ? Number(outlineLvl) + 1 : 0);

/** What a paragraph is by its style, or else by a level of its own. */
function meaningOf(style: Properties, own: Properties) {
  const name = style.name!.toLowerCase();
  // Other programs give the style a name of their own, but leave it its id.
  const styled = outlineLevel(style) || Number(/^heading ?([1-6])$/im.exec(`${name}\n${style.id}`)?.[1] ?? 0);
  const title = styled ? 0 : (titles[name] ?? 0);
  return {
    name,
    heading: styled || title || outlineLevel(own),
    isTitle: title > 0,
    isQuotation: /^((intense )?quote|quotations)$/.test(name),
    // The studio's own.
    isScene: name === 'szenentrenner',
    isLine: name === 'tintenkate linie',
    isFrontMatter: name === 'tintenkate vorspann',
  };
}

const signs: Record<string, string> = {
  tab: '\t',
  ptab: '\t',
  cr: '<br>',
  noBreakHyphen: '\u2011',
  softHyphen: '\u00ad',
  // Of a form.
  checkBox: '☐',
};

/** What formulas show in front of some of their parts. */
const formulaSigns: Record<string, string> = { den: '/', rad: '√' };

/** What is no text of the document: deleted text, properties, and the reading above a word. */
const passedOver = /^(del|moveFrom|delText|rt|\w+Pr|\w+PrChange)$/;

const emphasis = { b: 'strong', i: 'em', u: 'u', strike: 's' };
const places: Record<string, string> = { superscript: 'sup', subscript: 'sub' };

/** What the letters of a paragraph take from its style. */
interface Letters {
  style: Properties;
  /** A quotation is italic anyway; what is upright in it stands out. */
  usual: Properties;
  /** Lines of title pages keep their sizes. */
  areSized: boolean;
}

const pointsPerMm = 72 / 25.4;

/** A ground that marks letters. On a dark one these are light, and they come without their colour. */
const isMarker = (fill = '') => /^(?!FFFFFF|(?:[0-8].){3})[\dA-F]{6}$/i.test(fill);

/** A link is underlined anyway. */
const linked = (text: string, address = '') =>
  text && address ? `<a href="${escapeXml(address)}">${text.replace(/<\/?u>/g, '')}</a>` : text;

class DocxReader {
  readonly notes = new Notes();
  readonly pictures: string[] = [];
  /** How the present section and those below it begin. */
  readonly #sections: Properties[];
  #isSectionNew = false;
  /** In points. */
  readonly #textWidth: number;
  readonly #textHeight: number;
  /** What the text boxes of the present paragraph hold; it follows the paragraph. */
  #boxes = '';
  #lists = new OpenLists();
  /** An initial in a frame of its own, or a paragraph whose end was deleted: the next one begins with it. */
  #opening = { text: '', beginsPage: false };
  /** The codes of the open fields. */
  #fields: string[] = [];
  /** The frame of the present picture. */
  #drawing: Properties = {};

  constructor(
    private readonly entries: Unzipped,
    private part: Part,
    private readonly noteParts: Record<string, Part>,
    private readonly styles: DocxStyles,
    private readonly numbering: DocxNumbering,
  ) {
    const sections = allOf(part.document, 'sectPr').filter(each => each.parentElement!.localName !== 'sectPrChange');
    this.#sections = sections.map(each => propertiesIn(each));
    const page = this.#sections[0] ?? {};
    const length = (name: string) => Number(page[name] ?? 0) / 20;
    this.#textWidth = length('pgSz.w') - length('pgMar.left') - length('pgMar.right');
    this.#textHeight = length('pgSz.h') - length('pgMar.top') - length('pgMar.bottom');
  }

  block(element: Element): string {
    const name = element.localName;
    if (name === 'p') return this.#paragraph(element);
    if (name === 'blankPage') return '<div data-intentional-blank="1"></div>';
    if (name === 'tbl') return `${this.#lists.until()}<table>${this.#blocks(element)}</table>`;
    if (name === 'tr') return child(child(element, 'trPr'), 'del') ? '' : `<tr>${this.#blocks(element)}</tr>`;
    if (name === 'tc') {
      const { vMerge = 'restart' } = propertiesIn(child(element, 'tcPr'));
      return vMerge === 'restart' ? `<td>${this.#apart(element)}</td>` : '';
    }
    const isContents = propertiesIn(child(child(element, 'sdtPr'), 'docPartObj')).docPartGallery === 'Table of Contents';
    return isContents || passedOver.test(name) ? '' : this.#blocks(element);
  }

  #blocks(parent: Element): string {
    return Array.from(parent.children, each => this.block(each)).join('');
  }

  /** What follows the last paragraph. */
  end(): string {
    const { text } = this.#opening;
    return (text && `<p>${text}</p>`) + this.#lists.until();
  }

  /** Reads a cell, note or text box, whose paragraphs have nothing to do with those around it. */
  #apart(element: Element): string {
    const around = [this.#boxes, this.#lists, this.#opening] as const;
    [this.#boxes, this.#lists, this.#opening] = ['', new OpenLists(), { text: '', beginsPage: false }];
    const inner = this.#blocks(element) + this.end();
    [this.#boxes, this.#lists, this.#opening] = around;
    return inner;
  }

  #paragraph(element: Element): string {
    const properties = child(element, 'pPr');
    const own = propertiesIn(properties);
    const style = this.styles.of(own.pStyle ?? this.styles.usual);
    const meaning = meaningOf(style, own);
    if (/^toc (\d|heading)$/.test(meaning.name)) return '';
    const mark = propertiesIn(child(properties, 'rPr'));
    const isJoined = !!(mark.del ?? mark.moveFrom);
    const item = isJoined ? null : this.numbering.next(own);
    const beginsSection = this.#isSectionNew;
    this.#isSectionNew = false;

    const { heading, isQuotation, isScene, isFrontMatter } = meaning;
    const letters = { style: heading || isScene ? {} : style, usual: isQuotation ? style : {}, areSized: isFrontMatter };
    const text = this.#opening.text + this.#inline(element, letters);
    const beginsPage = this.#opening.beginsPage || isOn(own.pageBreakBefore ?? style.pageBreakBefore);
    const boxes = this.#boxes;
    this.#boxes = '';
    if (child(properties, 'sectPr')) {
      this.#sections.shift();
      this.#isSectionNew = !isJoined && !/^(continuous|nextColumn)$/.test(this.#sections[0]?.type ?? '');
    }
    const isOpening = isJoined || /^(drop|margin)$/.test(own['framePr.dropCap'] ?? '');
    this.#opening = isOpening ? { text, beginsPage } : { text: '', beginsPage: false };
    if (isOpening) return boxes;

    const all = { ...style, ...own };
    const points = (name: string) => Number(all[name] ?? 0) / 20;
    const write = (text: string) =>
      writeParagraph(text, {
        ...meaning,
        isRunning: !isQuotation && !item && !isFrontMatter && !own.framePr,
        // Word's own style centres quotations.
        align: isQuotation ? own.jc : all.jc,
        beginsPage,
        beginsSection,
        space: points('spacing.before'),
        margins: [points('ind.left') || points('ind.start'), points('ind.right') || points('ind.end'), -points('ind.hanging')],
        line: isOn(own.bottom) && !isOn(own.left) && !isOn(own.top) ? 'shared' : 'none',
      });
    if (item && !heading) {
      return this.#lists.until(item.isBullet ? 'ul' : 'ol', item.depth) + labelledItem(item.label) + write(text) + boxes;
    }
    let whole = write(withLabel(escapeXml(item?.label), text));
    if (isScene) whole = `<div class="scene-divider">${text}</div>`;
    else if (meaning.isLine) whole = `<hr>${text && `<p>${text}</p>`}`;
    else if (isQuotation) whole = `<blockquote>${whole}</blockquote>`;
    else if (isFrontMatter)
      whole = whole.replace('<p', `<p data-tk-frontmatter-gap-mm="${Math.round(points('spacing.before') / pointsPerMm)}"`);
    else if (this.styles.isFromStudio && isOn(own.left)) whole = whole.replace('<p', '<p data-tk-textbox="1"');
    return this.#lists.until() + whole + boxes;
  }

  #inline(parent: Element | undefined, letters: Letters): string {
    return Array.from(parent?.children ?? [], each => this.#inlineElement(each, letters)).join('');
  }

  #inlineElement(element: Element, letters: Letters): string {
    const name = element.localName;
    if (passedOver.test(name)) return '';
    if (signs[name]) return signs[name];
    if (this.noteParts[name]) return this.#note(element, this.noteParts[name]);
    const inner = () => this.#inline(element, letters);
    switch (name) {
      case 'r':
        return this.#run(element, letters);
      case 't':
        return escapeXml(element.textContent);
      case 'br':
        return attribute(element, 'type') === 'page' ? pageBreak : '<br>';
      case 'sym':
        return escapeXml(ornament(attribute(element, 'font'), Number.parseInt(attribute(element, 'char'), 16) & 0xff));
      case 'hyperlink':
        return linked(inner(), this.part.targets.get(attribute(element, 'id')));
      case 'fldChar':
        if (attribute(element, 'fldCharType') === 'begin') this.#fields.push('');
        if (attribute(element, 'fldCharType') === 'end') this.#fields.pop();
        return inner();
      case 'instrText':
        if (this.#fields.length) this.#fields[this.#fields.length - 1] += element.textContent;
        return '';
      case 'AlternateContent': {
        // The version for older readers has the text of any shape, and a picture of what is none.
        const older = child(element, 'Fallback');
        return this.#inline(older?.childElementCount ? older : child(element, 'Choice'), letters);
      }
      case 'txbxContent': {
        const box = this.#apart(element);
        this.#boxes += box;
        return '';
      }
      case 'inline':
      case 'anchor':
        this.#drawing = propertiesIn(element);
        return inner();
      case 'blip':
        return this.#drawnPicture(attribute(element, 'embed'), this.#drawing);
      case 'imagedata': {
        // As Word kept pictures before 2007, in whatever it has saved them since.
        const [, width, height] = /width:([\d.]+)pt;height:([\d.]+)pt/.exec(attribute(element.parentElement!, 'style')) ?? [];
        return this.#picture(attribute(element, 'id'), attribute(element, 'title'), Number(width), Number(height));
      }
      case 'sup':
      case 'sub':
        return wrap(inner(), [name]);
      default:
        return (formulaSigns[name] ?? '') + inner();
    }
  }

  #run(element: Element, letters: Letters): string {
    const own = propertiesIn(child(element, 'rPr'));
    const named = this.styles.of(own.rStyle);
    if (isOn(own.vanish ?? named.vanish)) return '';
    const font = own['rFonts.ascii'] ?? own['rFonts.hAnsi'];
    const text = readableMarkup(this.#inline(element, letters), font);
    if (text && named.name === initialStyle) return asInitial(text);
    // Emphasis within emphasis stands out by having none.
    const isEmphasised = (name: string) => {
      const isSo = own[name] === undefined ? isOn(letters.style[name]) !== isOn(named[name]) : isOn(own[name]);
      return isSo !== isOn(letters.usual[name]);
    };
    const tags = Object.entries(emphasis).flatMap(([name, tag]) => (isEmphasised(name) ? tag : []));
    const place = places[own.vertAlign ?? named.vertAlign ?? ''];
    const whole = inFont(wrap(text, place ? [...tags, place] : tags), font ?? letters.style['rFonts.ascii']);
    const looks = [
      this.styles.isFromStudio && isMarker(own['shd.fill']) && `background-color:#${own['shd.fill']}`,
      letters.areSized && `font-size:${Number(own.sz ?? 24) / 2}pt`,
    ].filter(Boolean);
    const shown = whole && looks.length ? `<span style="${looks.join(';')}">${whole}</span>` : whole;
    return linked(shown, /^\s*HYPERLINK\s+"([^"]+)"/.exec(this.#fields.at(-1) ?? '')?.[1]);
  }

  #note(sign: Element, part: Part): string {
    const note = part.notes.get(attribute(sign, 'id'));
    if (!note) return '';
    const around = this.part;
    this.part = part;
    const text = this.#apart(note);
    this.part = around;
    return this.notes.add(text);
  }

  #drawnPicture(id: string, drawing: Properties): string {
    const [width, height] = [Number(drawing['extent.cx']) / 12_700, Number(drawing['extent.cy']) / 12_700];
    // For a title or caption the studio makes one smaller, and names its usual width. An editor may have chosen another since.
    const [, written, usual] = /\((\d+) px, (\d+) %\)$/.exec(drawing['docPr.name'] ?? '') ?? [];
    const isAsWritten = Math.abs((width * 4) / 3 - Number(written)) < 1;
    const about = drawing['docPr.descr'] || drawing['docPr.title'];
    return this.#picture(id, about, width, height, isAsWritten ? Number(usual) : undefined);
  }

  /** Width and height are in points, the usual width in per cent. */
  #picture(id: string, about: string | undefined, width: number, height: number, usual?: number): string {
    const target = this.part.targets.get(id) ?? '';
    const file = this.entries[target.startsWith('/') ? target.slice(1) : `word/${target}`];
    // One that leaves no room for a line below it is as large as its page allows, however narrow it is.
    const isPageHigh = height > this.#textHeight - 30;
    const percent = usual ?? (isPageHigh ? 100 : pictureWidth(width, this.#textWidth));
    return writePicture(this.pictures, file && pictureAddress(file), about, percent);
  }
}
