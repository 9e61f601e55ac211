/*
 * Builds a repeatable book of mixed blocks for round-trip tests. One seeded row of numbers drives
 * every choice, so the order of the draws is part of the result: an added or moved draw changes
 * all that follows. For each block `nest` derives a path of containers from the path before, a
 * type is chosen to suit it, and `nestingMembers` records the difference between the two paths.
 */
import type { BlockType, ManuscriptBlock, Marks, TextRun } from '../records';
import { lineHeights } from './inline-css';
import { type Container, isList, nestingMembers } from './nesting';
import { textType } from './read-blocks';

/** A row of numbers from 0 to 1 that is the same for the same seed. */
function seeded(seed: number): () => number {
  let state = seed;
  return () => {
    // `| 0` keeps the state within 32 bits. Below, `>>> 0` makes the value unsigned before the
    // division by 2 to the power of 32, so 1 is never reached and `pick` stays within its list.
    state = (state + 0x6d2b79f5) | 0;
    let value = Math.imul(state ^ (state >>> 15), 1 | state);
    value = (value + Math.imul(value ^ (value >>> 7), 61 | value)) ^ value;
    return ((value ^ (value >>> 14)) >>> 0) / 4294967296;
  };
}

/**
 * Among plain words stand characters that HTML has to escape, text that already looks like an
 * entity or a tag, double blanks, a line break and a character of two UTF-16 units.
 */
const words = [
  'Der',
  'Strom',
  'ging',
  'träge',
  '„Nein“,',
  'sagte',
  'sie',
  '&',
  '<b>',
  'A&amp;B',
  '"',
  "'",
  ' ',
  '  ',
  '\n',
  '𝄞',
  'x²',
  '…',
];
const styles = [
  'color:red',
  'color:rgb(10, 20, 30);font-size:14pt',
  'font-family:"Font 2", serif',
  'background-color:#f3df9b',
  'letter-spacing:1px',
];

