import type { DivideWords } from '../../typesetting/published';
import { xml } from './xml';

const declaration = '<?xml version="1.0" encoding="utf-8"?>\n';

export interface EpubBook {
  /** With its scheme. */
  id: string;
  title: string;
  subtitle: string;
  author: string;
  publisher: string;
  modified: Date;
  /** The first-line indent of its paragraphs in millimetres. */
  indentMm: number;
}

export interface ManifestItem {
  id: string;
  href: string;
  type: string;
  properties?: string;
}

export const container =
  '<?xml version="1.0" encoding="UTF-8"?>\n<container version="1.0" xmlns="urn:oasis:names:tc:opendocument:xmlns:container"><rootfiles>' +
  '<rootfile full-path="OEBPS/content.opf" media-type="application/oebps-package+xml"/></rootfiles></container>';

/** One page of the book. */
export function xhtmlPage(title: string, body: string, bodyClass = ''): string {
  return (
    `${declaration}<!DOCTYPE html>\n<html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops" lang="de" xml:lang="de">` +
    `<head><title>${xml(title)}</title><link rel="stylesheet" type="text/css" href="style.css"/></head>\n` +
    `<body${bodyClass && ` class="${bodyClass}"`}>\n${body}\n</body></html>`
  );
}

export const coverPage = (file: string, title: string) =>
  xhtmlPage('Cover', `<div><img src="${file}" alt="Cover von ${xml(title)}"/></div>`, 'cover-page');

export const titlePage = ({ title, subtitle, author }: EpubBook, divideWords: DivideWords) =>
  xhtmlPage(
    title,
    `<section class="title-page"><h1>${divideWords(xml(title))}</h1>${subtitle && `<p class="subtitle">${xml(subtitle)}</p>`}<p class="author">${xml(author)}</p></section>`,
  );

export interface ContentsEntry {
  title: string;
  file: string;
}

export function navigation(chapters: readonly ContentsEntry[]): string {
  const items = chapters.map(({ title, file }) => `<li><a href="${file}">${xml(title)}</a></li>`);
  return xhtmlPage('Inhaltsverzeichnis', `<nav epub:type="toc" id="toc"><h2>Inhaltsverzeichnis</h2><ol>${items.join('')}</ol></nav>`);
}

/** The table of contents for older readers. */
export function ncx({ id, title, author }: EpubBook, chapters: readonly ContentsEntry[]): string {
  const meta = { uid: id, depth: '1', totalPageCount: '0', maxPageNumber: '0' };
  const points = chapters.map(
    (entry, index) =>
      `<navPoint id="navpoint-${index + 1}" playOrder="${index + 1}"><navLabel><text>${xml(entry.title)}</text></navLabel>` +
      `<content src="${entry.file}"/></navPoint>`,
  );
  return (
    '<?xml version="1.0" encoding="UTF-8"?>\n<ncx xmlns="http://www.daisy.org/z3986/2005/ncx/" version="2005-1"><head>' +
    Object.entries(meta)
      .map(([name, value]) => `<meta name="dtb:${name}" content="${xml(value)}"/>`)
      .join('') +
    `</head><docTitle><text>${xml(title)}</text></docTitle><docAuthor><text>${xml(author)}</text></docAuthor>` +
    `<navMap>${points.join('')}</navMap></ncx>`
  );
}

/** What shops have to say about who can read a book: it is text with pictures, and nothing in it flashes or moves. */
const accessibility = [
  ['accessMode', 'textual'],
  ['accessMode', 'visual'],
  ['accessModeSufficient', 'textual'],
  ['accessibilityFeature', 'tableOfContents'],
  ['accessibilityFeature', 'readingOrder'],
  ['accessibilityFeature', 'structuralNavigation'],
  ['accessibilityHazard', 'none'],
].map(([property, value]) => `<meta property="schema:${property}">${value}</meta>`);

