/**
 * A book's HTML that stays in its parts until the store takes it. Joined for every save, its pictures would be copied and
 * searched each time, millions of characters of them.
 */
export class LongText {
  constructor(readonly parts: readonly { readonly html: string }[]) {}

  get length(): number {
    return this.parts.reduce((sum, { html }) => sum + html.length, 0);
  }

  toString(): string {
    return this.parts.map(({ html }) => html).join('');
  }
}
