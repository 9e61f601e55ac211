/** Quotation marks as they open and close, then the ones inside them. */
type Quotes = readonly [opening: string, closing: string, inner: string, innerEnd: string];

export const german: Quotes = ['„', '“', '‚', '‘'];
const known: Quotes[] = [german, ['»', '«', '›', '‹'], ['«', '»', '‹', '›'], ['“', '”', '‘', '’']];
const openingMark = /(?<=^|[\s([{<])[„»«“](?=\S)/gm;

const beginningWith = (mark: string | undefined) => known.find(([opening]) => opening === mark);

/** The quotation marks that a text uses most; undefined when it has none. */
export function quotesIn(text: string): Quotes | undefined {
  const opened = text.match(openingMark) ?? [];
  const often = ([opening]: Quotes) => opened.filter(mark => mark === opening).length;
  return opened.length ? known.toSorted((one, other) => often(other) - often(one))[0] : undefined;
}

/** The sign for a straight quote that is typed between these two parts of a paragraph, in a book with these marks. */
export function quoteFor(typed: string, before: string, after: string, quotes: Quotes): string {
  const last = before.at(-1) ?? ' ';
  const opens = /[\s([{<]/.test(last);
  const [outer, , inner, innerEnd] = quotes;
  if (typed === '"') {
    if (opens || last === inner) return outer;
    // What is open may have been written in another way.
    return (beginningWith(before.match(openingMark)?.at(-1)) ?? quotes)[1];
  }
  if (opens || last === outer) return inner;
  const isOpen = before.lastIndexOf(inner) > before.lastIndexOf(innerEnd);
  return isOpen && !/^\p{L}/u.test(after) ? innerEnd : '’';
}
