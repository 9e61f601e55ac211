import { isListNumber, labelledItem } from '../../core/model/published';
import { escapeXml } from '../../lib/text';
import { inFont } from '../columns';
import { pictureAddress } from '../pictures';
import { asInitial, initialStyle, ornament, pageBreak, readableSigns, settle, writeParagraph } from './looks';
import { Notes } from './notes';
import { withLabel } from './numbering';
import { OpenLists } from './open-lists';

/** What holds inside a group; each group begins with what holds around it. */
interface State {
  tags: ReadonlySet<string>;
  /** Characters that stand for a Unicode sign to older readers, and are passed over. */
  substitutes: number;
  font?: Font;
  target: 'text' | 'nothing' | 'picture' | 'list sign';
}

interface Font {
  name: string;
  /** Its own character set, when it has one. */
  charset?: string;
  /** Whether it shows ornaments in place of letters. */
  isSymbol: boolean;
}

/** What control words say about the present paragraph. */
type Paragraph = Readonly<Record<string, number>>;

/** These words say it until "\pard". */
const paragraphWord = /^(s|outlinelevel|sb|li|ri|fi|brdr[blt]|box|pagebb|ilvl)$/;
const alignments = { ql: 0, qj: 0, qc: 1, qr: 2 };

/** The document, a note or a text box, as far as it has been read. */
interface Flow {
  html: string;
  /** The present paragraph. */
  line: string;
  /** Its number or bullet. Word writes it before the paragraph's properties, others behind them. */
  listSign: string;
  paragraph: Paragraph;
  lists: OpenLists;
  /** Whether words of it were deleted. Where it was a scene's sign, the line goes on parting the scenes. */
  hasDeleted: boolean;
}
const newFlow = (): Flow => ({ html: '', line: '', listSign: '', paragraph: {}, lists: new OpenLists(), hasDeleted: false });

const tagWords: Record<string, string> = {
  b: 'strong',
  i: 'em',
  ul: 'u',
  strike: 's',
  super: 'sup',
  sub: 'sub',
  deleted: 'deleted',
  // Moved away; where it came to, it stands again.
  mvf: 'deleted',
  v: 'hidden',
};

const signs: Record<string, string> = {
  tab: '\t',
  emdash: '—',
  endash: '–',
  lquote: '‘',
  rquote: '’',
  ldblquote: '“',
  rdblquote: '”',
  bullet: '•',
  emspace: '\u2003',
  enspace: '\u2002',
  '~': '\u00a0',
  _: '\u2011',
  '\\': '\\',
  '{': '{',
  '}': '}',
};

/** Character sets of fonts that are not that of the document. */
const charsets: Record<string, string> = {
  161: 'windows-1253',
  162: 'windows-1254',
  177: 'windows-1255',
  178: 'windows-1256',
  186: 'windows-1257',
  204: 'windows-1251',
  238: 'windows-1250',
};

/** Groups that hold no text of the book. */
const ignored =
  /^(fonttbl|colortbl|stylesheet|info|listtable|listoverridetable|revtbl|rsidtbl|generator|header[lrf]?|footer[lrf]?|fldinst|annotation|atn\w*|nonshppict|shprslt|sp|picprop|themedata|datastore|latentstyles|xmlnstbl|pgptbl|ftnsep\w*|aftnsep\w*|ftncn|aftncn|object|objdata|bkmkstart|bkmkend|xe|tc|template|do|pnseclvl|mmathPr|nonesttables|nesttableprops)$/;
/** Groups that say they may be passed over, but hold text or pictures. */
const welcome = /^(footnote|shppict|shpinst|shptxt|pict|listtext|pntext)$/;

/** The number of the style of initials. */
const initialsIn = (rtf: string) => Number(new RegExp(`\\\\cs(\\d+)[^{};]{0,300}\\s${initialStyle};\\}`).exec(rtf)?.[1] ?? -1);

interface HeadingStyle {
  level: number;
  isTitle: boolean;
}

