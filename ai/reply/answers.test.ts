/*
 * Runs stored model answers through the readers of several tools and pins what is kept of them.
 * Three tables sort the outcomes: answers without anything new throw NothingNew, unusable ones
 * throw UnreadableReply, and the last table names the part that stays. The helpers pair an answer
 * with the text that was sent and rebuild the request around it, since readers such as readNewText
 * and readRevision take the request along with the answer. Rows hold functions, so a reader runs
 * inside its own test and a throw fails that row alone.
 */
import { expect, test } from 'vitest';
import { readSynonyms } from '../../analysis/words/synonyms';
import type { CoverMetadata } from '../../cover/published';
import { blurbPrompt, parseBlurbSuggestions } from '../../cover/studio/blurb-request';
import { readInventions, worldWishes } from '../../planning/codex/inventions';
import { readEvents } from '../../planning/timeline/timeline-prompts';
import { readContinuityReply } from '../../review/desk/continuity-request';
import { coachPrompt, coachRequests, systemPrompts } from '../assistants/coach-prompts';
import { modelRows } from '../assistants/pacing-scores';
import { suggestionsIn } from '../chat/word-request';
import { previewText } from '../generator/chapter-text';
import { cliffhangerBrief, firstChapterBrief } from '../generator/prompts';
import { quoted } from '../manuscript-text';
import { UnreadableReply } from './data';
import { answers, story } from './model-answers.json';
import { NothingNew, readNewText, readReport, readRevision } from './prose';

/**
 * Answers of small language models to the program's own requests, as they came. The novels that were sent are Theodor Fontane's "Der
 * Stechlin" and Eduard von Keyserling's "Wellen".
 */
const reply = (name: keyof typeof answers) => answers[name].answer;

const continued = (name: keyof typeof answers) => {
  // The annotation makes `sent` optional for the whole union of entries, so one default covers
  // those that were asked about `story`.
  const { answer, sent = story }: { answer: string; sent?: string } = answers[name];
  return continuation(answer, sent);
};
/**
 * Kept apart from `continued` so that a row can also pass an answer made up from `story`. The
 * prompt holds the quoted passage, the figures and the task, because an answer that hands back any
 * of these is to be measured against it.
 */
const continuation = (answer: string, sent: string) => {
  const task = 'AUFGABE / ANWEISUNG DES AUTORS:\nSetze die aktuelle Szene direkt und nahtlos am letzten Satz des Manuskripts fort.';
  const rest = 'Schreibe 2 bis 3 lebendige Absätze mit denselben anwesenden Figuren und in der aktuellen Situation.';
  const figures = 'Zusatzinfo: HINTERLEGTE FIGUREN: Dubslav von Stechlin (Schlossherr, Vater), Woldemar (Sohn, Rittmeister)';
  return readNewText(answer, { prompt: `${quoted(sent)}\n\n${figures}\n\n${task} ${rest}`, system: '', name: 'Weiterführung' });
};
const started = (name: keyof typeof answers) => {
  // The cast lets a brief with only these three fields through; the empty lists stand for an
  // author who chose no tones or senses.
  const idea = 'Eine Lotsin findet ein Feuer, das auf keiner Karte steht.';
  return previewText(readNewText(reply(name), firstChapterBrief({ idea, tones: [], senses: [] } as never)), 1);
};
const revised = (name: 'unchanged' | 'framed') => {
  const { answer, sent } = answers[name];
  // The instruction is split off because coachPrompt takes it as an argument of its own, while the
  // other fields go on into the request. Should the coach give no request for this passage,
  // destructuring throws a TypeError and the row fails.
  const { instruction, ...request } = coachRequests.coachLektorBtn('', sent)!;
  return readRevision(answer, sent, { ...request, prompt: coachPrompt(request.context!, [], instruction), system: systemPrompts.rewrite });
};
/**
 * Numbers run from 1 to 15. An answer that covers fewer chapters is still read: the row "with
 * words of the form" expects a single entry back.
 */
const chapters = Array.from({ length: 15 }, (_, index) => ({ number: index + 1, title: 'K', text: 'a' }));
const blurbs = (name: keyof typeof answers) => {
  const { answer, sent = story }: { answer: string; sent?: string } = answers[name];
  return parseBlurbSuggestions(answer, blurbPrompt({} as CoverMetadata, sent));
};

