declare global {
  interface Window {
    tintenkateFirstKeys?: KeyboardEvent[];
  }
}

/** Stands in the page itself: it is painted, and typed into, before its program has loaded. */
export const noteFirstKeys = 'tintenkateFirstKeys=[];onkeydown=key=>{tintenkateFirstKeys.push(key)}';

/** The keys that were pressed before the program listened. Ends the noting. */
export function takeFirstKeys(): KeyboardEvent[] {
  const keys = window.tintenkateFirstKeys ?? [];
  window.onkeydown = null;
  delete window.tintenkateFirstKeys;
  return keys;
}
