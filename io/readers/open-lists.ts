const deepest = 8;

/** The lists of a document that says of each paragraph alone whether it is an item, and how deep. */
export class OpenLists {
  #open: string[] = [];

  /** The markup between the paragraph before and an item of this kind; without a kind the next one is text. */
  until(kind?: 'ul' | 'ol', level = 0): string {
    const depth = kind ? Math.min(deepest, level) + 1 : 0;
    let html = '';
    while (this.#open.length > depth || (kind && this.#open.length === depth && this.#open.at(-1) !== kind))
      html += `</${this.#open.pop()}>`;
    while (kind && this.#open.length < depth) html += `<${this.#open[this.#open.push(kind) - 1]}>`;
    return html;
  }
}
