/** The attribute by which a reader tells `quoteSetIn` that a paragraph stands between margins of its own. */
export const setInAttribute = ' data-set-in="1"';

/** Whether these margins, in points, set a paragraph apart on both sides. One whose first line hangs is an entry of a list. */
export const isSetIn = (left: number, right: number, firstLine: number) => Math.min(left, right) >= 14 && firstLine >= 0;

/**
 * Makes quotations of the letters and quotations that an author has set in by hand. A text that mostly stands so is only narrow, or the
 * speeches of a film.
 */
export function quoteSetIn(document: Document) {
  const lines = [...document.querySelectorAll<HTMLElement>('p[data-set-in]')];
  const areQuotations = lines.length < document.querySelectorAll('p').length / 4;
  for (const line of lines) {
    line.removeAttribute('data-set-in');
    // A centred title or a signature stands apart already.
    if (!areQuotations || !line.textContent!.trim() || line.style.textAlign || line.closest('li, td, blockquote')) continue;
    // Quotations are italic anyway.
    const emphasis = [...line.childNodes];
    if (emphasis.every(({ nodeName }) => /^(I|EM)$/.test(nodeName)))
      line.replaceChildren(...emphasis.flatMap(each => [...each.childNodes]));
    const before = line.previousElementSibling;
    const quotation = before?.tagName === 'BLOCKQUOTE' ? before : document.createElement('blockquote');
    if (quotation !== before) line.before(quotation);
    quotation.append(line);
  }
}
