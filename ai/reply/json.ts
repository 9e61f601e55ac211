/** Finds the JSON in what a model sent: between thoughts, fences and sentences, with the slips that models make. */
import { jsonrepair } from 'jsonrepair';
import { withoutThoughts } from '../../lib/ollama';

/** One stretch of a reply that begins like JSON. */
export interface Found {
  /** Undefined when the stretch could not be read. Of one that breaks off: the whole entries of its list. */
  value: unknown;
  isCut: boolean;
  /** Whether no sentence goes on behind it in its line, as one does behind a "[]" that is only spoken of. */
  endsLine: boolean;
  length: number;
}

/** Sets right a German quotation that a straight mark closes, which would end the string, and a decimal comma. Moves no character. */
function mend(text: string): string {
  return text
    .replace(/(„[^„“”"\n]*)(?<!\\)"(?!\s*(?:[}\]]|,\s*(?:["{[}\]]|\/\/|$)|:\s*["{[\d]))/g, '$1“')
    .replace(/(?<!\\)(":\s*-?\d+),(?=\d+\s*[,}\n])/g, '$1.');
}

/** Where the bracket at `from` closes. When it never does, `entries` is its outermost list up to the last whole entry. */
function scan(text: string, from: number): { end: number } | { entries: string } {
  const sign = /"(?:[^"\\]|\\.)*("?)|[[\]{},]/gs;
  sign.lastIndex = from;
  let depth = 0;
  let list: { start: number; depth: number; whole: number } | null = null;
  for (let match = sign.exec(text); match && match[1] !== ''; match = sign.exec(text)) {
    const [token] = match;
    if (token === '[' || token === '{') depth++;
    else if (token === ']' || token === '}') depth--;
    if (depth === 0) return { end: sign.lastIndex };
    if (list && depth < list.depth) list = null;
    if (!list && token === '[') list = { start: match.index, depth, whole: match.index };
    else if (list?.depth === depth) list.whole = token === ',' ? match.index : sign.lastIndex;
  }
  return { entries: list ? `${text.slice(list.start, list.whole)}]` : '' };
}

function parse(text: string, repair = (same: string) => same): unknown {
  try {
    return JSON.parse(repair(text));
  } catch {
    return undefined;
  }
}

/** Every stretch of JSON in a reply, in order. Brackets of a sentence ("[sic]") are none. */
export function jsonIn(reply: string): Found[] {
  const text = withoutThoughts(reply);
  const mended = mend(text);
  const beginning = /\[\s*(?:["'[\]{]|\/[/*]|-?\d|$)|\{\s*(?:["'}]|\/[/*]|\w+\s*:|$)/g;
  const found: Found[] = [];
  for (let match = beginning.exec(text); match; match = beginning.exec(text)) {
    const from = match.index;
    let stretch = scan(text, from);
    let value = 'end' in stretch ? parse(text.slice(from, stretch.end)) : undefined;
    if (value === undefined) stretch = scan(mended, from);
    // The repair would close what breaks off as if it were whole, so it only ever sees brackets that close.
    const closed = 'end' in stretch ? mended.slice(from, stretch.end) : stretch.entries;
    value ??= parse(closed) ?? (closed.length > 1 ? parse(closed, jsonrepair) : undefined);
    const end = 'end' in stretch ? stretch.end : text.length;
    found.push({ value, isCut: !('end' in stretch), endsLine: /^[ \t`.]*(\r?\n|$)/.test(text.slice(end)), length: end - from });
    beginning.lastIndex = end;
  }
  return found;
}
