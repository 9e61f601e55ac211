/** One work's manuscript, one value per revision. Nothing in it ever changes in place. */
export interface ManuscriptModel {
  readonly version: 1;
  readonly workId: string;
  /** Rises with every change. */
  readonly revision: number;
  /** Milliseconds; the stored copy carries the time of its write request. */
  readonly updatedAt: number;
  /** The change that made this revision. */
  readonly reason: string;
  /** Never empty. An unchanged block is the same object from revision to revision. */
  readonly blocks: readonly ManuscriptBlock[];
}

export type HeadingType = 'h1' | 'h2' | 'h3' | 'h4' | 'h5' | 'h6';
export type AtomType = 'divider' | 'page-break' | 'blank-page' | 'scene-divider' | 'section-break';
export type BlockType = 'paragraph' | HeadingType | 'blockquote' | 'pre' | 'list-item' | AtomType | 'image';
export type ImageLayout = 'block' | 'left' | 'right' | 'front';

/** Unset members are absent, never false or empty (`widowOrphan: false` is a set value). */
export interface ManuscriptBlock extends BlockLayout, ImageMembers {
  readonly id: string;
  readonly type: BlockType;
  /** The text; empty for dividers, breaks and blank pages, absent for images. */
  readonly runs?: readonly TextRun[];
  /** Of a list item. */
  readonly listType?: 'ul' | 'ol';
  /**
   * The lists, items and quotations around the block from outside to inside, when it is more than the one that its type names:
   * "blockquote ol=3 li" lies in a list that counts from 3, in a quotation.
   */
  readonly within?: string;
  /** How many of them the block before lies in, too. Absent: none, or only the outermost list. */
  readonly joins?: number;
  /** The sign of a scene divider. */
  readonly mark?: string;
  /** The last block of an old page. */
  readonly legacyPageEnd?: true;
}

/** How a text block is set. The last four exist on paragraphs only. */
export interface BlockLayout {
  readonly align?: string;
  readonly lineHeight?: string;
  readonly keepWithNext?: true;
  readonly pageBreakBefore?: true;
  readonly firstLineIndentMm?: number;
  readonly widowOrphan?: boolean;
  readonly frontMatterGapMm?: number;
  /** Of a heading on the title page of an imported document: it begins no page there. */
  readonly titleLine?: true;
  readonly textbox?: true;
  readonly tocRole?: 'title' | 'entry';
  readonly tocId?: string;
  readonly tocLevel?: 1 | 2 | 3;
}

export interface ImageMembers {
  readonly src?: string;
  readonly alt?: string;
  readonly title?: string;
  readonly className?: string;
  readonly imageLayout?: ImageLayout;
  /** 10 to 100 per cent of the text width, null when not set. */
  readonly widthPercent?: number | null;
  readonly style?: string;
}

/** A stretch of text with one set of marks; a line feed stands for a line break. */
export interface TextRun {
  readonly text: string;
  readonly marks: Marks;
}

export interface Marks {
  readonly bold?: true;
  readonly italic?: true;
  readonly underline?: true;
  readonly strike?: true;
  readonly sup?: true;
  readonly sub?: true;
  readonly href?: string;
  /** Of the comment whose passage it lies in. Where passages overlap, all their ids with blanks between them: see `commentsOn`. */
  readonly commentId?: string;
  /** The decorative chapter initial. */
  readonly dropCap?: true;
  /** CSS declarations for colour, font and the like. */
  readonly style?: string;
}

/** A chapter or an editing section: the blocks from `start` up to, not including, `end`. */
export interface ManuscriptSection {
  readonly index: number;
  readonly start: number;
  readonly end: number;
  /** The id of its first block. */
  readonly key: string;
  readonly title: string;
  readonly headingTag: 'h1' | 'h2' | 'h3' | 'p';
  readonly wordCount: number;
  /** On chapters: title pages and contents alone. They are listed, but no list counts them as a chapter. */
  readonly isFrontMatter?: true;
  /** On editing sections: whether it is the second or a later part of a long chapter. */
  readonly virtualPart?: boolean;
}

const hex = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, '0'));
let random = new Uint8Array(0);
let used = 0;

/** A new block id: a random UUID. `randomUUID` would take longer than reading the block does, so randomness comes in bulk. */
export function uid(): string {
  if (typeof crypto === 'undefined') return `b_${Date.now().toString(36)}_${Math.random().toString(36).slice(2, 9)}`;
  if (used === random.length) {
    random = crypto.getRandomValues(new Uint8Array(4096));
    used = 0;
  }
  let id = '';
  for (let index = 0; index < 16; index++) {
    let byte = random[used++]!;
    if (index === 6) byte = (byte & 0x0f) | 0x40;
    if (index === 8) byte = (byte & 0x3f) | 0x80;
    if (index === 4 || index === 6 || index === 8 || index === 10) id += '-';
    id += hex[byte];
  }
  return id;
}

/** No marks. One object for all plain text makes a book cheaper to store. */
export const plainMarks: Marks = Object.freeze({});

/** Whether a chapter begins with this block. A heading inside a quotation or list is part of the text. */
export const isChapterHeading = (block: ManuscriptBlock) => /^h[123]$/.test(block.type) && !block.within;

/** Whether a block takes a caret. Pictures, dividers, breaks and blank pages don't. */
export const isTextBlock = ({ type }: { readonly type: string }) => /^(paragraph|h[1-6]|blockquote|pre|list-item)$/.test(type);

/** The ids of the comments in whose passages text with these marks lies, the outermost first. */
export const commentsOn = ({ commentId }: Marks): string[] => (commentId ? commentId.split(' ') : []);

/** What a book without any text consists of. */
export function emptyParagraph(): ManuscriptBlock {
  return { id: uid(), type: 'paragraph', runs: [{ text: '', marks: plainMarks }] };
}

/** The text of a block, line breaks as line feeds. */
export function runsText(runs: readonly TextRun[] | undefined): string {
  if (!runs?.length) return '';
  return runs.length === 1 ? runs[0]!.text : runs.map(run => run.text).join('');
}
