const markers = '[data-manual-page-break],[data-intentional-blank]';

/**
 * Moves page breaks and blank pages out of the elements around them, together with an empty paragraph right behind them. What
 * followed goes on in a copy of the element. Answers how many moves that took.
 */
export function liftManualBreaks(root: Element | null | undefined): number {
  if (!root) return 0;
  for (let moves = 0; moves < 2000; moves++) {
    const marker = [...root.querySelectorAll(markers)].find(element => element.parentElement !== root);
    if (!marker) return moves;
    lift(marker, marker.parentElement!);
  }
  return 2000;
}

function lift(marker: Element, parent: Element) {
  const next = marker.nextElementSibling;
  const companion = next?.localName === 'p' && next.innerHTML.trim() === '<br>' ? [next] : [];
  const nodes = [...parent.childNodes];
  const followers = nodes.slice(nodes.indexOf(marker) + 1).filter(node => node !== companion[0]);
  const rest = parent.cloneNode(false) as Element;
  rest.removeAttribute('id');
  rest.append(...followers);
  parent.after(marker, ...companion, rest);
  for (const part of [parent, rest]) {
    if (!part.textContent!.trim() && !part.querySelector('img,hr,.scene-divider')) part.remove();
  }
}
