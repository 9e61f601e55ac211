/** Reads what a model sent when it was asked for text: for the book, as a revision of a passage, or as a report. */
import { withoutThoughts } from '../../lib/ollama';
import { UnreadableReply } from './data';
import { jsonIn } from './json';
import { Sent } from './sent';

const ADVICE = 'Versuche es noch einmal oder wähle unter „System“ ein anderes Modell.';
const LONGEST_COURTESY = 160;

// A sentence of a novel may begin like a courtesy ("Natürlich wußte Dubslav …", "Ich hoffe, dachte er …"), so each has to speak of the answer.
const yes = '(sehr )?(gerne?|natürlich|selbstverständlich|klar|okay|alles klar|sure|certainly|of course)';
const version = '(fortsetzung|fassung|version|überarbeitung|überarbeitete|vorschl[aä]g|variante|entwurf)';
const work = `(${version}|text|szene|absätz|abschnitt|passage|kapitel|synonym|wörter|idee|alternativ)`;
const greetings = [
  '(gerne?|okay|sure)[!:]$',
  `${yes}\\s*[!.,:–-]\\s*(hier|ich (habe|werde))\\b.*:$`,
  `(${yes}\\s*[!.,:–-]+\\s*)?hier (ist|sind|kommt|kommen|habe ich)\\b.{0,60}${version}[^,]*[:.!]$`,
  `${yes}\\s*[!.,:–-]+\\s*ich habe\\b.*${work}`,
  `hier (ist|sind|kommt|kommen)\\b.*${work}.*:$`,
  '(basierend auf|als (dein )?schreibcoach|here (is|are))\\b.*:$',
  `(mein |meine )?(${version}|überarbeiteter text)( \\S+)?:$`,
];
const farewells = [
  'ich hoffe,? (das|dies|es|die|der|diese|dieser)( \\S+){0,4} (hilft|gefällt|gefallen|entspricht|passt)( \\S+){0,3}[.!]$',
  '(lass|lassen sie) (es )?mich (gerne? )?wissen\\b',
  'viel (erfolg|spaß|freude|vergnügen) (beim|mit|bei)\\b',
  '(wenn|falls) (du|sie) \\S+,? (schreibe?|passe|überarbeite|kann|formuliere) ich\\b.*(weiter|fort|an|um|schreiben|überarbeiten|anpassen)[.!]$',
  `(soll ich|(möchtest du|möchten sie),? dass ich)\\b.*(${work}|weiterschreib).*\\?$`,
];