/** What the numbers of styles say about headings; not every program writes the level at the heading, too. */
function headingStyles(rtf: string): Map<number, HeadingStyle> {
  const styles = new Map<number, HeadingStyle>();
  for (const [, number, name] of rtf.matchAll(/\{\\s(\d+)\\[^{};]*?\s([^\\{};]+);\}/g)) {
    const title = { title: 1, subtitle: 2 }[name!.toLowerCase()];
    const level = title ?? /^heading (\d)$/i.exec(name!)?.[1];
    if (level) styles.set(Number(number), { level: Number(level), isTitle: !!title });
  }
  return styles;
}

const token = /([{}])|\\([a-z]+)(-?\d+)? ?|\\'([0-9a-f]{2})|\\(\r\n|[\s\S])|([^{}\\\r\n]+)|[\r\n]+/gi;

/** Makes HTML of a Rich Text document, which is given as text with one character for each byte. */
export function rtfToHtml(rtf: string): string {
  if (!/^\s*\{\\rtf/.test(rtf)) throw new Error('Die Datei ist kein RTF-Dokument.');
  const notes = new Notes();
  // Every change of the font in the text looks like the beginning of an entry, so the search gives up soon.
  const fonts = new Map<number, Font>();
  for (const [, font, charset, name] of rtf.matchAll(/\\f(\d+)[^;{}]{0,100}?\\fcharset(\d+)(?:\\\w+)* ?([^;{}\\]{0,60})/g))
    fonts.set(Number(font), { name: name!, charset: charsets[charset!], isSymbol: charset === '2' });
  const reader = new RtfReader(notes, fonts, headingStyles(rtf), initialsIn(rtf));
  token.lastIndex = 0;
  for (let found = token.exec(rtf); found; found = token.exec(rtf)) {
    const [, brace, word, number, byte, sign, text] = found;
    if (word === 'bin') token.lastIndex += Number(number) || 0;
    else if (brace) reader.brace(brace);
    else if (word) reader.word(word, number === undefined ? null : Number(number));
    else if (byte) reader.byte(Number.parseInt(byte, 16));
    else if (sign) reader.sign(sign);
    else if (text) reader.bytesOf(text);
  }
  return settle(reader.take()) + notes.list();
}

const isLeftOut = ({ tags }: State) => tags.has('deleted') || tags.has('hidden');

class RtfReader {
  #flow = newFlow();
  /** The flows around it. */
  #outer: { depth: number; flow: Flow; isNote: boolean }[] = [];
  #bytes: number[] = [];
  #skip = 0;
  #decoder = new TextDecoder('windows-1252');
  #usualFont = 0;
  #state: State = { tags: new Set(), substitutes: 1, target: 'text' };
  #states: State[] = [];
  /** Whether the present section begins a page, and whether its first paragraph still has to say so. */
  #section = { beginsPage: true, isNew: false };
  #picture = '';
  /** The group's first word may say that whoever does not know it passes over it. */
  #isOptional = false;
  #isGroupNew = false;

  constructor(
    private readonly notes: Notes,
    private readonly fonts: ReadonlyMap<number, Font>,
    private readonly headings: ReadonlyMap<number, HeadingStyle>,
    private readonly initials: number,
  ) {}

  brace(brace: string) {
    this.#flush();
    this.#skip = 0;
    this.#isOptional = false;
    this.#isGroupNew = brace === '{';
    if (brace === '{') {
      this.#states.push(this.#state);
      this.#state = { ...this.#state };
      return;
    }
    const { target } = this.#state;
    this.#state = this.#states.pop() ?? this.#state;
    if (target === 'picture' && this.#state.target !== 'picture') this.#endPicture();
    if (this.#outer.at(-1)?.depth === this.#states.length) this.#endInner();
  }

  word(word: string, value: number | null) {
    this.#flush();
    const isOptional = this.#isOptional;
    this.#isOptional = false;
    this.#isGroupNew = false;
    if (this.#state.target === 'nothing') return;
    if (ignored.test(word) || (isOptional && !welcome.test(word))) {
      this.#state.target = 'nothing';
    } else if (word === 'pict') {
      this.#state.target = 'picture';
      this.#picture = '';
    } else if (word === 'listtext' || word === 'pntext') {
      this.#state.target = 'list sign';
      this.#flow.listSign = '';
    } else if (word === 'footnote' || word === 'shptxt') {
      if (isLeftOut(this.#state)) this.#state.target = 'nothing';
      else this.#beginInner(word === 'footnote');
    } else if (this.#state.target === 'text') {
      this.#format(word, value);
    } else if (this.#state.target === 'list sign') {
      if (!this.#unicode(word, value) && signs[word]) this.#add(signs[word]);
    }
  }

  #format(word: string, value: number | null) {
    if (this.#unicode(word, value)) return;
    if (signs[word]) return this.#add(signs[word]);
    const tag = tagWords[word] ?? (/^ul(?!c)/.test(word) ? 'u' : undefined);
    if (tag) return this.#setTag(tag, value !== 0 && word !== 'ulnone');
    if (paragraphWord.test(word)) {
      this.#flow.paragraph = { ...this.#flow.paragraph, [word]: value ?? 1 };
      return;
    }
    switch (word) {
      case 'plain':
        this.#state.tags = new Set();
        this.#state.font = this.fonts.get(this.#usualFont);
        break;
      case 'deff':
        this.#usualFont = value ?? 0;
        break;
      case 'cs':
        this.#setTag('initial', value === this.initials);
        break;
      case 'nosupersub':
        this.#setTag('sup', false);
        this.#setTag('sub', false);
        break;
      case 'pard':
        this.#flow.paragraph = {};
        break;
      case 'ql':
      case 'qj':
      case 'qc':
      case 'qr':
        this.#flow.paragraph = { ...this.#flow.paragraph, align: alignments[word] };
        break;
      case 'line':
        this.#flow.line += '<br>';
        break;
      case 'sectd':
        this.#section.beginsPage = true;
        break;
      case 'sbknone':
      case 'sbkcol':
        this.#section.beginsPage = false;
        break;
      case 'sect':
        this.#endParagraph();
        this.#section.isNew = true;
        break;
      case 'par':
      case 'cell':
      case 'nestcell':
        // Without its end a paragraph goes on in the next one.
        if (!this.#state.tags.has('deleted')) this.#endParagraph();
        break;
      case 'page':
        this.#flow.line += pageBreak;
        break;
      case 'f':
        this.#state.font = this.fonts.get(value ?? 0);
        break;
      case 'uc':
        this.#state.substitutes = value ?? 1;
        break;
      case 'ansicpg':
        try {
          this.#decoder = new TextDecoder(`windows-${value}`);
        } catch {}
        break;
      case 'mac':
        this.#decoder = new TextDecoder('macintosh');
    }
  }

  /** A sign by its Unicode number. What follows for older readers is passed over. */
  #unicode(word: string, value: number | null): boolean {
    if (word !== 'u' || value === null) return false;
    this.#add(String.fromCharCode(value & 0xffff));
    this.#skip = this.#state.substitutes;
    return true;
  }

  #setTag(tag: string, on: boolean) {
    const tags = new Set(this.#state.tags);
    if (on) tags.add(tag);
    else tags.delete(tag);
    this.#state.tags = tags;
  }

  byte(value: number) {
    if (this.#skip) this.#skip--;
    else this.#bytes.push(value);
  }

  bytesOf(text: string) {
    if (this.#state.target === 'picture') {
      this.#picture += text;
      return;
    }
    for (let index = 0; index < text.length; index++) this.byte(text.charCodeAt(index));
  }

  sign(sign: string) {
    if (sign === '*') this.#isOptional = this.#isGroupNew;
    else if (/[\r\n]/.test(sign)) this.word('par', null);
    else if (this.#skip) this.#skip--;
    else if (signs[sign]) {
      this.#flush();
      this.#add(signs[sign]);
    }
  }

  #flush() {
    if (!this.#bytes.length) return;
    const { font } = this.#state;
    const bytes = this.#bytes;
    this.#bytes = [];
    if (font?.isSymbol) return this.#add(bytes.map(byte => ornament(font.name, byte) ?? '').join(''));
    this.#add((font?.charset ? new TextDecoder(font.charset) : this.#decoder).decode(Uint8Array.from(bytes)));
  }

  #add(text: string) {
    const { target, tags } = this.#state;
    if (target === 'list sign') this.#flow.listSign += text;
    if (target !== 'text') return;
    this.#flow.hasDeleted ||= tags.has('deleted') && /\p{L}/u.test(text);
    if (isLeftOut(this.#state)) return;
    const signs = readableSigns(text, this.#state.font?.name);
    const letters = inFont(escapeXml(signs), this.#state.font?.name);
    this.#flow.line += [...tags].reduce((inner, tag) => (tag === 'initial' ? asInitial(inner) : `<${tag}>${inner}</${tag}>`), letters);
  }

  #endPicture() {
    const hex = this.#picture.replace(/[^0-9a-f]/gi, '');
    const bytes = new Uint8Array(hex.length >> 1);
    for (let index = 0; index < bytes.length; index++) bytes[index] = Number.parseInt(hex.slice(index * 2, index * 2 + 2), 16);
    if (bytes.length) this.#flow.line += `<img src="${pictureAddress(bytes) ?? ''}">`;
    this.#picture = '';
  }

  #beginInner(isNote: boolean) {
    this.#outer.push({ depth: this.#states.length - 1, flow: this.#flow, isNote });
    this.#flow = newFlow();
    Object.assign(this.#state, { tags: new Set(), target: 'text' });
  }

  #endInner() {
    const inner = this.take();
    const { flow, isNote } = this.#outer.pop()!;
    this.#flow = flow;
    if (isNote) flow.line += this.notes.add(inner);
    else flow.html += inner;
  }

  #endParagraph() {
    this.#flush();
    const { html, line, listSign, paragraph, lists, hasDeleted } = this.#flow;
    this.#flow = { ...newFlow(), html, paragraph, lists };
    if (hasDeleted && !line) return;
    const { s = 0, outlinelevel = 9, align = 0, sb = 0, li = 0, ri = 0, fi = 0, pagebb, ilvl = 0, brdrb, brdrl, brdrt, box } = paragraph;
    const style = this.headings.get(s);
    const heading = outlinelevel < 6 ? outlinelevel + 1 : (style?.level ?? 0);
    const sign = listSign.trim();
    const isItem = !!sign && !heading;
    const isCounted = isListNumber(sign);
    const label = heading && /[\p{L}\d]/u.test(sign) ? escapeXml(sign) : '';
    const text = writeParagraph(withLabel(label, line), {
      heading,
      isTitle: !!style?.isTitle && outlinelevel > 5,
      isRunning: !isItem,
      align: ['', 'center', 'right'][align],
      beginsPage: !!pagebb,
      beginsSection: this.#beginsSection(),
      space: sb / 20,
      margins: [li / 20, ri / 20, fi / 20],
      line: brdrb && !(brdrl || brdrt || box) ? 'shared' : 'none',
    });
    const list = isItem ? lists.until(isCounted ? 'ol' : 'ul', ilvl) + labelledItem(isCounted ? sign : '') : lists.until();
    this.#flow.html += list + text;
  }

  /** Whether the present paragraph is the first of a section that begins a page. Notes and text boxes have no sections. */
  #beginsSection(): boolean {
    if (!this.#section.isNew || this.#outer.length) return false;
    this.#section.isNew = false;
    return this.#section.beginsPage;
  }

  /** Everything read so far. */
  take(): string {
    this.#flush();
    if (this.#flow.line || this.#flow.listSign) this.#endParagraph();
    return this.#flow.html + this.#flow.lists.until();
  }
}
