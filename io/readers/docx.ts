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
  type Setting,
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

const lettersOf = (style: Properties, { heading, isScene, isQuotation, isFrontMatter }: Meaning): Letters => ({
  style: heading || isScene ? {} : style,
  usual: isQuotation ? style : {},
  areSized: isFrontMatter,
});

/** A ground that marks letters. On a dark one these are light, and they come without their colour. */
const isMarker = (fill = '') => /^(?!FFFFFF|(?:[0-8].){3})[\dA-F]{6}$/i.test(fill);

/** A link is underlined anyway. */
const linked = (text: string, address = '') =>
  text && address ? `<a href="${escapeXml(address)}">${text.replace(/<\/?u>/g, '')}</a>` : text;

/** The text, or that of a cell, note or text box, as far as it has been read. */
interface Flow {
  lists: OpenLists;
  /** What the text boxes of the present paragraph hold; it follows the paragraph. */
  boxes: string;
  /** An initial in a frame of its own, or a paragraph whose end was deleted: the next one begins with it. */
  opening: { text: string; beginsPage: boolean };
  /** Whether a section that begins a page ended above the present paragraph. */
  isSectionNew: boolean;
}
const noOpening = { text: '', beginsPage: false };
const newFlow = (): Flow => ({ lists: new OpenLists(), boxes: '', opening: noOpening, isSectionNew: false });

class DocxReader {
  readonly notes = new Notes();
  readonly pictures: string[] = [];
  /** How the present section and those below it begin. */
  readonly #sections: Properties[];
  /** In points. */
  readonly #textWidth: number;
  readonly #textHeight: number;
  #flow = newFlow();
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
    if (name === 'tbl') return `${this.#flow.lists.until()}<table>${this.#blocks(element)}</table>`;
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
    const { opening, lists } = this.#flow;
    return (opening.text && `<p>${opening.text}</p>`) + lists.until();
  }

  /** Reads what has nothing to do with the paragraphs around it. */
  #apart(element: Element): string {
    const around = this.#flow;
    this.#flow = newFlow();
    const inner = this.#blocks(element) + this.end();
    this.#flow = around;
    return inner;
  }

  #paragraph(element: Element): string {
    const properties = child(element, 'pPr');
    const own = propertiesIn(properties);
    const style = this.styles.of(own.pStyle ?? this.styles.usual);
    const meaning = meaningOf(style, own);
    const mark = propertiesIn(child(properties, 'rPr'));
    const isJoined = !!(mark.del ?? mark.moveFrom);
    const item = isJoined ? null : this.numbering.next(own);
    const inner = this.#inline(element, lettersOf(style, meaning));
    const { lists, boxes, opening, isSectionNew } = this.#flow;
    const text = opening.text + inner;
    const beginsPage = opening.beginsPage || isOn(own.pageBreakBefore ?? style.pageBreakBefore);
    const opensNext = isJoined || /^(drop|margin)$/.test(own['framePr.dropCap'] ?? '');
    const endsSection = !!child(properties, 'sectPr');
    if (endsSection) this.#sections.shift();
    const isNextOnNewPage = endsSection && !isJoined && !/^(continuous|nextColumn)$/.test(this.#sections[0]?.type ?? '');
    this.#flow = { lists, boxes: '', opening: opensNext ? { text, beginsPage } : noOpening, isSectionNew: isNextOnNewPage };
    if (meaning.isContents) return '';
    if (opensNext) return boxes;

    const all = { ...style, ...own };
    const points = (name: string) => Number(all[name] ?? 0) / 20;
    const setting = {
      ...meaning,
      isRunning: !meaning.isQuotation && !item && !meaning.isFrontMatter && !own.framePr,
      // Word's own style centres quotations.
      align: meaning.isQuotation ? own.jc : all.jc,
      beginsPage,
      beginsSection: isSectionNew,
      space: points('spacing.before'),
      margins: [points('ind.left') || points('ind.start'), points('ind.right') || points('ind.end'), -points('ind.hanging')],
      line: isOn(own.bottom) && !isOn(own.left) && !isOn(own.top) ? 'shared' : 'none',
    } satisfies Partial<Setting>;
    if (item && !meaning.heading) {
      return lists.until(item.isBullet ? 'ul' : 'ol', item.depth) + labelledItem(item.label) + writeParagraph(text, setting) + boxes;
    }
    return lists.until() + this.#write(withLabel(escapeXml(item?.label), text), setting, isOn(own.left)) + boxes;
  }

  /** A paragraph as what it is, and not only as it looks. */
  #write(text: string, setting: Meaning & Partial<Setting>, isFramed: boolean): string {
    if (setting.isScene) return `<div class="scene-divider">${text}</div>`;
    if (setting.isLine) return `<hr>${text && `<p>${text}</p>`}`;
    const written = writeParagraph(text, setting);
    if (setting.isQuotation) return `<blockquote>${written}</blockquote>`;
    const gap = Math.round((setting.space! * 25.4) / 72);
    if (setting.isFrontMatter) return written.replace('<p', `<p data-tk-frontmatter-gap-mm="${gap}"`);
    return this.styles.isFromStudio && isFramed ? written.replace('<p', '<p data-tk-textbox="1"') : written;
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
        this.#flow.boxes += box;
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
