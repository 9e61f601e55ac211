import { keepingPlace } from '../core/editor/published';
import { byId } from '../lib/ui/dom';
import { storeAdvancedLayout } from './advanced-layout';

// How paragraphs are set, on the writing sheet and on the book's pages alike. Style properties of the page, so that they hold for
// paragraphs that are yet to be written and never touch the elements that the editor owns.

/** Shows the first-line indent of ordinary paragraphs, which is one of the typesetting rules. */
export function showIndent(millimetres: number) {
  change('--book-indent', `${millimetres}mm`);
  markPressed(byId('toggleIndentBtn'), millimetres > 0);
}

/** Whether words may be divided at the end of a line, now and after the next start. */
export function setHyphens(on: boolean) {
  keepingPlace(() => showHyphens(on));
  storeAdvancedLayout({ hyphen: on });
}

export function showHyphens(on: boolean) {
  change('--book-hyphens', on ? 'auto' : 'manual');
  markPressed(byId('toggleHyphenBtn'), on);
}

/** Whether a word may end on the next line. */
export const areWordsDivided = () => getComputedStyle(document.documentElement).getPropertyValue('--book-hyphens').trim() === 'auto';

function change(property: string, value: string) {
  document.documentElement.style.setProperty(property, value);
  requestAnimationFrame(() => window.updateContinuousPageGuides?.());
}

/** Shows on a button of the ribbon that its choice holds. */
export function markPressed(button: HTMLElement | null, pressed: boolean) {
  button?.classList.toggle('active-opt', pressed);
  button?.setAttribute('aria-pressed', String(pressed));
}
