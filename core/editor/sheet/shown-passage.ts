import type { Selection } from 'prosemirror-state';

let shown: Selection | null = null;

/** Remembers that the program has selected this, to show it. The author has marked nothing then. */
export function markAsShown(selection: Selection) {
  shown = selection.empty ? null : selection;
}

/** Whether this is what the program has shown last, and not a passage of the author's choice. */
export const isShownPassage = (selection: Selection) => !!shown?.eq(selection);
