import { strFromU8, type Unzipped } from 'fflate';
import mammoth from 'mammoth';
import { standIn } from '../../lib/stand-ins';
import { packNow } from '../archive-now';
import { fromBase64 } from '../bytes';
import { pictureAddress } from '../pictures';
import { DocxNumbering } from './docx-numbering';
import { restorePageBreaks } from './docx-page-breaks';
import { DocxParagraphs } from './docx-paragraphs';
import { DocxStyles, propertiesIn } from './docx-styles';
import { pageBreak, pictureWidth, settle } from './looks';
import { type ConvertedDocument, remarksOn } from './remarks';

/** What the converter passes over together with its text, and what it reads in its place. */
const passedOver: [pattern: RegExp, instead: string][] = [
  [/<w:(?:bookmarkStart|tblStyle)\b[^>]*>/g, ''],
  [/<(\/?)w:(?:fldSimple|dir|bdo|rubyBase)\b[^>]*>/g, '<$1w:smartTag>'],
  [/<w:cr\b[^>]*>/g, '<w:br/>'],
  [/<w:ptab\b[^>]*>/g, '<w:tab/>'],
  [/<(\/?)v:(?:oval|arc|curve|polyline|line)\b/g, '<$1v:rect'],
  // A table of contents, with the page numbers of another layout.
  [/<w:sdt>\s*<w:sdtPr>(?:(?!<\/w:sdtPr>)[\s\S])*?<w:docPartGallery w:val="Table of Contents"[\s\S]*?<\/w:sdt>/g, ''],
  // How something was formatted before a change.
  [/<w:((?:[rp]|sect)PrChange)\b[\s\S]*?<\/w:\1>/g, ''],
  [/<m:den>/g, '<m:r><m:t>/</m:t></m:r>'],
  [/<m:rad>/g, '<m:r><m:t>√</m:t></m:r>'],
  // The reading above a word, and the layout of formulas: their words and signs stay.
  [/<w:(rt|rubyPr)>[\s\S]*?<\/w:\1>|<\/?w:ruby>|<\/?m:(?![tr]\b)[^>]*>/g, ''],
  [/<(\/?)m:([tr])\b[^>]*>/g, '<$1w:$2>'],
  [/<w:(p|[pr]Pr|sectPr)(\s[^>]*)?\/>/g, '<w:$1$2></w:$1>'],
];

/** Raised and lowered parts of formulas, "x²", say so at their text. */
const raiseFormulas = (xml: string) =>
  xml.replace(/<m:(su[bp])>[\s\S]*?<\/m:\1>/g, (part, place) =>
    part.replace(/<m:r\b[^>]*>/g, `$&<w:rPr><w:vertAlign w:val="${place === 'sup' ? 'super' : 'sub'}script"/></w:rPr>`),
  );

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

/** The converter keeps no size of a picture, but its description. On the way through it, that begins with the width in per cent. */
function measurePictures(xml: string): string {
  const page = propertiesIn(/<w:sectPr\b[\s\S]*?<\/w:sectPr>/.exec(xml)?.[0]);
  const points = (name: string) => Number(page[name] ?? 0) / 20;
  const textWidth = points('pgSz.w') - points('pgMar.left') - points('pgMar.right');
  const textHeight = points('pgSz.h') - points('pgMar.top') - points('pgMar.bottom');
  const picture = /(<wp:extent\b[^>]*?\scx="(\d+)"(?:(?!<wp:extent\b)[\s\S])*?<wp:docPr\b)([^>]*)/g;
  return xml.replace(picture, (_, head, width, attributes) => {
    // One that leaves no room for a line below it is as large as its page allows, however narrow it is.
    const isPageHigh = Number(/\scy="(\d+)"/.exec(head)?.[1]) / 12_700 > textHeight - 30;
    // For a title or caption the studio makes one smaller, and names its usual width. An editor may have chosen another since.
    const [, written, usual] = /\sname="[^"]* \((\d+) px, (\d+) %\)"/.exec(attributes) ?? [];
    const isAsWritten = Math.abs(Number(width) / 9525 - Number(written)) < 1;
    const percent = isAsWritten ? usual : isPageHigh ? 100 : pictureWidth(Number(width) / 12_700, textWidth);
    const about = /\sdescr="([^"]+)"/.exec(attributes) ?? /\stitle="([^"]+)"/.exec(attributes);
    return `${head} descr="${percent ?? ''}|${about?.[1] ?? ''}"${attributes.replace(/\sdescr="[^"]*"/, '')}`;
  });
}