/** Makes a book of every kind of block, mark and layout, in the form in which the model reads them. */
export function randomBlocks(seed: number, count: number): ManuscriptBlock[] {
  const random = seeded(seed);
  const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!;
  // `members` runs only on a hit, and a miss adds no key at all, so unset members are absent and
  // not false.
  const maybe = <T extends object>(share: number, members: () => T): T | object => (random() < share ? members() : {});
  const flag = (name: string, share = 0.15) => maybe(share, () => ({ [name]: true }));

  const marks = (isHeading: boolean, isFirst: boolean): Marks => ({
    ...flag('bold'),
    ...flag('italic'),
    ...flag('underline', 0.1),
    ...flag('strike', 0.05),
    ...flag('sup', 0.05),
    ...flag('sub', 0.03),
    ...flag('dropCap', isFirst && !isHeading ? 0.1 : 0),
    ...maybe(0.05, () => ({ href: 'https://example.org/?a=1&b="2"' })),
    ...maybe(0.05, () => ({ commentId: pick(['c1', 'c2', 'c2 c1', 'c3 c1 c2']) })),
    ...maybe(0.15, () => ({ style: pick(styles) })),
  });
  const runs = (isHeading: boolean): TextRun[] => {
    const made: { text: string; marks: Marks }[] = [];
    for (let length = Math.floor(random() * 5); length > 0; length--) {
      const text = Array.from({ length: 1 + Math.floor(random() * 6) }, () => pick(words)).join(' ');
      // Only the first run may get an initial. With a share of 0 the number is drawn all the same,
      // but never hits.
      const own = marks(isHeading, !made.length);
      const last = made.at(-1);
      // Neighbours with equal marks are merged, so that runs meet only where marks change.
      // Comparing them as JSON works because `marks` sets its members in a fixed order.
      if (last && JSON.stringify(last.marks) === JSON.stringify(own)) last.text += text;
      else made.push({ text, marks: own });
    }
    // A line break alone is how an empty line is written.
    return made.length === 1 && made[0]!.text === '\n' ? [] : made;
  };
  // The numbers include both ends of what `readLayout` accepts: 0 and 30 for the indent, 0 and 80
  // for the gap.
  const layout = () => ({
    ...maybe(0.2, () => ({ align: pick(['left', 'right', 'center', 'justify']) })),
    ...maybe(0.2, () => ({ lineHeight: pick(lineHeights) })),
    ...flag('keepWithNext', 0.1),
    ...flag('pageBreakBefore', 0.1),
    ...maybe(0.1, () => ({ firstLineIndentMm: pick([0, 5, 7.5, 30]) })),
    ...maybe(0.1, () => ({ widowOrphan: random() < 0.5 })),
    ...maybe(0.1, () => ({ frontMatterGapMm: pick([0, 12.5, 80]) })),
    ...flag('titleLine', 0.1),
  });
  const onParagraph = () => ({
    ...flag('textbox', 0.1),
    ...maybe(0.1, () => ({ tocRole: 'entry', tocId: 't-1_x', tocLevel: pick([1, 2, 3]) })),
  });
  const image = () => {
    const imageLayout = pick(['block', 'left', 'right', 'front']);
    // Beside the text an image always has a width.
    const widthPercent = pick([imageLayout === 'block' ? null : 45, 10, 45.6, 100]);
    // The style repeats `widthPercent`, so 45.6 gives "width:45.6%;height:auto;max-width:100%",
    // and null gives an empty style.
    return {
      src: 'data:image/png;base64,iVBORw0KGgo=',
      alt: pick(['', 'Ein "Haus"']),
      title: pick(['', "Das <Haus> 'am' See"]),
      className: 'editor-image',
      imageLayout,
      widthPercent,
      style: widthPercent === null ? '' : `width:${widthPercent}%;height:auto;max-width:100%`,
    };
  };

  const others: BlockType[] = [
    ...(['paragraph', 'paragraph', 'paragraph', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'pre'] as const),
    ...(['divider', 'page-break', 'blank-page', 'scene-divider', 'section-break', 'image'] as const),
  ];
  /** Goes on from the place of the block before: some of what was around it stays, something new may begin. */
  const nest = (before: readonly Container[]): readonly Container[] => {
    // The product of two draws favours short paths. `slice` keeps the container objects
    // themselves, by which a container that goes on is later told from a new one of the same kind.
    const path = before.slice(0, Math.floor(random() * random() * (before.length + 2)));
    // A list must be followed by an item. If only the list of [ul, li] was kept, a new li is
    // added, which makes the next item of the same list.
    while (path.length < 6 && (isList(path.at(-1)?.kind) || random() < 0.2)) {
      const kind = isList(path.at(-1)?.kind) ? 'li' : pick(['ul', 'ol', 'ol=3', 'blockquote']);
      path.push({ kind });
      // An item begins with a line of its own.
      if (kind === 'li') break;
    }
    // A list that was added as the sixth container has no room for its item and is dropped.
    return isList(path.at(-1)?.kind) ? path.slice(0, -1) : path;
  };

  const blocks: ManuscriptBlock[] = [];
  let around: readonly Container[] = [];
  while (blocks.length < count) {
    const path = nest(around);
    // `includes` compares objects, so an li counts as new even if the block before lay in another
    // li.
    const isNewItem = path.at(-1)?.kind === 'li' && !around.includes(path.at(-1)!);
    const chosen = isNewItem ? 'paragraph' : pick(others);
    const text = chosen === 'paragraph' ? textType(path) : { type: chosen };
    // `around` must still be the path of the block before; it moves on only afterwards.
    const block = { id: `b${blocks.length}`, ...text, ...nestingMembers(text, path, around) };
    around = path;
    // The scene divider is asked for before the pattern below, which matches its name, too, and
    // would leave out its mark.
    if (chosen === 'image') blocks.push({ ...block, ...image() } as ManuscriptBlock);
    else if (chosen === 'scene-divider') blocks.push({ ...block, runs: [], mark: pick(['§', '* * *', '<>']) });
    else if (/divider|break|blank/.test(chosen)) blocks.push({ ...block, runs: [] });
    else
      blocks.push({
        ...block,
        ...layout(),
        ...(chosen === 'paragraph' && onParagraph()),
        runs: runs(/^h\d/.test(chosen)),
      } as ManuscriptBlock);
  }
  return blocks;
}
