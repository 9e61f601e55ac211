/** Reads what a model sent when it was asked for text: for the book, as a revision of a passage, as an answer, or as a report. */
import { hasSeveralSentences, sentenceEnd } from '../../lib/text';
import { withoutCourtesies } from './courtesies';
import { UnreadableReply } from './data';
import { quotedIn, withoutFrame } from './frame';
import { jsonIn } from './json';
import { Sent } from './sent';

const ADVICE = 'Versuche es noch einmal oder wähle unter „System“ ein anderes Modell.';

/** A request for text that is meant for the book. */
export interface TextQuestion {
  prompt: string;
  system: string;
  /** What prompt and button call that text ("Cliffhanger"): by this name a model announces it. */
  name: string;
  /** The author's own words in the prompt, which the model may take up. */
  wishes?: readonly string[];
}

/** The model has added nothing. Its message can be shown, and is no failure. */
export class NothingNew extends Error {}

function refuseData(text: string) {
  const isData = jsonIn(text).some(({ value, length }) => typeof value === 'object' && length > text.length / 2);
  if (isData) throw new UnreadableReply();
}

/** A shorter passage is no sentence that would be taken out of an answer. */
const SHORTEST_PASSAGE = 30;

/** What went out, without these passages, which may stand in the answer too. */
function sentWithout({ prompt, system }: TextQuestion, passages: readonly string[] = []): Sent {
  const long = passages.filter(({ length }) => length >= SHORTEST_PASSAGE);
  return new Sent(...[prompt, system].map(part => long.reduce((rest, passage) => rest.replaceAll(passage, ' '), part)));
}

/** Fewer words at the seam may be the same by chance. */
const SHORTEST_SEAM = 3;

/** Where the words end with which an answer repeats the last ones of the text that it goes on from; 0 when it has none. */
function seamOf(answer: string, before: string): number {
  const words = (text: string) => [...text.matchAll(/[\p{L}\p{N}]+/gu)];
  const [last, first] = [words(before.slice(-1000)), words(answer.slice(0, 1000))];
  for (let length = Math.min(last.length, first.length); length >= SHORTEST_SEAM; length--) {
    const end = first[length - 1]!;
    if (last.slice(-length).every(([word], index) => word === first[index]![0])) return end.index + end[0].length;
  }
  return 0;
}

const ownEnd = new RegExp(`^${sentenceEnd}`);
const firstSentence = new RegExp(`^.*?(${sentenceEnd}\\s+|$)`, 's');
const wholeSentences = new RegExp(`^.*${sentenceEnd}\\s+`, 's');

/**
 * The answer without what it repeats at its beginning, where that was half a sentence ("Sie öffnete die" – "Sie öffnete die Tür") or a new one
 * follows. Else it goes on in the last sentence of the text: that one stays whole, and comes apart from the rest.
 */
function splitAtSeam(answer: string, before: string): [goesOn: string, rest: string] {
  const seam = seamOf(answer, before);
  if (!seam) return ['', answer];
  const [repeated, rest] = [answer.slice(0, seam), answer.slice(seam)];
  const end = /[^\p{L}\p{N}]*$/u.exec(before)![0].trimEnd();
  const next = rest.startsWith(end) ? rest.slice(end.length) : rest.replace(ownEnd, '');
  const wasWhole = /[.!?]/.test(end.replace('...', ''));
  const hasEnded = next !== rest || /^\s*(\n|$)/.test(rest);
  if (!wasWhole || (hasEnded && /^(\s+[^\s\p{Ll}]|$)/u.test(next))) return ['', next.trim()];
  const [more] = firstSentence.exec(rest)!;
  return [repeated.replace(wholeSentences, '') + more, rest.slice(more.length)];
}

/** New text for the book, without the sentences of the question. Empty for an empty reply; throws when nothing new or no text came. */
export function readNewText(reply: string, question: TextQuestion): string {
  const text = withoutCourtesies(reply, question.name);
  refuseData(text);
  const before = quotedIn(question.prompt).at(-1) ?? '';
  const [goesOn, rest] = splitAtSeam(text, before);
  const fresh = (goesOn + sentWithout(question, question.wishes).without(rest, before)).trim();
  if (text && !fresh) throw new NothingNew(`Die KI hat nur wiederholt, was schon dasteht. ${ADVICE}`);
  return withoutCourtesies(fresh, question.name);
}

const flat = (text: string) => text.replace(/\s+/g, ' ').trim();
/** A model that copies a passage may lose its end. */
const WHOLE = 0.9;
/** Whether a model has sent a passage back as it was. */
const isSentBack = (text: string, passage: string) =>
  !!text.trim() && flat(passage).includes(flat(text)) && flat(text).length >= WHOLE * flat(passage).length;

/** A passage as the model has revised it. Throws when nothing was changed, or when the task came back instead. */
export function readRevision(reply: string, passage: string, question: TextQuestion): string {
  const { prompt, name, wishes = [] } = question;
  const revised = withoutCourtesies(reply, name, passage);
  refuseData(revised);
  const text = sentWithout(question, [passage, ...wishes]).without(revised);
  if (revised && !text) throw new NothingNew(`Die KI hat nur die Aufgabe wiederholt. ${ADVICE}`);
  const bare = withoutFrame(withoutCourtesies(text, name, passage), passage, prompt, name);
  if (isSentBack(bare, passage)) throw new NothingNew('Die KI hat an diesem Text nichts geändert.');
  return bare;
}

const ONLY_REPEATED = `Die KI hat nur deinen Text wiederholt und nichts dazu gesagt. ${ADVICE}`;

/**
 * What a model answers to a question of the author's, as it came: she may have asked for a quote, or for commas. Throws when nothing but the
 * whole text came back.
 */
export function readAnswer(reply: string, prompt: string): string {
  const unquoted = (text: string) => text.replace(/["„“”»«]/g, ' ');
  const isText = quotedIn(prompt).some(passage => isSentBack(unquoted(reply), unquoted(passage)));
  if (isText && hasSeveralSentences(reply)) throw new NothingNew(ONLY_REPEATED);
  return reply.trim();
}

/** What a model says about a text. It may quote or tighten it; throws when it has only repeated it. */
export function readReport(reply: string, prompt: string): string {
  if (new Sent(...quotedIn(prompt)).holdsAll(reply)) throw new NothingNew(ONLY_REPEATED);
  return reply.trim();
}
