import { inLetters, roman } from '../../lib/roman';

/** How one level of an outline counts. */
export interface NumberLevel {
  start: number;
  /** As it writes one: "1", "01", "1.", "I", "i", "A" or "a"; empty for no number. Any other way becomes digits. */
  format: string;
  /** The whole label, with %1 to %10 for the numbers of the levels: "Kapitel %1". */
  label: string;
}

function written(number: number, format: string): string {
  if (!format) return '';
  if (format === '01') return String(number).padStart(2, '0');
  if (format === '1.') return `${number}.`;
  if (!/^[ai]$/i.test(format) || !(number > 0 && number < 4000)) return String(number);
  const capitals = /i/i.test(format) ? roman(number) : inLetters(number);
  return /[AI]/.test(format) ? capitals : capitals.toLowerCase();
}

/** Word processors store no number with a heading that its style counts. They count anew each time, and so does this. */
export class Counter {
  #counts: number[] = [];

  /** The label of the next paragraph at a depth, from 0 to 9. With `start` the counting begins anew there. */
  next(levels: readonly (NumberLevel | undefined)[], depth: number, start?: number): string {
    const level = levels[depth];
    if (!level) {
      // Below a bullet, too, the numbers begin anew.
      this.#counts.splice(depth + 1);
      return '';
    }
    this.#counts = Array.from({ length: depth + 1 }, (_, index) => {
      const count = this.#counts[index];
      const first = levels[index]?.start ?? 1;
      if (index < depth) return count ?? first;
      return start ?? (count === undefined ? first : count + 1);
    });
    const numberOf = (index: number) => written(this.#counts[index] ?? 1, levels[index]?.format ?? '');
    return level.label.replace(/%(10|\d)/g, (_, place) => numberOf(place - 1)).trim();
  }
}

/** A heading's markup behind its label, which may be all that it has. */
export const withLabel = (label: string, text: string) => (label && /^(<[^>]*>)*[^\s<]/.test(text) ? `${label} ${text}` : label + text);
