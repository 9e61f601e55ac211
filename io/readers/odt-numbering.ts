import { Counter, type NumberLevel } from './numbering';
import { attribute } from './xml';

/** The number with which an element says that counting begins. */
export function startValue(element: Element): number | undefined {
  const value = attribute(element, 'start-value');
  return /^\d+$/.test(value) ? Number(value) : undefined;
}

function readLevel(element: Element, depth: number): NumberLevel {
  const shown = Math.min(depth + 1, Math.max(1, Number(attribute(element, 'display-levels')) || 1));
  const numbers = Array.from({ length: shown }, (_, index) => `%${depth + 2 - shown + index}`).join('.');
  const whole = attribute(element, 'num-list-format').replace(/(%\d+)%/g, '$1');
  return {
    start: startValue(element) ?? 1,
    format: attribute(element, 'num-format'),
    label: whole || attribute(element, 'num-prefix') + numbers + attribute(element, 'num-suffix'),
  };
}

/** How the lists and the outline of an OpenDocument text count, and how far each has come. */
export class OdtNumbering {
  /** The name of the style that counts headings outside of lists. */
  outline = '';
  #levels = new Map<string, NumberLevel[]>();
  /** The counter of the last list of each style. */
  #counters = new Map<string, Counter>();
  /** Those of all lists, by their ids. */
  #lists = new Map<string, Counter>();

  /** Takes note of an element if it describes a level that counts. */
  learn(element: Element) {
    if (!/^(list-level-style-number|outline-level-style)$/.test(element.localName)) return;
    const depth = Number(attribute(element, 'level')) - 1;
    if (!(depth >= 0 && depth < 10)) return;
    const style = attribute(element.parentElement!, 'name');
    if (element.localName === 'outline-level-style') this.outline = style;
    const levels = this.#levels.get(style) ?? [];
    levels[depth] = readLevel(element, depth);
    this.#levels.set(style, levels);
  }

  isNumbered(style: string, depth: number): boolean {
    return !!this.#levels.get(style)?.[depth]?.format;
  }

  /** Takes note of a list that begins. It counts on from the one that it names, from the last of its style, or anew. */
  begin(list: Element, style: string) {
    const [id, before] = [attribute(list, 'id'), attribute(list, 'continue-list')];
    const goesOn = before || attribute(list, 'continue-numbering') === 'true';
    const counter = this.#lists.get(before) ?? (goesOn ? this.#counters.get(style) : undefined) ?? new Counter();
    this.#counters.set(style, counter);
    if (id) this.#lists.set(id, counter);
  }

  /** Counts a paragraph and answers its label. */
  next(style: string, depth: number, start?: number): string {
    if (!this.#counters.has(style)) this.#counters.set(style, new Counter());
    return this.#counters.get(style)!.next(this.#levels.get(style) ?? [], depth, start);
  }
}