function partOf(entries: Unzipped, part: string): string {
  // Some programs number the files of a document.
  const name = Object.keys(entries).find(name => new RegExp(`^word/${part}\\d*\\.xml$`).test(name)) ?? '';
  return strFromU8(entries[name] ?? new Uint8Array());
}

const textPart = /^word\/(document|footnotes|endnotes)\d*\.xml$/;

/** Makes HTML of a Word document. */
export async function docxToHtml(entries: Unzipped): Promise<ConvertedDocument> {
  const styles = new DocxStyles(partOf(entries, 'styles'));
  const paragraphs = new DocxParagraphs(styles, new DocxNumbering(partOf(entries, 'numbering'), styles));
  let source = '';
  const readable = (name: string) => {
    // The converter would hold each picture several times. It gets their names.
    if (!textPart.test(name)) return /\.(xml|rels)$/i.test(name) ? entries[name]! : name;
    const xml = strFromU8(entries[name]!);
    source += xml;
    const relations = strFromU8(entries[`${name.replace('word/', 'word/_rels/')}.rels`] ?? new Uint8Array());
    // For a picture or an address that is missing the converter would refuse the whole document.
    const present = xml.replace(/ r:(?:embed|id)="([^"]+)"/g, (found, id) => (relations.includes(`"${id}"`) ? found : ''));
    const renewed = raiseFormulas(measurePictures(restorePageBreaks(present).replace(oldPicture, renewPicture)));
    return paragraphs.mark(passedOver.reduce((text, [pattern, instead]) => text.replace(pattern, instead), renewed));
  };
  const file = packNow(Object.keys(entries).map(name => ({ name, content: readable(name), stored: true }))).buffer;
  const pictures: string[] = [];
  const options = {
    styleMap: [...paragraphs.styleMap(), "br[type='page'] => img.page-break", "br[type='column'] => br"],
    includeDefaultStyleMap: false,
    ignoreEmptyParagraphs: false,
    convertImage: mammoth.images.imgElement(async image => {
      const name = await image.readAsBase64String().then(
        text => strFromU8(fromBase64(text)!),
        () => '',
      );
      const address = entries[name] && pictureAddress(entries[name]);
      const [, percent, alt = ''] = /^(\d*)\|(.*)/s.exec((image as { altText?: string }).altText ?? '') ?? [];
      return { src: address ? standIn(pictures.push(address) - 1) : '', alt, ...(percent && { style: `width:${percent}%` }) };
    }),
  };
  // The converter's builds for the browser and for Node.js ask for different names.
  const { value } = await mammoth
    .convertToHtml({ arrayBuffer: file, buffer: file } as { arrayBuffer: ArrayBuffer }, options)
    .catch(cause => {
      throw new Error('Das Word-Dokument ist beschädigt und lässt sich nicht lesen.', { cause });
    });
  const html = value
    .replace(/<br \/>/g, '<br>')
    .replace(/<img class="page-break" \/>/g, pageBreak)
    // On paper a box of a form is a sign of the text.
    .replace(/<input type="checkbox"( checked="checked")? \/>/g, (_, checked) => (checked ? '☒' : '☐'))
    // A link is underlined anyway.
    .replace(/<a href="[^#][^>]*>.*?<\/a>/gs, link => link.replace(/<\/?u>/g, ''))
    // The ways back from the notes are no part of them.
    .replace(/ <a href="#(foot|end)note-ref-[^>]*>↑<\/a>/g, '');
  return { html: settle(paragraphs.restore(html)), pictures, remarks: remarksOn('docx', source) };
}
