import { withoutEmphasis, withoutMarks } from '../../ai/published';
import type { SheetNode } from '../../core/editor/published';
import type { ChangePlan, ChangeSuggestion, TextHit } from '../published';

const MOST_ENTRIES = 80;
const SHORTEST_ORIGINAL = 2;
const LONGEST_ORIGINAL = 300;
const LONGEST_CORRECTION = 500;
const LONGEST_RULE = 350;

const reasons = {
  missing: 'Textstelle im aktuellen Dokument nicht eindeutig in einem Textknoten auffindbar',
  ambiguous: 'Textstelle kommt mehrfach vor – manuelle Auswahl erforderlich',
  overlapping: 'Überlappende Änderung – manuelle Prüfung erforderlich',
};

function offsetsOf(text: string, needle: string): number[] {
  const offsets: number[] = [];
  if (!needle) return offsets;
  for (let at = text.indexOf(needle); at >= 0; at = text.indexOf(needle, at + needle.length)) offsets.push(at);
  return offsets;
}

/** How often the exact text occurs, without overlaps; 0 for an empty one. */
export const countExact = (text: string, needle: string): number => offsetsOf(text ?? '', needle).length;

/** Parsed JSON can hide `toString` behind a member of that name, and then it has no text form. */
function plainText(value: unknown): string {
  try {
    return value ? String(value) : '';
  } catch {
    return '';
  }
}

/** A model likes to mark what it has changed; signs that the text itself has are none of its marks. */
const withoutNewMarks = (correction: string, original: string) =>
  withoutEmphasis(original) === original ? withoutEmphasis(correction) : correction;

const withPlainBlanks = (text: string) => text.replace(/[\u00a0\u202f]/g, ' ');

/** What a model has quoted, as it stands in the text: of a blank at which no line ends it makes an ordinary one. */
function asWritten(quoted: string, text: string): string {
  if (text.includes(quoted)) return quoted;
  const at = withPlainBlanks(text).indexOf(withPlainBlanks(quoted));
  return at < 0 ? quoted : text.slice(at, at + quoted.length);
}

function vet(entry: unknown, index: number, text: string): ChangeSuggestion | null {
  if (typeof entry !== 'object' || !entry) return null;
  const proposed = entry as Record<string, unknown>;
  if (typeof proposed.original !== 'string' || typeof proposed.correction !== 'string') return null;
  const quoted = proposed.original.trim();
  const original = asWritten(quoted, text);
  const correction = withoutNewMarks(proposed.correction, original).trim();
  if (original.length < SHORTEST_ORIGINAL || original.length > LONGEST_ORIGINAL) return null;
  if (!correction || correction.length > LONGEST_CORRECTION || correction === quoted) return null;
  const occurrenceCount = countExact(text, original);
  if (!occurrenceCount) return null;
  const rule = withoutMarks(plainText(proposed.rule)).slice(0, LONGEST_RULE);
  return {
    id: `ki_${index}`,
    original,
    correction,
    rule,
    type: proposed.type === 'stil' ? 'stil' : 'fehler',
    origin: 'ai',
    occurrenceCount,
  };
}

/** The usable ones of a model's proposals, in its order. A passage that is not in `text` word for word counts as invented. */
export function sanitize(changes: unknown, text: string): ChangeSuggestion[] {
  if (!Array.isArray(changes)) throw new Error('Die KI-Antwort enthält keine gültige Änderungsliste.');
  const kept: ChangeSuggestion[] = [];
  for (const [index, entry] of changes.slice(0, MOST_ENTRIES).entries()) {
    const change = vet(entry, index, text);
    if (change && !kept.some(({ original, correction }) => original === change.original && correction === change.correction)) {
      kept.push(change);
    }
  }
  return kept;
}

interface DocumentText {
  /** The text nodes: stretches of one formatting. */
  nodes: { text: string; start: number }[];
  /** The text of each block, whatever its formatting; an inline object stands as a placeholder. */
  blocks: string[];
}

function readDocument(doc: SheetNode | null): DocumentText {
  const found: DocumentText = { nodes: [], blocks: [] };
  if (typeof doc?.descendants !== 'function') return found;
  doc.descendants((node, start) => {
    if (node.text) found.nodes.push({ text: node.text, start });
    else if (node.isTextblock) found.blocks.push(node.textBetween(0, node.content.size, '', '\ufffc'));
  });
  return found;
}

function hitsIn({ nodes }: DocumentText, needle: string): TextHit[] {
  return nodes.flatMap(({ text, start }) => offsetsOf(text, needle).map(at => ({ from: start + at, to: start + at + needle.length })));
}

/** Every place of the exact text within one text node, in document order. */
export const positions = (doc: SheetNode | null, text: string): TextHit[] => hitsIn(readDocument(doc), text);

/** Places the suggestions that are beyond doubt, last in the document first. Of two that overlap the earlier suggestion wins. */
export function plan<Change extends Pick<ChangeSuggestion, 'original'>>(
  doc: SheetNode | null,
  changes?: readonly Change[],
): ChangePlan<Change> {
  const text = readDocument(doc);
  const { accepted, skipped }: ChangePlan<Change> = { accepted: [], skipped: [] };
  for (const change of changes ?? []) {
    const [hit] = hitsIn(text, change.original);
    // An occurrence that is half bold is no hit, but it may be the one that was meant.
    const occurrences = text.blocks.reduce((sum, block) => sum + countExact(block, change.original), 0);
    if (occurrences > 1) skipped.push({ change, reason: reasons.ambiguous });
    else if (!hit) skipped.push({ change, reason: reasons.missing });
    else if (accepted.some(({ from, to }) => hit.from < to && from < hit.to)) skipped.push({ change, reason: reasons.overlapping });
    else accepted.push({ ...hit, change });
  }
  return { accepted: accepted.sort((a, b) => b.from - a.from), skipped };
}
