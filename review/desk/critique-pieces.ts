import { wholeCharacterEnd } from '../../ai/published';
import { sentenceEnd } from '../../lib/text';

const PIECE_SIZE = 7000;
const NOTES_BUDGET = 18_000;

/** Leaves out no character: full stops that begin the paragraph or stand alone stay with the sentence beside them. */
const sentencePattern = new RegExp(`(?:^[.!?…\\s]+)?[^.!?…]*(?:${sentenceEnd}\\s*)*`, 'g');

/** Cuts a text into pieces that one request can carry: between paragraphs, else between sentences. Only white space is lost. */
export function splitManuscriptForCritique(manuscript: string, maxChars = PIECE_SIZE): string[] {
  const text = manuscript.replace(/\r\n?/g, '\n').trim();
  if (text.length <= maxChars) return text ? [text] : [];
  const pieces: string[] = [];
  let growing = '';
  const close = () => {
    pieces.push(growing);
    growing = '';
  };
  for (const paragraph of text.split(/\n{2,}/)) {
    for (const part of paragraph.length > maxChars ? paragraph.match(sentencePattern)! : [paragraph]) {
      const unit = part.trim();
      if (!unit) continue;
      if (growing.length + 2 + unit.length > maxChars) close();
      if (unit.length > maxChars) pieces.push(...slicesOf(unit, maxChars));
      else growing = growing ? `${growing}\n\n${unit}` : unit;
    }
  }
  close();
  return pieces.filter(Boolean);
}

function slicesOf(sentence: string, maxChars: number): string[] {
  const slices: string[] = [];
  for (let from = 0; from < sentence.length; ) {
    const to = wholeCharacterEnd(sentence, from + maxChars);
    slices.push(sentence.slice(from, to).trim());
    from = to;
  }
  return slices;
}

const labelled = (label: string, texts: readonly string[]) => texts.map((text, index) => `${label} ${index + 1}:\n${text}`);
const joined = (level: readonly string[]) => level.join('\n\n');

function batchesOf(level: readonly string[]): string[][] {
  const batches: string[][] = [];
  let room = -1;
  for (const item of level) {
    if (item.length > room) {
      batches.push([]);
      room = NOTES_BUDGET;
    }
    batches.at(-1)!.push(item);
    room -= item.length;
  }
  return batches;
}

/** Has notes condensed, batch by batch and pass by pass, until one request can carry them. Rejects when a pass gains nothing. */
export async function condenseCritiqueNotes(notes: readonly string[], condense: (batch: string) => Promise<string>): Promise<string> {
  let level = labelled('TEILANALYSE', notes);
  while (joined(level).length > NOTES_BUDGET) {
    const replies: string[] = [];
    for (const batch of batchesOf(level)) replies.push(await condense(joined(batch)));
    const next = labelled('ZWISCHENSYNTHESE', replies);
    if (joined(next).length >= joined(level).length) throw new Error('Befunde konnten nicht weiter verdichtet werden.');
    level = next;
  }
  return joined(level);
}
