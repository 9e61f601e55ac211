/** Work that takes minutes or hours and ends with the window, and what is half written beside the text. Closing names it first. */
const running = new Set<() => string | false>();

/**
 * Registers such work by a short description ("Hörbuch (Kapitel 3 von 20)"), false while there is nothing to name. Call the result once
 * it has ended, however it did.
 */
export function endsWithWindow(describe: () => string | false): () => void {
  running.add(describe);
  return () => void running.delete(describe);
}

/** The question before the page loads anew without having been closed; empty when nothing would end with it. */
export function questionBeforeRestart(): string {
  const ends = whatEndsWithWindow();
  return ends && `Danach startet die Tintenkate neu. Das ist noch nicht fertig und geht dabei verloren:\n\n${ends}\n\nTrotzdem fortfahren?`;
}

/** What would end with the window, each thing once and in a line of its own; empty when nothing would. */
export const whatEndsWithWindow = () =>
  [...new Set([...running].map(describe => describe()))]
    .filter(Boolean)
    .map(name => `• ${name}`)
    .join('\n');
