import { closeHistory, history, redoDepth, undoDepth } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { Plugin } from 'prosemirror-state';
import { liveSheet } from './live-sheet';

// Each text that comes into the sheet gets a sheet of its own. Who cuts a scene, looks something up in another chapter and comes back can
// take it back all the same, as long as the text is the one that she left.

interface LeftSheet {
  readonly text: string;
  readonly inBook: string | null;
  readonly steps: unknown;
  readonly weight: number;
}

/** By the place of their text, the latest last. */
const left = new Map<string, LeftSheet>();
/** In characters, for all sheets together: a few large photos, or the text of a whole evening. */
const mostWeight = 50_000_000;
/** Longer HTML of a section is that of its photos, and is not kept beside them. */
const longestHtml = 1_000_000;
/** What else a step is made of weighs as much as so many characters for each value. */
const valueWeight = 100;

const historyKey = history().spec.key!;
const earlierSteps = 'earlierSteps';

/** The framework's undo history, which can go on from the steps of an earlier sheet. */
export function undoHistory(depth: number): Plugin {
  const { spec } = history({ depth });
  const { init, apply } = spec.state!;
  return new Plugin({
    ...spec,
    state: {
      init,
      apply(tr, steps, before, after) {
        return apply.call(this, tr, tr.getMeta(earlierSteps) ?? steps, before, after);
      },
    },
  });
}

/**
 * One line for each block, with all that the steps rely on. Of a picture's data the length and the end tell enough, and the manuscript gives
 * a picture without a description an empty one.
 */
function textOf(doc: Node): string {
  const brief = (name: string, value: unknown) => (name === 'src' ? [String(value).length, String(value).slice(-100)] : (value ?? ''));
  return doc.children.map(block => `${JSON.stringify(block, brief)}\n`).join('');
}

/** How much text and how many pictures the steps hold. Counts no further than needed. */
function weightOf(steps: unknown): number {
  const pictures = new Set<unknown>();
  let weight = 0;
  JSON.stringify(steps, (name, value) => {
    if (weight > mostWeight || pictures.has(value)) return 0;
    if (name === 'src') pictures.add(value);
    weight += valueWeight;
    if (typeof value !== 'string') return value;
    weight += value.length;
    return 0;
  });
  return weight;
}

/**
 * Keeps the undo steps of the live sheet for the next time that its text comes into it. Forgets the oldest ones when all get too heavy.
 * `inBook` is what the book has there from now on: a section that has become shorter takes in what follows it.
 */
export function keepUndoSteps(place: string, inBook: string | null = null) {
  const state = liveSheet()?.state;
  left.delete(place);
  if (!state || (!undoDepth(state) && !redoDepth(state))) return;
  const text = textOf(state.doc);
  const steps = historyKey.getState(state);
  const html = inBook && inBook.length <= longestHtml ? inBook : null;
  left.set(place, { text, inBook: html, steps, weight: text.length + (html?.length ?? 0) + weightOf(steps) });
  let room = mostWeight;
  for (const [old, { weight }] of [...left].reverse()) {
    if (weight > room) left.delete(old);
    else room -= weight;
  }
}

/** Forgets the steps of a work whose book is replaced: what they would bring back may stand there again, as a chapter of its own. */
export function forgetUndoSteps(workId: string) {
  for (const place of left.keys()) if (place.startsWith(`${workId} `)) left.delete(place);
}

/** Gives the live sheet, built from this HTML, the undo steps that were kept for its place. Only when nothing has changed there. */
export function resumeUndoSteps(place: string, html: string) {
  const view = liveSheet()?.view;
  const before = left.get(place);
  if (!view || !before) return;
  const text = textOf(view.state.doc);
  const isUnchanged = text === before.text || (html === before.inBook && text.startsWith(before.text));
  if (isUnchanged) view.dispatch(closeHistory(view.state.tr.setMeta(earlierSteps, before.steps)));
}
