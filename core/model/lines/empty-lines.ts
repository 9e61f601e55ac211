import { type ManuscriptBlock, runsText } from '../records';

/** Whether an element of the manuscript is an empty line, also one in a heading's style. A text box is drawn, with words or without. */
export const isEmptyLine = (element: Element) =>
  /^(P|H[1-6])$/.test(element.tagName) &&
  !element.textContent!.trim() &&
  !element.hasAttribute('data-tk-textbox') &&
  !element.querySelector('img, hr');

/** The same for a block of the model. */
export const isEmptyBlock = ({ type, runs, textbox }: ManuscriptBlock) =>
  /^(paragraph|h\d)$/.test(type) && !textbox && !runsText(runs).trim();
