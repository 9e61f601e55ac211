import {
  type PromptExcerpt,
  quoted,
  readList,
  readObject,
  replyText,
  Sent,
  truncationNoteFor,
  UnreadableReply,
  withoutMarks,
} from '../../ai/published';
import { withoutThoughts } from '../../lib/ollama';
import { isObject } from '../../lib/store/work-record';
import { hasSeveralSentences } from '../../lib/text';
import type { CodexCharacter, StoryFacts, TimelineEvent, WorldEntity } from '../../planning/published';

export type ContinuityIssue = Record<'pillar' | 'severity' | 'target' | 'page' | 'quote' | 'issue' | 'solution', string>;
export type ContinuityPassed = Record<'pillar' | 'target' | 'summary', string>;

export interface ContinuityFindings {
  issues: ContinuityIssue[];
  passed: ContinuityPassed[];
}

export const CONTINUITY_ROLE =
  'Du bist ein erfahrener Roman-Lektor. Du erkennst natürliche Handlungsfortschritte und meldest nur echte logische Brüche.';

const orDash = (value: unknown) => replyText(value) || '–';

function characterLine({ name, role, age, appearance, desc }: CodexCharacter): string {
  const looks = isObject(appearance) ? `${replyText(appearance.build)} ${replyText(appearance.features)}`.trim() : '';
  return `[Figur ${replyText(name)}]: Rolle: ${orDash(role)}, Alter: ${orDash(age)}, Aussehen: ${looks}, Merkmale: ${replyText(desc)}`;
}

const worldLine = ({ name, type, location, desc }: WorldEntity) =>
  `[Schauplatz/Objekt ${replyText(name)}]: Typ: ${orDash(type)}, Ort: ${orDash(location)}, Beschreibung: ${replyText(desc)}`;

const eventLine = ({ date, year, title, chars }: TimelineEvent) =>
  `[Ereignis ${replyText(date) || replyText(year) || 'Zeit'}]: ${replyText(title)} - Figuren: ${replyText(chars)}`;

const form = {
  issues: [
    {
      pillar: 'char',
      severity: 'critical',
      target: 'betroffene Figur oder betroffenes Element',
      page: 1,
      quote: 'exaktes Zitat der problematischen Stelle',
      issue: 'Begründung, worin der Bruch liegt',
      solution: 'konkreter Lösungsvorschlag',
    },
  ],
  passed: [
    {
      pillar: 'location',
      target: 'geprüfter Bereich, geprüfte Figur oder Handlung',
      summary: 'warum es stimmig ist',
    },
  ],
};

/** Asks for the breaks between a text and the facts of its story, as JSON. */
export function continuityPrompt(excerpt: PromptExcerpt, { chars, worldEntities, timeline }: StoryFacts): string {
  return `Führe eine logische 5-Säulen-Kontinuitätsprüfung für den folgenden MANUSKRIPTTEXT durch.
${truncationNoteFor(excerpt, 'Manuskripttext')}
1. MANUSKRIPTTEXT (Hauptfokus):
${quoted(excerpt.text)}

2. HINTERLEGTE FAKTEN DER WELT (Referenz):
FIGUREN:
${chars.map(characterLine).join('\n') || 'Keine Figuren hinterlegt.'}

SCHAUPLÄTZE & ORTE:
${worldEntities.map(worldLine).join('\n') || 'Keine Schauplätze hinterlegt.'}

TIMELINE:
${timeline.map(eventLine).join('\n') || 'Keine Timeline hinterlegt.'}

STRENGE LEKTORATSREGELN GEGEN FEHLALARME (UNBEDINGT BEACHTEN):
- Lies aufmerksam und achte auf die natürliche Reihenfolge der Ereignisse.
- Stellt eine Figur ein Getränk, eine Speise oder etwas anderes Verbrauchbares ab oder leert es, und bekommt oder bestellt sie später ein weiteres, ist das KEIN Fehler (es ist ein neues Glas). Melde so etwas NIEMALS.
- Wechsel des Raums oder der Position innerhalb einer Szene sind gewollte Schritte der Handlung.
- Melde NIEMALS, dass eine hinterlegte Figur nicht vorkommt oder fehlt.
- Steht oben ein "HINWEIS ZUR TEXTLÄNGE", dann ist das abrupte Ende technisch bedingt. Melde es nicht als offenes Ende, fehlende Auflösung oder Widerspruch.
- Melde NUR echte Brüche:
  a) Eine Figur tut Unmögliches (sie greift mit gefesselten Händen nach etwas, eine tote Figur handelt weiter).
  b) Aussehen oder Persönlichkeit brechen nachweislich mit den hinterlegten Fakten.
  c) Eine Figur kennt geheime Informationen, ohne sie erfahren zu haben.
  d) Gegenstände ändern ohne jede Handlung wie durch Zauberei ihren Zustand (ein Mantel wird ausgezogen und im selben Satz noch getragen).

AUSGABEFORMAT:
Antworte strikt mit einem gültigen JSON-Objekt ohne Begleittext, in dieser Form:
${JSON.stringify(form, null, 2)}
"pillar" ist nur "char", "knowledge", "location", "time" oder "item". "severity" ist "critical" bei schweren Widersprüchen und "warning" bei möglichen Unklarheiten. Findest du keine Fehler, bleibt "issues" eine leere Liste.`;
}

