import { endsLikeText } from '../core/model/published';

/** A block of the book, or a paragraph that has yet to be written. */
type Block = HTMLElement | { html: () => string };

interface Look {
  text: string;
  /** In points. */
  size: number;
  isCentred: boolean;
  isItalic: boolean;
}

const longestCaption = 240;
/** Letters of a caption that looks like the running text. */
const longestName = 80;
/** Letters of a paragraph that is surely running text. */
const longText = 200;
/** So many times larger than the running text is the text of a picture book. */
const largestCaption = 1.25;
const usualSize = 12;
/** "Abb. 4: Apfelkuchen" is a caption however it looks. "Abb. 4 zeigt" begins a text, and "Bild 3" may be the heading of an exercise. */
const numbered = /^(?:Abb(?:ildung|\.)|(?:Bild|Foto)(?= ?\d+[:.]))\s?\d(?![^\s:]*\s\p{Ll}).*\p{L}{2}/u;
/** Where there are nothing but pictures and lines, a centred line is the text, and so is one of a usual size. */
const pictureBook = { size: 11, isCentred: true, isItalic: false };

/**
 * Finds the pictures whose caption follows, and notes on each how many letters that has. A caption is a single short paragraph right below,
 * set apart from the running text by its place, its slant or its smaller letters, numbered, or a plain name where the book has such lines
 * only below its pictures. Where each picture has its title above, the line below is that of the next one.
 */
export function markCaptions(blocks: readonly Block[]): HTMLElement[] {
  const pictures = blocks.flatMap((block, index) => (isPicture(block) ? { block, index } : []));
  if (!pictures.length) return [];
  const usual = runningText(blocks, pictures.length);
  const lineAt = (index: number) => {
    const line = lineOf(blocks[index]);
    return line && line.size <= usual.size * largestCaption ? line : null;
  };
  const isSetApart = ({ size, isCentred, isItalic }: Look) =>
    size < usual.size || (isCentred && !usual.isCentred) || (isItalic && !usual.isItalic);
  const below = pictures.flatMap(({ index }) => lineAt(index + 1) ?? []).filter(line => !isSetApart(line));
  const hasNames = areNames(below, blocks);
  const mayBeCaption = (index: number) => {
    const line = lineAt(index);
    return !!line && (isSetApart(line) || numbered.test(line.text) || (hasNames && isName(line.text)));
  };

  // Pictures and lines in turn; `lastOfAlbum` is the place of their last picture.
  let lastOfAlbum = -1;
  let areTitled = false;
  return pictures.flatMap(({ block, index }) => {
    if (index > lastOfAlbum) {
      for (lastOfAlbum = index; mayBeCaption(lastOfAlbum + 1) && isPicture(blocks[lastOfAlbum + 2]); ) lastOfAlbum += 2;
      areTitled = mayBeCaption(index - 1) && !mayBeCaption(lastOfAlbum + 1);
    }
    // Several such lines are a poem or a letter, but not with a number.
    const isFirstOfSeveral = mayBeCaption(index + 2) && !numbered.test(lineAt(index + 2)!.text);
    if (areTitled || !mayBeCaption(index + 1) || isFirstOfSeveral) return [];
    block.dataset.captioned = String(lineAt(index + 1)!.text.length);
    return block;
  });
}

const isPicture = (block: Block | undefined): block is HTMLElement => !!block && 'tagName' in block && block.tagName === 'IMG';

function paragraph(block: Block | undefined): string {
  if (!block) return '';
  if ('html' in block) return block.html();
  return block.tagName === 'P' ? block.outerHTML : '';
}

/** A short paragraph of words that is no heading of the text below. */
function lineOf(block: Block | undefined): Look | null {
  const html = paragraph(block);
  if (!html || html.includes('data-tk-keep-next="1"')) return null;
  const look = lookOf(html);
  const isHeading = !textOutside('strong|b', html) && !numbered.test(look.text);
  return look.text.length <= longestCaption && /\p{L}/u.test(look.text) && !isHeading ? look : null;
}

const isName = (text: string) => text.length <= longestName && !endsLikeText(text);

/** Whether plain lines below pictures say what these show. Where they come again, or stand above text elsewhere, they are headings. */
function areNames(lines: readonly Look[], blocks: readonly Block[]): boolean {
  const names = new Set(lines.map(({ text }) => text).filter(isName)).size;
  if (!names) return false;
  const textAt = (index: number) => textOf(paragraph(blocks[index]));
  let others = lines.length - names;
  for (let index = 0; index < blocks.length && 2 * others < names; index++) {
    const mayBeHeading = !isPicture(blocks[index - 1]) && isName(textAt(index)) && endsLikeText(textAt(index + 1));
    if (mayBeHeading && lineOf(blocks[index])) others++;
  }
  return 2 * others < names;
}

/** How most of the running text looks, judged by the first long paragraphs. */
function runningText(blocks: readonly Block[], pictures: number): Omit<Look, 'text'> {
  const looks: Look[] = [];
  for (let index = 0; index < blocks.length && looks.length < Math.max(9, pictures / 2); index++) {
    const html = paragraph(blocks[index]);
    const look = html.length > longText && lookOf(html);
    if (look && look.text.length > longText) looks.push(look);
  }
  if (looks.length < pictures / 2) return pictureBook;
  const isMost = (is: (look: Look) => boolean) => looks.filter(is).length > looks.length / 2;
  return {
    size: looks.map(({ size }) => size).toSorted((a, b) => a - b)[looks.length >> 1]!,
    isCentred: isMost(({ isCentred }) => isCentred),
    isItalic: isMost(({ isItalic }) => isItalic),
  };
}

const textOf = (html: string) => html.replace(/<[^>]*>/g, '').trim();
const textOutside = (tags: string, html: string) => textOf(html.replace(new RegExp(`<(${tags})>.*?</\\1>`, 'gs'), ''));

function lookOf(html: string): Look {
  const [start] = /^(?:<[^>]*>)+/.exec(html)!;
  const [, size, unit] = /font-size:\s*([\d.]+)(pt|px)/.exec(start) ?? [];
  return {
    text: textOf(html),
    size: size ? Number(size) * (unit === 'px' ? 0.75 : 1) : usualSize,
    isCentred: /^<p[^>]*text-align:\s*(center|right|end)/.test(start),
    isItalic: !textOutside('em|i', html),
  };
}
