import { strFromU8, type Unzipped } from 'fflate';
import mammoth from 'mammoth';
import { standIn } from '../../lib/stand-ins';
import { openNow, packNow } from '../archive-now';
import { fromBase64 } from '../bytes';
import { isMonospaced, monospaced } from '../columns';
import { pictureAddress } from '../pictures';
import { spellOutParagraphs } from './docx-paragraphs';
import { applyStyles, DocxStyles, plainInitial, valueIn } from './docx-styles';
import { initialStyle, pictureWidth, readableMarkup } from './looks';
import { type ConvertedDocument, remarksOn } from './remarks';
import { isSetIn } from './set-in';

const titleStyles = { title: 'h1', titel: 'h1', subtitle: 'h2', untertitel: 'h2' };

/** How styles of Word become elements; names are compared whatever their capitals. */
const styleMap = [
  "p[style-name='Heading 1'] => h1:fresh",
  "p[style-name='Heading 2'] => h2:fresh",
  "p[style-name='Heading 3'] => h3:fresh",
  ...Object.entries(titleStyles).flatMap(([name, tag]) => [
    `p.tkcenter[style-name='${name}'] => ${tag}.tk-center[data-tk-title-line='1']:fresh`,
    `p.tkright[style-name='${name}'] => ${tag}.tk-right[data-tk-title-line='1']:fresh`,
    `p[style-name='${name}'] => ${tag}[data-tk-title-line='1']:fresh`,
  ]),
  "p[style-name='Szenentrenner'] => div.scene-divider:fresh",
  "p[style-name='Tintenkate Linie'] => hr:fresh",
  'p.tkcenter => p.tk-center:fresh',
  'p.tkright => p.tk-right:fresh',
  "p.tksetin => p[data-set-in='1']:fresh",
  'p.tkscene => div.scene-divider:fresh',
  "p.tkblank => div[data-intentional-blank='1']:fresh",
  'p.tkquote => blockquote > p:fresh',
  'p.tkquotecenter => blockquote > p.tk-center:fresh',
  'p.tkquoteright => blockquote > p.tk-right:fresh',
  `r[style-name='${initialStyle}'] => span.drop-cap`,
  `r.${plainInitial} => span.drop-cap`,
  `r.tkmono => span[style='${monospaced}']`,
  'b => b',
  'i => i',
  'u => u',
  'strike => s',
  // The only empty element that may stand inside a paragraph.
  "br[type='page'] => img.tk-page-break",
  "br[type='column'] => img.tk-break-before",
];

interface DocumentElement {
  type: string;
  styleId?: string | null;
  alignment?: string | null;
  styleName?: string | null;
  font?: string | null;
  numbering?: unknown;
  indent?: { start?: string | null; end?: string | null; firstLine?: string | null; hanging?: string | null };
  checked?: boolean;
  value?: string;
  children?: DocumentElement[];
}

function isBetweenMargins({ styleId, indent = {} }: DocumentElement, styles: DocxStyles): boolean {
  const points = (own: string | null | undefined, side: string) => Number(own ?? styles.value(styleId, 'ind', side) ?? 0) / 20;
  return isSetIn(points(indent.start, 'left'), points(indent.end, 'right'), -points(indent.hanging, 'hanging'));
}

/**
 * The converter knows headings by the names of their styles, and passes over alignment. Authors' own styles for headings get the usual
 * names, and plain paragraphs keep their alignment by a style of their own, as equally wide letters do. `font` is that of the paragraph.
 */
function nameStyles(element: DocumentElement, styles: DocxStyles, font = '') {
  // On paper a box of a form is a sign of the text.
  if (element.type === 'checkbox') Object.assign(element, { type: 'text', value: element.checked ? '☒' : '☐' });
  if (element.type === 'paragraph') {
    const { styleId, numbering, alignment } = element;
    font = styles.value(styleId, 'rFonts', 'ascii') ?? '';
    const level = styles.headingLevel(styleId);
    const alignOf = (value = '') => (/^(right|end)$/.test(value) ? 'right' : value === 'center' ? value : '');
    const align = alignOf(alignment ?? styles.value(styleId, 'jc'));
    if (level) element.styleName = `Heading ${level}`;
    else if (styles.isQuotation(styleId)) {
      Object.assign(element, { styleId: numbering ? null : `tkquote${alignOf(alignment ?? '')}`, styleName: null });
    } else if (!numbering && !styles.hasMeaning(styleId) && align) {
      Object.assign(element, { styleId: `tk${align}`, styleName: null });
    } else if (align && (element.styleName ?? '').toLowerCase() in titleStyles) {
      element.styleId = `tk${align}`;
    } else if (!numbering && !styles.hasMeaning(styleId) && !styles.isFrontMatter(styleId) && isBetweenMargins(element, styles)) {
      Object.assign(element, { styleId: 'tksetin', styleName: null });
    }
  }
  const isInitial = element.styleId === plainInitial || element.styleName === initialStyle;
  if (element.type === 'run' && !isInitial && isMonospaced(element.font ?? font)) {
    Object.assign(element, { styleId: 'tkmono', styleName: null });
  }
  for (const child of element.children ?? []) nameStyles(child, styles, font);
}