export function packageDocument(book: EpubBook, items: readonly ManifestItem[], spine: readonly string[]): string {
  const hasCover = items.some(item => item.id === 'cover-image');
  const manifest = items.map(
    ({ id, href, type, properties }) =>
      `<item id="${id}" href="${href}" media-type="${type}"${properties ? ` properties="${properties}"` : ''}/>`,
  );
  const metadata = [
    `<dc:identifier id="BookID">${xml(book.id)}</dc:identifier>`,
    `<dc:title id="BookTitle">${xml(book.title)}</dc:title>`,
    book.subtitle && '<meta refines="#BookTitle" property="title-type">main</meta>',
    `<dc:creator>${xml(book.author)}</dc:creator>`,
    '<dc:language>de</dc:language>',
    `<dc:publisher>${xml(book.publisher)}</dc:publisher>`,
    ...accessibility,
    hasCover && '<meta name="cover" content="cover-image"/>',
    `<meta property="dcterms:modified">${book.modified.toISOString().replace(/\.\d+Z$/, 'Z')}</meta>`,
  ].filter(Boolean);
  const references = spine.map(id => `<itemref idref="${id}"${id === 'coverpage' ? ' linear="yes"' : ''}/>`);
  return (
    '<?xml version="1.0" encoding="UTF-8"?>\n<package xmlns="http://www.idpf.org/2007/opf" version="3.0" unique-identifier="BookID" xml:lang="de">\n' +
    `<metadata xmlns:dc="http://purl.org/dc/elements/1.1/">\n${metadata.join('\n')}\n</metadata>\n` +
    `<manifest>\n${manifest.join('\n')}\n</manifest>\n<spine toc="ncx">\n${references.join('\n')}\n</spine>\n</package>`
  );
}

const lettersMm = 4.2;
/** An indent beside the letters as large as in print. */
export const indentInEms = (millimetres: number) => `${Number((millimetres / lettersMm).toFixed(1))}em`;

export const styleSheet = ({ indentMm }: EpubBook) => `html,body{margin:0;padding:0;}
body{font-family:serif;line-height:1.55;margin:5%;overflow-wrap:break-word;}
h1,h2,h3{text-align:center;line-height:1.25;margin:1.8em 0 1em;}
h1{font-size:1.8em;}
h2{font-size:1.45em;}
h3{font-size:1.2em;}
h1+h1,h1+h2,h1+h3,h2+h1,h2+h2,h2+h3,h3+h1,h3+h2,h3+h3{margin-top:0;}
p{margin:0 0 .45em;text-indent:${indentInEms(indentMm)};}
h1+p,h2+p,h3+p,.no-indent,.scene-divider+p,.new-page>p,blockquote p{text-indent:0;}
p.entry{margin-left:2em;text-indent:-2em;}
p .drop-cap{float:left;font-family:Georgia,serif;font-size:3.15em;line-height:.82;font-weight:800;margin:.07em .1em 0 0;text-transform:uppercase;white-space:nowrap;letter-spacing:-.035em;}
[style*="center"] .drop-cap,[style*="right"] .drop-cap{float:none;margin:0;font:inherit;letter-spacing:inherit;text-transform:none;}
blockquote{margin:1em 1.6em;font-style:italic;}
em,i{font-style:italic;}
strong,b{font-weight:bold;}
sup,sub{line-height:0;}
.with-number{white-space:nowrap;}
img{display:block;max-width:100%;max-height:90vh;height:auto;margin:1em auto;object-fit:contain;}
.captioned{max-height:75vh;page-break-after:avoid;break-after:avoid;}
pre{white-space:pre-wrap;}
.new-page{margin-top:3em;page-break-before:always;break-before:page;}
.long-word{display:inline-block;max-width:100%;}
.text-box{margin:1em 0;padding:.6em .8em;border:1px solid;text-indent:0;}
.scene-divider{display:flex;align-items:center;gap:14px;text-align:center;text-indent:0;margin:1.6em 0;letter-spacing:.2em;}
.scene-divider::before,.scene-divider::after{content:"";flex:1 1 auto;height:2px;background:currentColor;opacity:.35;}
.title-page{display:flex;min-height:80vh;flex-direction:column;justify-content:center;text-align:center;}
.title-page h1,.title-page p{text-align:center;}
.title-page h1{margin:.3em 0;}
.title-page .subtitle{font-size:1.15em;margin:.4em 0 1.8em;text-indent:0;}
.title-page .author{font-size:1.05em;margin-top:2em;text-indent:0;}
.cover-page{margin:0;padding:0;text-align:center;}
.cover-page img{max-height:95vh;max-width:100%;margin:0 auto;}
nav ol{padding-left:1.5em;}
nav li{margin:.45em 0;}
li p,p[style*="center"],p[style*="right"]{text-indent:0;}
`;