/** Models also name a pillar in German. */
const pillars: [name: RegExp, pillar: string][] = [
  [/^(char|figur|person)/, 'char'],
  [/^(know|wissen)/, 'knowledge'],
  [/^(loc|ort|schauplatz)/, 'location'],
  [/^(time|zeit)/, 'time'],
  [/^(item|gegenst|objekt|plot)/, 'item'],
];

function pillarOf(value: unknown): string {
  const name = replyText(value).toLowerCase();
  return pillars.find(([sign]) => sign.test(name))?.[1] ?? name;
}

function readIssue(entry: unknown): ContinuityIssue | null {
  const fields = typeof entry === 'string' ? { issue: entry } : entry;
  if (!isObject(fields)) return null;
  const issue = {
    pillar: pillarOf(fields.pillar),
    severity: replyText(fields.severity).toLowerCase() === 'critical' ? 'critical' : 'warning',
    target: replyText(fields.target),
    page: replyText(fields.page),
    quote: replyText(fields.quote),
    issue: withoutMarks(replyText(fields.issue)),
    solution: withoutMarks(replyText(fields.solution)),
  };
  return issue.issue || issue.quote || issue.target ? issue : null;
}

function readPassed(entry: unknown): ContinuityPassed | null {
  const fields = typeof entry === 'string' ? { summary: entry } : entry;
  if (!isObject(fields)) return null;
  const passed = { pillar: pillarOf(fields.pillar), target: replyText(fields.target), summary: withoutMarks(replyText(fields.summary)) };
  return Object.values(passed).some(Boolean) ? passed : null;
}

/** Sentences of the book are no finding; a single one may well be what was checked. */
const isCopied = (finding: string, sent: Sent) => hasSeveralSentences(finding) && sent.repeats(finding);

function readReport({ issues, passed }: Record<string, unknown>, sent: Sent): ContinuityFindings | null {
  if (!Array.isArray(issues) && !Array.isArray(passed)) return null;
  const named = Array.isArray(issues) ? issues : isObject(issues) ? [issues] : [];
  const checks = Array.isArray(passed) ? passed : [];
  const report = {
    issues: named.map(readIssue).filter(each => isFounded(each, sent)),
    passed: checks.map(readPassed).filter((each): each is ContinuityPassed => each !== null && !isCopied(each.summary, sent)),
  };
  // What can't be read or is made up must not come out as "no objections".
  const isLost = named.length ? !report.issues.length : checks.length > 0 && !report.passed.length;
  return isLost ? null : report;
}

/**
 * A passage that stands nowhere in the text is made up, and so is what is said of it. Models quote loosely: "er" becomes "[Marcus]". Beside
 * such a quote a copy of the book says nothing; beside an exact one it may set two sentences against each other.
 */
const isFounded = (issue: ContinuityIssue | null, sent: Sent): issue is ContinuityIssue =>
  issue !== null && (!issue.quote || sent.quotes(issue.quote) || (sent.repeats(issue.quote) && !isCopied(issue.issue, sent)));

/**
 * The report in a reply to this prompt, which may also be a bare list of issues. Throws `UnreadableReply` rather than let anything pass
 * unread.
 */
export function readContinuityReply(reply: string, prompt: string): ContinuityFindings {
  const sent = new Sent(prompt);
  try {
    return readObject(reply, fields => readReport(fields, sent), form);
  } catch {
    const bare = withoutThoughts(reply)
      .replace(/```(json)?/g, '')
      .trim();
    if (/^\[\s*\]$/.test(bare)) return { issues: [], passed: [] };
    const issues = /^[^{]*\[\s*\{/.test(bare) ? readList(bare, readIssue, form).filter(each => isFounded(each, sent)) : [];
    if (!issues.length) throw new UnreadableReply();
    return { issues, passed: [] };
  }
}
