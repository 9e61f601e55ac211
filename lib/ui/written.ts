const mark = 'tickedByText';

/**
 * Ticks the box of a text as soon as the author begins to write it, until she has taken all words back. Whoever then ticks it herself means
 * the same; only the next click takes the tick away. A text that was there before is switched off on purpose.
 */
export function tickWhenWritten(field: HTMLElement & { value: string }, box: HTMLInputElement) {
  let before = '';
  field.addEventListener('beforeinput', () => {
    before = field.value;
  });
  field.addEventListener('input', () => {
    if (mark in box.dataset && !field.value.trim()) return setTick(box, false);
    if (before.trim() || !field.value.trim() || box.checked || box.disabled) return;
    box.checked = true;
    box.dataset[mark] = '';
  });
  box.addEventListener('click', () => {
    if (mark in box.dataset) box.checked = true;
    delete box.dataset[mark];
  });
}

/** Shows what is stored. */
export function setTick(box: HTMLInputElement, isTicked: boolean) {
  box.checked = isTicked;
  delete box.dataset[mark];
}