/** What stands behind a last line of dashes and speaks of the text above it. */
const remark =
  /^[*_([]*(dies(es|er|e)? |in diese[mr] |anmerkung|hinweis|erläuterung).{0,60}(kapitel|szene|text|roman|abschnitt|fortsetzung)/i;

const rule = /^\s*([-*_–—]\s*){3,}$/;
const isOneOf = (patterns: readonly string[], line: string) => {
  const plain = line.replace(/\*+/g, '').trim();
  return plain.length <= LONGEST_COURTESY && patterns.some(pattern => new RegExp(`^${pattern}`, 'i').test(plain));
};

/** The text without what a model says about it before, below and around it. */
export function withoutCourtesies(reply: string): string {
  const lines = withoutThoughts(reply)
    .replace(/\r\n?/g, '\n')
    .replace(/^\s*"""|"""\s*$/g, '')
    .trim()
    .split('\n')
    .filter(line => !/^```\w*$/.test(line));
  const text = lines.filter(line => line.trim());
  const isLeftOut = (line = '') => !line.trim() || rule.test(line);
  if (text.length > 1 && isOneOf(greetings, text[0]!)) lines.splice(0, lines.indexOf(text[0]!) + 1);
  while (lines.length > 1 && isLeftOut(lines[0])) lines.shift();
  if (text.length > 1 && isOneOf(farewells, text.at(-1)!)) lines.splice(lines.lastIndexOf(text.at(-1)!));
  const end = lines.findLastIndex(line => rule.test(line));
  if (end > 0 && remark.test(lines.slice(end + 1).find(line => line.trim()) ?? '')) lines.splice(end);
  while (lines.length > 1 && isLeftOut(lines.at(-1))) lines.pop();
  return lines.join('\n').trim();
}

/** Its first line when that names a chapter; where dashes or stars close the name, the text behind them stays. */
const chapterLine =
  /^[-–—\s#§*]*(?:Kapitel\s*\d+|(?:Prolog|Epilog)(?!\p{L}))(?:[^\n]*?(?:-{3,}|\*\*)(?=[ \t]*[^\s*-])|[^\n]{0,80}(?=\n|$))\s*/iu;
const markedLine = /^---[^\n]*?---\s*/;

/** The text without a chapter's line or a stretch between dashes at its beginning. */
export const withoutChapterLine = (text: string) => text.replace(chapterLine, '').replace(markedLine, '').trim();

/** The model has added nothing. Its message can be shown, and is no failure. */
export class NothingNew extends Error {}

function proseOf(reply: string): string {
  const text = withoutCourtesies(reply);
  const isData = jsonIn(text).some(({ value, length }) => typeof value === 'object' && length > text.length / 2);
  if (isData) throw new UnreadableReply();
  return text;
}

/** What was asked: prompt and system prompt. */
type Question = readonly string[];

/** A shorter passage is no sentence that would be taken out of an answer. */
const SHORTEST_PASSAGE = 30;

/** The question without these passages, which may stand in the answer too. */
const leavingOut = (question: Question, passages: Question) =>
  question.map(part =>
    passages.filter(({ length }) => length >= SHORTEST_PASSAGE).reduce((rest, passage) => rest.replaceAll(passage, ' '), part),
  );

const quotedIn = (prompt = '') => [...prompt.matchAll(/"""\n?(.*?)\n?"""/gs)].map(([, passage]) => passage!);

/** Fewer words at the seam may be the same by chance. */
const SHORTEST_SEAM = 3;

/** Where an answer begins with the last words of the text that it goes on from ("Sie öffnete die" – "Sie öffnete die Tür"), they go. */
function withoutSeam(answer: string, before: string): string {
  const words = (text: string) => [...text.matchAll(/[\p{L}\p{N}]+/gu)];
  const [last, first] = [words(before.slice(-1000)), words(answer.slice(0, 1000))];
  for (let length = Math.min(last.length, first.length); length >= SHORTEST_SEAM; length--) {
    const isSame = last.slice(-length).every(([word], index) => word === first[index]![0]);
    if (!isSame) continue;
    const rest = answer.slice(first[length - 1]!.index + first[length - 1]![0].length);
    const end = /[^\p{L}\p{N}]*$/u.exec(before)![0].trimEnd();
    return (end && rest.startsWith(end) ? rest.slice(end.length) : rest).trim();
  }
  return answer;
}

/**
 * New text for the book, without the sentences of the question; `wishes` are the author's own words in it, which the model may take up.
 * Empty for an empty reply; throws when nothing new or no text came.
 */
export function readNewText(reply: string, question: Question, wishes: Question = []): string {
  const text = proseOf(reply);
  const fresh = new Sent(...leavingOut(question, wishes)).without(withoutSeam(text, quotedIn(question[0]).at(-1) ?? ''));
  if (text && !fresh) throw new NothingNew(`Die KI hat nur wiederholt, was schon dasteht. ${ADVICE}`);
  return fresh;
}

const flat = (text: string) => text.replace(/\s+/g, ' ').trim();
/** A model that copies a passage may lose its end. */
const WHOLE = 0.9;

/** A passage as the model has revised it. Throws when nothing was changed, or when the task came back instead. */
export function readRevision(reply: string, passage: string, question: Question, wishes: Question = []): string {
  const [revised, before] = [proseOf(reply), flat(passage)];
  const text = new Sent(...leavingOut(question, [passage, ...wishes])).without(revised);
  const now = flat(text).replace(/^"(.*)"$/, '$1');
  if (revised && !text) throw new NothingNew(`Die KI hat nur die Aufgabe wiederholt. ${ADVICE}`);
  if (now && before.includes(now) && now.length >= WHOLE * before.length)
    throw new NothingNew('Die KI hat an diesem Text nichts geändert.');
  return text;
}

/** What a model says about a text. It may quote or tighten it; throws when it has only repeated it. */
export function readReport(reply: string, [prompt]: Question): string {
  if (new Sent(...quotedIn(prompt)).holdsAll(reply))
    throw new NothingNew(`Die KI hat nur deinen Text wiederholt und nichts dazu gesagt. ${ADVICE}`);
  return reply.trim();
}
