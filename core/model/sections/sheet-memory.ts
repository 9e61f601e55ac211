import { whenIdle } from '../../../lib/async/pause';
import { parseInert } from '../../../lib/clean-html';
import { inGroups, joined } from '../../../lib/store/long-text';
import { keepUnchanged } from '../blocks/keep-unchanged';
import { BlockReader, uniqueIds } from '../blocks/read-blocks';
import { countsForBlock } from '../count';
import type { ManuscriptBlock } from '../records';

/** A top-level block of the writing sheet. Its object stays the same while its text does. */
export interface SheetPart {
  readonly html: string;
}

/** How many parts are read in one idle moment: some milliseconds of work. */
const sliceLength = 150;

/** Remembers what each part of the sheet was read as, so that a save only reads what was written since the last one. */
export class SheetMemory {
  #known = new WeakMap<SheetPart, readonly ManuscriptBlock[]>();

  /** Parts that were read but not yet compared with the manuscript. */
  #unmatched = new WeakSet<SheetPart>();

  /** Reads the sheet; blocks that are unchanged against the earlier ones are those very objects. */
  read(parts: readonly SheetPart[], earlier: readonly ManuscriptBlock[]): ManuscriptBlock[] {
    this.#parse(parts);
    const blocks = keepUnchanged(earlier, uniqueIds(parts.flatMap(part => this.#known.get(part)!)));
    let index = 0;
    for (const part of parts) {
      const { length } = this.#known.get(part)!;
      if (this.#unmatched.delete(part)) this.#known.set(part, blocks.slice(index, index + length));
      index += length;
    }
    return blocks;
  }

  /** Reads and counts in idle moments what was mounted from these blocks. Stops when `isWanted` says no. */
  async readAhead(sheet: () => readonly SheetPart[], mounted: readonly ManuscriptBlock[], isWanted: () => boolean) {
    let parts: readonly SheetPart[] | undefined;
    let index = 0;
    for (let start = 0; start < (parts?.length ?? 1); start += sliceLength) {
      await new Promise<void>(resolve => whenIdle(resolve, 1000));
      if (!isWanted()) return;
      parts ??= sheet();
      const slice = parts.slice(start, start + sliceLength);
      this.#parse(slice);
      const count = slice.reduce((sum, part) => sum + this.#known.get(part)!.length, 0);
      this.read(slice, mounted.slice(index, index + count)).forEach(countsForBlock);
      index += count;
    }
  }

  #parse(parts: readonly SheetPart[]) {
    for (const unread of inGroups([...new Set(parts.filter(part => !this.#known.has(part)))])) this.#parseTogether(unread);
  }

  #parseTogether(unread: readonly SheetPart[]) {
    const nodes = parseInert(joined(unread)).childNodes;
    unread.forEach((part, index) => {
      const reader = new BlockReader();
      // One element each is the rule; whatever else a part may hold is read by itself.
      const own = nodes.length === unread.length ? [nodes[index]!] : parseInert(part.html).childNodes;
      for (const node of own) reader.visit(node);
      this.#known.set(part, reader.take());
      this.#unmatched.add(part);
    });
  }
}
