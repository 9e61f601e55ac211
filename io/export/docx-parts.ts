import type { PageMargins } from '../../frame/published';
import { mostCommon } from '../../lib/most-common';
import type { ArchiveEntry } from '../archive-now';
import { type Picture, pictureExtensions } from '../pictures';
import type { DocxNumbering } from './docx-body';
import { declaration } from './xml';

const package_ = 'http://schemas.openxmlformats.org/package/2006';
const office = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const word = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main';
const type = 'application/vnd.openxmlformats-officedocument.wordprocessingml';
export const docxType = `${type}.document`;

/** Page size and margins in millimetres. */
export interface DocxPage {
  width: number;
  height: number;
  margins: PageMargins;
}

const levels = Array.from({ length: 9 }, (_, level) => level);

/** The whole package of a Word document, in the order of its entries. */
export function docxEntries(
  body: string,
  page: DocxPage,
  pictures: ReadonlyMap<string, Picture>,
  lists: readonly DocxNumbering[],
): ArchiveEntry[] {
  const media = Array.from(pictures.values(), ({ type, bytes }, index) => ({
    type,
    bytes,
    file: `media/image${index + 1}.${pictureExtensions[type]}`,
  }));
  // The body names each link's address; the format wants them in a list of their own.
  const addresses: string[] = [];
  const text = body.replace(/(?<=<w:hyperlink r:id=")[^"]*/g, address => `rIdLink${addresses.push(address)}`);
  const types = new Set(media.map(({ type }) => type));
  const part = (name: string, content: string) => ({ name, content: declaration + content });
  const relationships = (list: string[]) => `<Relationships xmlns="${package_}/relationships">${list.join('')}</Relationships>`;
  const relationship = (id: string, kind: string, target: string, more = '') =>
    `<Relationship Id="${id}" Type="${office}/${kind}" Target="${target}"${more}/>`;
  const parts = [
    ['styles', styles(usualSize(body))],
    ['numbering', numbering(lists)],
    ['settings', settings],
  ] as const;
  return [
    ...media.map(({ file, bytes }) => ({ name: `word/${file}`, content: bytes, stored: true })),
    part(
      '[Content_Types].xml',
      `<Types xmlns="${package_}/content-types">` +
        '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
        '<Default Extension="xml" ContentType="application/xml"/>' +
        [...types].map(name => `<Default Extension="${pictureExtensions[name]}" ContentType="image/${name}"/>`).join('') +
        `<Override PartName="/word/document.xml" ContentType="${type}.document.main+xml"/>` +
        parts.map(([name]) => `<Override PartName="/word/${name}.xml" ContentType="${type}.${name}+xml"/>`).join('') +
        '</Types>',
    ),
    part('_rels/.rels', relationships([relationship('rId1', 'officeDocument', 'word/document.xml')])),
    part(
      'word/_rels/document.xml.rels',
      relationships([
        ...parts.map(([name]) => relationship(`rId-${name}`, name, `${name}.xml`)),
        ...media.map(({ file }, index) => relationship(`rIdImg${index + 1}`, 'image', file)),
        ...addresses.map((address, index) => relationship(`rIdLink${index + 1}`, 'hyperlink', address, ' TargetMode="External"')),
      ]),
    ),
    ...parts.map(([name, content]) => part(`word/${name}.xml`, content)),
    part(
      'word/document.xml',
      `<w:document xmlns:w="${word}" xmlns:r="${office}"><w:body>${text || '<w:p/>'}${section(page)}</w:body></w:document>`,
    ),
  ];
}

/** Else Word stretches a justified line also where the author has ended it, as "Liebe Mutter,". */
const settings = `<w:settings xmlns:w="${word}"><w:compat><w:doNotExpandShiftReturn/></w:compat></w:settings>`;

const twentieths = (mm: number) => Math.round((mm * 1440) / 25.4);

function section({ width, height, margins }: DocxPage): string {
  const side = (name: keyof PageMargins) => `w:${name}="${twentieths(margins[name])}"`;
  return (
    `<w:sectPr><w:pgSz w:w="${twentieths(width)}" w:h="${twentieths(height)}"${width > height ? ' w:orient="landscape"' : ''}/>` +
    `<w:pgMar ${side('top')} ${side('right')} ${side('bottom')} ${side('left')} w:header="708" w:footer="708" w:gutter="0"/></w:sectPr>`
  );
}

/** That of most letters, in half points. */
function usualSize(body: string): number {
  const sizeOf = (run: string) => Number(/<w:sz w:val="(\d+)"/.exec(run)?.[1] ?? 24);
  const runs = body.match(/<w:r>.*?<\/w:r>/g) ?? [];
  return mostCommon(runs.map(run => [sizeOf(run), run.replace(/<[^>]*>/g, '').length] as const)) ?? 24;
}