const ornaments = (run: string) => readableMarkup(run, /<w:rFonts [^>]*?w:(?:ascii|hAnsi)="([^"]*)"/.exec(run)?.[1]);

/** What the converter passes over together with its text, and what it reads in its place. */
const passedOver: [pattern: RegExp, instead: string | ((found: string) => string)][] = [
  [/<(\/?)w:(?:fldSimple|dir|bdo|rubyBase)\b[^>]*>/g, '<$1w:smartTag>'],
  [/<w:cr\b[^>]*>/g, '<w:br/>'],
  [/<w:ptab\b[^>]*>/g, '<w:tab/>'],
  [/<(\/?)v:(?:oval|arc|curve|polyline|line)\b/g, '<$1v:rect'],
  // A table of contents, with the page numbers of another layout.
  [/<w:sdt>\s*<w:sdtPr>(?:(?!<\/w:sdtPr>)[\s\S])*?<w:docPartGallery w:val="Table of Contents"[\s\S]*?<\/w:sdt>/g, ''],
  // Ornaments in the text itself.
  [/<w:r(?=[\s>])(?:(?!<\/w:r>)[\s\S])*?[\uf020-\uf0ff](?:(?!<\/w:r>)[\s\S])*<\/w:r>/g, ornaments],
  // A paragraph that was moved away has lost its end, like a deleted one.
  [/<w:moveFrom(\s[^>]*)(?:\/>|><\/w:moveFrom>)/g, '<w:del$1/>'],
  // How something was formatted before a change.
  [/<w:((?:[rp]|sect)PrChange)\b[\s\S]*?<\/w:\1>/g, ''],
  [/<m:den>/g, '<m:r><m:t>/</m:t></m:r>'],
  [/<m:rad>/g, '<m:r><m:t>√</m:t></m:r>'],
  // The reading above a word, and the layout of formulas: their words and signs stay.
  [/<w:(rt|rubyPr)>[\s\S]*?<\/w:\1>|<\/?w:ruby>|<\/?m:(?![tr]\b)[^>]*>/g, ''],
  [/<(\/?)m:([tr])\b[^>]*>/g, '<$1w:$2>'],
];

/** Raised and lowered parts of formulas, "x²", say so at their text. */
const raiseFormulas = (xml: string) =>
  xml.replace(/<m:(su[bp])>[\s\S]*?<\/m:\1>/g, (part, place) =>
    part.replace(/<m:r\b[^>]*>/g, `$&<w:rPr><w:vertAlign w:val="${place === 'sup' ? 'super' : 'sub'}script"/></w:rPr>`),
  );

/**
 * The ground of letters. The converter knows only markers, and these by their names. A dark one stays behind, as the light colour of the
 * letters on it does.
 */
const marker = /<w:shd\b[^>]*\sw:fill="(?!FFFFFF|(?:[0-8].){3})([\dA-F]{6})"[^>]*>/gi;
const markerStyle = (colour: string) => `highlight[color='${colour}'] => span[style='background-color:#${colour}']`;

const textOf = (entries: Unzipped, name: string) => strFromU8(entries[name] ?? new Uint8Array());
const textParts = (entries: Unzipped) => Object.keys(entries).filter(name => /^word\/(document|footnotes|endnotes)\d*\.xml$/.test(name));

/**
 * The document with everything in it that holds text in a form that the converter reads. Of its pictures it gets the names: it would
 * hold each of them several times.
 */
function readable(entries: Unzipped, styles: DocxStyles): ArrayBuffer {
  const textIn = new Map(
    textParts(entries).map(name => [name, spellOut(textOf(entries, name), styles, textOf(entries, 'word/numbering.xml'))]),
  );
  const contentOf = (name: string) => textIn.get(name) ?? (/\.(xml|rels)$/i.test(name) ? entries[name]! : name);
  return packNow(Object.keys(entries).map(name => ({ name, content: contentOf(name), stored: true }))).buffer;
}

const drawingMl = 'http://schemas.openxmlformats.org/drawingml/2006';
/** A picture in a document that was made before 2007, in whatever Word has saved it since. */
const oldPicture = new RegExp(
  '<w:pict\\b[^>]*>(?:(?!</w:pict>|<w:txbxContent|<v:group)[\\s\\S])*?<v:shape\\s[^>]*[";]width:([\\d.]+)pt;height:([\\d.]+)pt[^>]*>\\s*' +
    '<v:imagedata\\s[^>]*?r:id="([^"]*)"(?:[^>]*?o:title="([^"]*)")?[^>]*>(?:(?!<v:shape\\s|<w:txbxContent)[\\s\\S])*?</w:pict>',
  'g',
);

