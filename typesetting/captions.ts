/** A block of the book, or a paragraph that has yet to be written. */
type Block = HTMLElement | { html: () => string };

interface Look {
  length: number;
  /** In points. */
  size: number;
  isCentred: boolean;
  isItalic: boolean;
}

const longestCaption = 240;
/** Letters of a paragraph that is surely running text. */
const longText = 200;
/** So many times larger than the running text is the text of a picture book. */
const largestCaption = 1.25;
const usualSize = 12;
/** Where there are nothing but pictures and lines, a centred line is the text, and so is one of a usual size. */
const pictureBook: Look = { length: 0, size: 11, isCentred: true, isItalic: false };

/**
 * Finds the pictures whose caption follows, and notes on each how many letters that has. A caption is one short paragraph right below, set
 * apart from the running text by its place, its slant or its smaller letters. Where each picture has its title above, the line below is
 * that of the next one.
 */
export function markCaptions(blocks: readonly Block[]): HTMLElement[] {
  const pictures = blocks.flatMap((block, index) => (isPicture(block) ? { block, index } : []));
  if (!pictures.length) return [];
  const usual = runningText(blocks, pictures.length);
  const lettersOfCaption = (block: Block | undefined) => {
    const html = paragraph(block);
    if (!html || html.includes('data-tk-keep-next="1"')) return 0;
    const { length, size, isCentred, isItalic } = lookOf(html);
    const isSetApart = size < usual.size || (isCentred && !usual.isCentred) || (isItalic && !usual.isItalic);
    return isSetApart && length <= longestCaption && size <= usual.size * largestCaption ? length : 0;
  };
  let lastCaption = 0;
  return pictures.flatMap(({ block, index }) => {
    const letters = lettersOfCaption(blocks[index + 1]);
    const isTitled = lastCaption !== index - 1 && lettersOfCaption(blocks[index - 1]) > 0;
    if (!letters || (isTitled && isPicture(blocks[index + 2]))) return [];
    block.dataset.captioned = String(letters);
    lastCaption = index + 1;
    return block;
  });
}

const isPicture = (block: Block | undefined): block is HTMLElement => !!block && 'tagName' in block && block.tagName === 'IMG';

function paragraph(block: Block | undefined): string {
  if (!block) return '';
  if ('html' in block) return block.html();
  return block.tagName === 'P' ? block.outerHTML : '';
}

/** How most of the running text looks, judged by the first long paragraphs. */
function runningText(blocks: readonly Block[], pictures: number): Look {
  const looks: Look[] = [];
  for (let index = 0; index < blocks.length && looks.length < Math.max(9, pictures / 2); index++) {
    const html = paragraph(blocks[index]);
    const look = html.length > longText && lookOf(html);
    if (look && look.length > longText) looks.push(look);
  }
  if (looks.length < pictures / 2) return pictureBook;
  const isMost = (is: (look: Look) => boolean) => looks.filter(is).length > looks.length / 2;
  return {
    length: longText,
    size: looks.map(({ size }) => size).toSorted((a, b) => a - b)[looks.length >> 1]!,
    isCentred: isMost(({ isCentred }) => isCentred),
    isItalic: isMost(({ isItalic }) => isItalic),
  };
}

const textOf = (html: string) => html.replace(/<[^>]*>/g, '').trim();

function lookOf(html: string): Look {
  const [start] = /^(?:<[^>]*>)+/.exec(html)!;
  const [, size, unit] = /font-size:\s*([\d.]+)(pt|px)/.exec(start) ?? [];
  return {
    length: textOf(html).length,
    size: size ? Number(size) * (unit === 'px' ? 0.75 : 1) : usualSize,
    isCentred: /^<p[^>]*text-align:\s*(center|right|end)/.test(start),
    isItalic: !textOf(html.replace(/<(em|i)>.*?<\/\1>/gs, '')),
  };
}
