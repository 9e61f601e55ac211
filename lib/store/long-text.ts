/** The browser holds no text of 2^29 characters. What is left of them is for the words around a book's pictures. */
export const longestText = 500_000_000;

/** Longer texts stay in their parts: each step with one takes as much memory again. */
export const longestJoined = 100_000_000;

/** A part of a book's HTML: one element or several whole ones. */
interface Part {
  readonly html: string;
}

/**
 * A book's HTML that stays in its parts until the store takes it. Joined for every save, its pictures would be copied and
 * searched each time, millions of characters of them.
 */
export class LongText {
  constructor(readonly parts: readonly Part[]) {}

  get length(): number {
    return lengthOfParts(this.parts);
  }

  toString(): string {
    return joined(this.parts);
  }

  /** Whoever writes a project as JSON gets its text. */
  toJSON(): string {
    return this.toString();
  }
}

export const lengthOfParts = (parts: readonly Part[]) => parts.reduce((sum, { html }) => sum + html.length, 0);
export const joined = (parts: readonly Part[]) => parts.map(({ html }) => html).join('');

/** Neighbouring parts in groups that can be joined: no group is longer, unless a single part is. */
export function inGroups<P extends Part>(parts: readonly P[], longest = longestJoined): P[][] {
  const groups: P[][] = [];
  let length = 0;
  for (const part of parts) {
    length += part.html.length;
    if (groups.length && length <= longest) groups.at(-1)!.push(part);
    else {
      groups.push([part]);
      length = part.html.length;
    }
  }
  return groups;
}