/** Writes it as in newer documents, where the converter also reads its place in the text and its description. */
function renewPicture(_: string, width: string, height: string, id: string, title = ''): string {
  const emus = (points: string) => Math.round(Number(points) * 12_700);
  return (
    `<w:drawing><wp:inline xmlns:wp="${drawingMl}/wordprocessingDrawing"><wp:extent cx="${emus(width)}" cy="${emus(height)}"/>` +
    `<wp:docPr descr="${title}"/><a:graphic xmlns:a="${drawingMl}/main"><a:graphicData><pic:pic xmlns:pic="${drawingMl}/picture">` +
    `<pic:blipFill><a:blip r:embed="${id}"/></pic:blipFill></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing>`
  );
}

/** The converter keeps no size of a picture, but its description. On the way through it, that begins with the width. */
function measurePictures(xml: string): string {
  const twentieths = (name: string, attribute: string) => Number(valueIn(xml, name, attribute) ?? 0);
  const textWidth = (twentieths('pgSz', 'w') - twentieths('pgMar', 'left') - twentieths('pgMar', 'right')) / 20;
  const textHeight = (twentieths('pgSz', 'h') - twentieths('pgMar', 'top') - twentieths('pgMar', 'bottom')) / 20;
  const picture = /(<wp:extent\b[^>]*?\scx="(\d+)"(?:(?!<wp:extent\b)[\s\S])*?<wp:docPr\b)([^>]*)/g;
  return xml.replace(picture, (found, head, width, attributes) => {
    // One that leaves no room for a line below it is as large as its page allows, however narrow it is.
    const isPageHigh = Number(/\scy="(\d+)"/.exec(head)?.[1]) / 12_700 > textHeight - 30;
    // For a title or caption the studio makes one smaller, and names its usual width. An editor may have chosen another since.
    const [, written, usual] = /\sname="[^"]* \((\d+) px, (\d+) %\)"/.exec(attributes) ?? [];
    const isAsWritten = Math.abs(Number(width) / 9525 - Number(written)) < 1;
    const seen = isPageHigh ? textWidth : Number(width) / 12_700;
    const percent = pictureWidth(isAsWritten ? (textWidth * Number(usual)) / 100 : seen, textWidth);
    const about = /\sdescr="([^"]+)"/.exec(attributes) ?? /\stitle="([^"]+)"/.exec(attributes);
    const others = attributes.replace(/\sdescr="[^"]*"/, '');
    return percent ? `${head} descr="tkwidth-${percent} ${about?.[1] ?? ''}"${others}` : found;
  });
}

function spellOut(xml: string, styles: DocxStyles, numbering: string): string {
  const plain = passedOver.reduce(
    (text, [pattern, instead]) => text.replace(pattern, instead as string),
    raiseFormulas(measurePictures(xml.replace(oldPicture, renewPicture).replace(marker, '<w:highlight w:val="$1"/>'))),
  );
  return spellOutParagraphs(applyStyles(plain, styles), styles, numbering);
}

/** Makes HTML of a Word document. `step` is told what comes next. */
export async function docxToHtml(bytes: ArrayBuffer, step: (name: string) => void = () => {}): Promise<ConvertedDocument> {
  step('Lese Word-Dokument …');
  const entries = openNow(new Uint8Array(bytes));
  const styles = new DocxStyles(textOf(entries, 'word/styles.xml'));
  const source = textParts(entries)
    .map(name => textOf(entries, name))
    .join('');
  const remarks = remarksOn('docx', source);
  const colours = new Set(styles.isFromStudio ? Array.from(source.matchAll(marker), ([, colour]) => colour!) : []);
  const file = readable(entries, styles);
  const pictures: string[] = [];
  // The converter's builds for the browser and for Node.js ask for different names.
  const { value } = await mammoth.convertToHtml({ arrayBuffer: file, buffer: file } as { arrayBuffer: ArrayBuffer }, {
    styleMap: [...styleMap, ...Array.from(colours, markerStyle)],
    ignoreEmptyParagraphs: false,
    convertImage: mammoth.images.imgElement(async image => {
      const name = strFromU8(fromBase64(await image.readAsBase64String())!);
      const address = entries[name] && pictureAddress(entries[name]);
      return { src: address ? standIn(pictures.push(address) - 1) : '' };
    }),
    transformDocument(document: DocumentElement) {
      step('Übertrage Absätze und Formatierungen …');
      nameStyles(document, styles);
      return document;
    },
  });
  return { html: value, pictures, remarks };
}
