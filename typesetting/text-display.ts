// How paragraphs are set, on the writing sheet and on the book's pages alike. Style properties of the page, so that they hold for
// paragraphs that are yet to be written and never touch the elements that the editor owns.

const root = () => document.documentElement.style;

/** The first-line indent of ordinary paragraphs. */
export function setIndent(millimetres: number) {
  root().setProperty('--book-indent', `${millimetres}mm`);
  afterChange();
}

export const isIndented = () => Number.parseFloat(root().getPropertyValue('--book-indent')) > 0;

/** Whether words may be divided at the end of a line. */
export function setHyphens(on: boolean) {
  root().setProperty('--book-hyphens', on ? 'auto' : 'manual');
  afterChange();
}

function afterChange() {
  requestAnimationFrame(() => window.updateContinuousPageGuides?.());
}