/** Of several lines below each other Word draws only the last, unless there is one between them, too. */
const drawnLines = ['bottom', 'between'].map(side => `<w:${side} w:val="single" w:sz="6" w:space="1" w:color="auto"/>`).join('');

function styles(textSize: number): string {
  // Titles grow with text in large print, or they would be smaller than it.
  const growth = Math.max(1, textSize / 24);
  const centred = '<w:jc w:val="center"/>';
  const heading = (id: string, name: string, size: number, layout: string) =>
    `<w:style w:type="paragraph" w:styleId="${id}"><w:name w:val="${name}"/><w:basedOn w:val="Normal"/><w:next w:val="Normal"/><w:qFormat/>` +
    `<w:pPr><w:keepNext/><w:spacing w:before="360" w:after="180"/>${layout}</w:pPr>` +
    `<w:rPr><w:b/><w:sz w:val="${Math.round(size * growth)}"/></w:rPr></w:style>`;
  const headings = [34, 30, 28, 26, 24, 24].map((size, index) =>
    // On the sheet and in print those of the first three levels are.
    heading(`Heading${index + 1}`, `heading ${index + 1}`, size, `${index < 3 ? centred : ''}<w:outlineLvl w:val="${index}"/>`),
  );
  headings.push(heading('Title', 'Title', 34, centred), heading('Subtitle', 'Subtitle', 30, centred));
  return (
    `<w:styles xmlns:w="${word}"><w:docDefaults>` +
    '<w:rPrDefault><w:rPr><w:rFonts w:ascii="Georgia" w:hAnsi="Georgia"/><w:sz w:val="24"/><w:lang w:val="de-DE"/></w:rPr></w:rPrDefault>' +
    '<w:pPrDefault><w:pPr><w:spacing w:after="160" w:line="360" w:lineRule="auto"/></w:pPr></w:pPrDefault></w:docDefaults>' +
    `<w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/><w:qFormat/></w:style>${headings.join('')}` +
    '<w:style w:type="paragraph" w:styleId="Quote"><w:name w:val="Quote"/><w:basedOn w:val="Normal"/><w:qFormat/>' +
    '<w:pPr><w:ind w:left="720"/></w:pPr><w:rPr><w:i/></w:rPr></w:style>' +
    // By these names a scene, a drawn line, a line of the title pages and an initial are known again when the document comes back from an editor.
    '<w:style w:type="paragraph" w:customStyle="1" w:styleId="Szenentrenner"><w:name w:val="Szenentrenner"/><w:basedOn w:val="Normal"/>' +
    `<w:next w:val="Normal"/><w:qFormat/><w:pPr>${centred}</w:pPr></w:style>` +
    '<w:style w:type="paragraph" w:customStyle="1" w:styleId="TintenkateLinie"><w:name w:val="Tintenkate Linie"/><w:basedOn w:val="Normal"/>' +
    `<w:next w:val="Normal"/><w:pPr><w:pBdr>${drawnLines}</w:pBdr></w:pPr></w:style>` +
    '<w:style w:type="paragraph" w:customStyle="1" w:styleId="TintenkateLeerseite"><w:name w:val="Tintenkate Leerseite"/><w:basedOn w:val="Normal"/>' +
    '<w:next w:val="Normal"/></w:style>' +
    '<w:style w:type="paragraph" w:customStyle="1" w:styleId="TintenkateVorspann"><w:name w:val="Tintenkate Vorspann"/>' +
    '<w:basedOn w:val="Normal"/><w:qFormat/></w:style>' +
    '<w:style w:type="character" w:customStyle="1" w:styleId="TintenkateInitiale"><w:name w:val="Tintenkate Initiale"/></w:style></w:styles>'
  );
}

/** Every numbered list is an instance of its own, so that it counts from its own start. */
function numbering(lists: readonly DocxNumbering[]): string {
  const abstract = (id: number, format: string, text: (level: number) => string) =>
    `<w:abstractNum w:abstractNumId="${id}"><w:multiLevelType w:val="hybridMultilevel"/>${levels
      .map(
        level =>
          `<w:lvl w:ilvl="${level}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text(level)}"/><w:lvlJc w:val="left"/>` +
          `<w:pPr><w:ind w:left="${(level + 1) * 720}" w:hanging="480"/></w:pPr></w:lvl>`,
      )
      .join('')}</w:abstractNum>`;
  const instances = lists.map(
    ({ id, level, start }) =>
      `<w:num w:numId="${id}"><w:abstractNumId w:val="2"/>` +
      `<w:lvlOverride w:ilvl="${level}"><w:startOverride w:val="${start}"/></w:lvlOverride></w:num>`,
  );
  return (
    `<w:numbering xmlns:w="${word}">${abstract(1, 'bullet', () => '•')}${abstract(2, 'decimal', level => `%${level + 1}.`)}` +
    `<w:num w:numId="1"><w:abstractNumId w:val="1"/></w:num>${instances.join('')}</w:numbering>`
  );
}
