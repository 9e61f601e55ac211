/** A book with everything that is hard to lay out: long and short paragraphs, poems, lists, quotations, pictures, initials. */
export function difficultBook(): string {
  // The seed belongs to the call and starts at a fixed number, so each call returns the same book.
  let seed = 11;
  // Gives 0 to `limit` - 1. The product stays far below 2^53 and is therefore exact. The first
  // draw makes the seed 11 * 48271 = 530981; with 20 words that is index 1, so the first heading
  // begins with "Nebel".
  const below = (limit: number) => (seed = (seed * 48_271) % 2_147_483_647) % limit;
  const words =
    'der Nebel kam in jenem Herbst früher als sonst über die Marsch Donaudampfschifffahrt „Wer da?“ leise Ilse Siel 😀 Wind'.split(' ');
  const text = (length: number) => `${Array.from({ length }, () => words[below(words.length)]).join(' ')}.`;
  const several = (count: number, make: () => string) => Array.from({ length: count }, make).join('');

  // Functions, not texts, so that each pick draws new content. A change in their number or in
  // their draws alters the rest of the book.
  const kinds: (() => string)[] = [
    () => `<p>${text(2 + below(220))}</p>`,
    () => `<p>${text(2 + below(30))}</p>`,
    () =>
      `<p style="text-align: justify"><em>${text(60)}</em> ${text(90)} x<sup>2</sup> <span style="font-size: 18pt">${text(8)}</span> ${text(40)}</p>`,
    () => `<p>${several(3 + below(50), () => `${below(6) ? text(2 + below(5)) : ''}<br>`)}Ende</p>`,
    () => `<ol start="3">${several(2 + below(25), () => `<li><p>${text(2 + below(60))}</p></li>`)}</ol>`,
    () => `<blockquote>${several(1 + below(4), () => `<p>${text(2 + below(80))}</p>`)}</blockquote>`,
    () => `<img src="${picture(200 + below(700), 60 + below(1500))}" data-image-layout="${['block', 'left', 'right'][below(3)]}">`,
    () => `<p><span class="drop-cap">W</span>${text(4 + below(90))}</p>`,
    () => `<h4>${text(3)}</h4>`,
    () => '<div class="scene-divider">* * *</div>',
    () => '<p><br></p>',
    () => '<div data-manual-page-break="1"></div>',
  ];
  return several(12, () => `<h2>${text(3)}</h2>${several(14, () => kinds[below(kinds.length)]!())}`);
}

/**
 * Without the encoding the quotes would end the `src` attribute and the # of the colour would cut
 * off the address.
 */
const picture = (width: number, height: number) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="#bcd"/></svg>`)}`;
