/** Runs work that a button started: the button waits, says what happens, and can't start it twice. */
export async function busy<T>(button: HTMLButtonElement | null, text: string | null, work: () => Promise<T>): Promise<T | undefined> {
  if (!button) return work();
  if (button.getAttribute('aria-busy') === 'true') return undefined;
  const before = [...button.childNodes];
  const wasDisabled = button.disabled;
  button.disabled = true;
  button.setAttribute('aria-busy', 'true');
  if (text !== null) button.textContent = text;
  try {
    return await work();
  } finally {
    button.disabled = wasDisabled;
    button.removeAttribute('aria-busy');
    if (text !== null) button.replaceChildren(...before);
  }
}

/** Shows for a moment on the button itself that its deed is done. */
export function markDone(button: HTMLElement | null, text = '✓', duration = 1000) {
  if (!button || button.classList.contains('tk-done')) return;
  const before = [...button.childNodes];
  button.classList.add('tk-done');
  button.textContent = text;
  setTimeout(() => {
    button.classList.remove('tk-done');
    button.replaceChildren(...before);
  }, duration);
}
