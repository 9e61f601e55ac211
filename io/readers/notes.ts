import { labelAttribute } from '../../core/model/published';
import { settle } from './looks';

/**
 * Footnotes and endnotes of a document. A book has none, so their numbers stay in the text and their texts follow at the end.
 */
export class Notes {
  #texts: string[] = [];

  /** Takes a note's text in and answers the sign that stands for it. */
  add(html: string): string {
    const number = this.#texts.push(html);
    return `<sup><a href="#footnote-${number}">[${number}]</a></sup>`;
  }

  /** All notes as a numbered list; nothing without notes. */
  list(): string {
    const notes = this.#texts.map((text, index) => `<li id="footnote-${index + 1}">${text}</li>`);
    return notes.length ? settle(`<ol>${notes.join('')}</ol>`) : '';
  }
}

/** The highest number of a note in a book's own text. Those that the author has added stand on the line: no button raises them. */
function lastNumber({ body }: Document): number {
  const raised = [...body.querySelectorAll('sup')].flatMap(({ textContent }) => textContent!.match(/(?<=\[)\d+(?=\])/g) ?? []);
  const text = body.textContent!;
  let last = Math.max(0, ...raised.map(Number));
  while (last && text.includes(`[${last + 1}]`)) last++;
  return last;
}

/**
 * Puts the notes of a document behind a rule. A book that comes back from a word processor has its own in the text: those that were added
 * there count on from them, in the same list.
 */
export function placeNotes(document: Document) {
  const notes = document.querySelectorAll('li[id^="footnote-"], li[id^="endnote-"]');
  if (!notes.length) return;
  const marks = [...document.querySelectorAll('sup a[href*="note-"]')];
  const signs = marks.map(mark => mark.textContent!);
  for (const mark of marks) mark.textContent = '';
  const known = lastNumber(document);
  for (const [index, mark] of marks.entries()) mark.textContent = signs[index]!.replace(/\d+/, number => `${Number(number) + known}`);
  if (known) for (const [index, note] of notes.entries()) note.setAttribute(labelAttribute, `${known + index + 1}.`);
  const list = notes[0]!.parentElement!;
  if (!known || list.previousElementSibling?.tagName !== 'OL') list.before(document.createElement('hr'));
  // Word processors set the note's number apart by a blank.
  for (const note of notes) {
    const start = (note.querySelector('p') ?? note).firstChild;
    if (start?.nodeType === 3) start.nodeValue = start.nodeValue!.trimStart();
  }
}
