/**
 * How many lines of a block stay on a page that has room for `fitting` of them. `paragraphs` says for each line which paragraph it
 * belongs to. With `control` a paragraph keeps at least two lines on either side; 0 means that the whole block goes on.
 */
export function stayingLines(paragraphs: readonly unknown[], fitting: number, control: (paragraph: unknown) => boolean): number {
  let stay = Math.min(fitting, paragraphs.length);
  while (stay > 0) {
    const paragraph = paragraphs[stay];
    if (paragraph === undefined || paragraph !== paragraphs[stay - 1] || !control(paragraph)) return stay;
    const first = paragraphs.indexOf(paragraph);
    const after = paragraphs.lastIndexOf(paragraph) + 1 - stay;
    if (stay - first < 2) stay = first;
    else if (after < 2) stay--;
    else return stay;
  }
  return 0;
}

/**
 * How many of the `count` whole blocks before a page's end stay, when only `lines` of the `all` lines of the block after them fit.
 * `follow` says how many lines must follow a block on its page. A page never ends up empty for that.
 */
export function stayingBlocks(count: number, follow: (block: number) => number, lines: number, all: number): number {
  let stay = count;
  for (let following = lines, most = all; stay > 0 && following < Math.min(follow(stay - 1), most); stay--) {
    following = 0;
    most = Number.POSITIVE_INFINITY;
  }
  return stay || count;
}
