/** Small models copy the form in which the answer was asked for. What stands in it is a hint for them, not a value of theirs. */
import { isObject } from '../../lib/store/work-record';

const plain = (text: string) =>
  text
    .toLowerCase()
    .match(/[\p{L}\p{N}]+/gu)
    ?.join(' ') ?? '';

/** From 0 to 1, by the pairs of neighbouring letters that two texts share. */
function likeness(a: string, b: string): number {
  if (a.length > 2 * b.length || b.length > 2 * a.length) return 0;
  const pairs = (text: string) => Array.from({ length: Math.max(0, text.length - 1) }, (_, index) => text.slice(index, index + 2));
  const rest = pairs(b);
  const total = rest.length + a.length - 1;
  let shared = 0;
  for (const pair of pairs(a)) {
    const at = rest.indexOf(pair);
    if (at < 0) continue;
    rest.splice(at, 1);
    shared++;
  }
  return (2 * shared) / total;
}

/** A hint that is one small word ("char", "present") is one of the allowed values. */
const isChoice = (text: string) => /^[a-z]+$/.test(text);
/** A page or a score may well be the one of the form, a year hardly. */
const LARGEST_ORDINARY = 100;

/** The texts and numbers of a form, to whatever depth. */
function hintsIn(form: unknown): string[] {
  if (typeof form === 'object' && form) return Object.values(form).flatMap(hintsIn);
  if (typeof form === 'number') return form > LARGEST_ORDINARY ? [String(form)] : [];
  return typeof form === 'string' && !isChoice(form) ? [plain(form)] : [];
}

/** What a hint gives as an example is a value like any other ("z. B. Beklemmung, Neugier"), but for a date or a number. */
const withoutExample = (hint: string) => hint.replace(/ z b \P{N}+$/u, '');

/** Also with a slip, and a piece of two words or more. */
function isHint(value: unknown, hints: readonly string[]): boolean {
  if (typeof value !== 'string' && typeof value !== 'number') return false;
  const text = plain(String(value));
  return hints.some(
    hint => hint === text || (text.includes(' ') && ` ${withoutExample(hint)} `.includes(` ${text} `)) || likeness(text, hint) > 0.8,
  );
}

function withoutHints(value: unknown, hints: readonly string[], isEntry: boolean): unknown {
  if (Array.isArray(value)) return value.map(each => withoutHints(each, hints, true));
  if (!isObject(value)) return isHint(value, hints) ? '' : value;
  const members = Object.entries(value);
  const copied = members.filter(([, each]) => typeof each === 'string' && isHint(each, hints));
  if (isEntry && copied.length > 1) return {};
  return Object.fromEntries(members.map(([name, each]) => [name, withoutHints(each, hints, false)]));
}

/**
 * A value of a reply without what the model has copied from the form: single members are empty then, and of a list's entry with two of
 * them nothing stays.
 */
export function withoutForm(value: unknown, form: unknown, isEntry = false): unknown {
  const hints = hintsIn(form);
  return hints.length ? withoutHints(value, hints, isEntry) : value;
}