// The copy "with a sentence of its own" is `story` with one phrase exchanged, so a small change
// within a copy must not pass as new text.
test.each<[what: string, read: () => unknown]>([
  ['a copy of the text with a slip', () => continued('copyWithSlip')],
  ['a copy between labels', () => continued('labelsAndCopies')],
  ['the prompt', () => continued('promptAgain')],
  ['an unchanged revision', () => revised('unchanged')],
  [
    'a copy with a sentence of its own',
    () => continuation(story.replace('ruhig, viel zu ruhig', 'so leise, dass er den Wind am Fenster hörte'), story),
  ],
  ['a copy of the last pages with two lines', () => continued('lastPages')],
  ['the story as a report', () => readReport(story, `Analysiere:\n${quoted(story)}`)],
])('%s is nothing new, and the author is told so', (_, read) => {
  // A class as argument is checked by instanceof, so an UnreadableReply or a TypeError would not
  // satisfy these rows.
  expect(read).toThrow(NothingNew);
});

// These answers repeat the form they were given instead of filling it, or send data where prose
// was wanted. An empty result would look like a finding, so the readers have to throw.
test.each<[what: string, read: () => unknown]>([
  ['data for prose', () => continued('data')],
  ['the form for a curve', () => modelRows(reply('pacingForm'), chapters)],
  ['the form for events', () => readEvents(reply('eventsFromForm'), story)],
  ['issues half from the form', () => readContinuityReply(reply('issuesFromForm'), story)],
  ['checks from the form', () => readContinuityReply(reply('checksFromForm'), story)],
])('%s can’t be read, so nothing stored is replaced', (_, read) => {
  expect(read).toThrow(UnreadableReply);
});

/**
 * Patterns anchored at both ends pin the first and last words of what is kept, so a label before
 * it or a remark after it fails the row. The flag `s` lets the dot cross line breaks; without it
 * the stretch between must be a single line.
 */
const sentences = (pattern: RegExp) => expect.stringMatching(pattern);

// The answer `yearOfTheForm` is read twice: against `story` its three events lose their year,
// against a text that names 1894 they keep it. The year thus depends on the book and not on the
// answer alone. Where `rest` is the reply itself, nothing may be cut, although words of the text
// recur in it. An empty list means that the entries were dropped without an error.
test.each<[what: string, read: () => unknown, rest: unknown]>([
  ['short sentences that stand in the text too', () => continued('shortEchoes'), reply('shortEchoes')],
  ['new sentences that take up words of the text', () => continued('takesUpWords'), reply('takesUpWords')],
  [
    'a cliffhanger under its name',
    () => readNewText(reply('announced'), cliffhangerBrief(answers.announced.sent)),
    sentences(/^Ernestine flüsterte.*Wie konnte er das nicht\?$/),
  ],
  ['a revision below the passage', () => revised('framed'), sentences(/^Der Morgen dämerte, .* Dämm\.$/)],
  ['a row with words of the form', () => modelRows(reply('pacingWords'), chapters), [expect.objectContaining({ score: 8, critique: '' })]],
  ['a new beginning before a copy', () => continued('newBeginning'), sentences(/^Jonas sah das Feuer an.*was geschehen war\.$/)],
  ['a new beginning before the whole story', () => continued('storyAgain'), sentences(/^Es ist mit .*nach dem Meer\.$/s)],
  ['a remark below the chapter', () => started('remarkBelow'), sentences(/^--- Kapitel 1 ---\n\nDie Welt lag.*Karte zurückgebracht\.$/s)],
  ['a line above the heading', () => started('ruleAboveHeading'), sentences(/^--- Kapitel 1 ---\n\nAm frühen Nachmittag/)],
  ['half sentences for words', () => suggestionsIn(reply('halfSentences')), []],
  ['the task for words', () => suggestionsIn(reply('wordsOfTheTask')), []],
  ['explained words', () => readSynonyms(reply('bracketsAndRepeats'), 'schlafen'), ['ruhen', 'ruhige']],
  [
    'events in the year of the form',
    () => readEvents(reply('yearOfTheForm'), story),
    Array(3).fill(expect.objectContaining({ year: null, chapter: '' })),
  ],
  [
    'events of a book that names this year',
    () => readEvents(reply('yearOfTheForm'), 'Es war im Herbst 1894.'),
    Array(3).fill(expect.objectContaining({ year: 1894, chapter: '' })),
  ],
  [
    'an invented quote',
    () => readContinuityReply(reply('oneInventedQuote'), story).issues,
    [expect.objectContaining({ quote: 'Jonas setzte sich neben sie.' })],
  ],
  ['one field and seven hints', () => readInventions(reply('worldMostlyForm'), worldWishes), [['desc', sentences(/^Klar/)]]],
  ['the requirements for blurbs', () => blurbs('requirements'), []],
  ['sentences of the book for blurbs', () => blurbs('blurbsFromTheBook'), []],
])('of %s the model’s own part stays', (_, read, rest) => {
  // toEqual also applies matchers nested in lists and compares the length, so an entry too many
  // fails as well as a missing one.
  expect(read()).toEqual(rest);
});
