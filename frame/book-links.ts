/**
 * A link in a book never takes the studio anywhere. One into the web opens in the author's browser or in a tab of its own; a place in a file
 * that the book once came from is not here. In the writing sheet a click sets the caret.
 */
export function installBookLinks() {
  // The same function again is no second listener.
  for (const name of ['click', 'auxclick'] as const) document.addEventListener(name, followLink, true);
}

function followLink(event: MouseEvent) {
  const link = event.target instanceof Element && event.target.closest('a');
  if (!link || !link.href || link.isContentEditable || link.download || event.button > 1) return;
  const { protocol, origin } = new URL(link.href, location.href);
  // What the studio has made itself, like a file of the research.
  if (protocol === 'blob:') return;
  event.preventDefault();
  if (/^(https?|mailto|tel):$/.test(protocol) && origin !== location.origin) window.open(link.href, '_blank', 'noopener');
}
