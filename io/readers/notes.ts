/** Footnotes and endnotes of a document. A book has none, so their numbers stay in the text and their texts follow at the end. */
export class Notes {
  #texts: string[] = [];

  /** Takes a note's text in and answers the sign that stands for it. */
  add(html: string): string {
    // Many programs set the note's number apart by a blank.
    this.#texts.push(html.replace(/^(<p\b[^>]*>)?\s+/, '$1'));
    return `<sup>[${this.#texts.length}]</sup>`;
  }

  /** All notes as a numbered list behind a rule; nothing without notes. */
  list(): string {
    return this.#texts.length ? `<hr><ol>${this.#texts.map(text => `<li>${text}</li>`).join('')}</ol>` : '';
  }
}
