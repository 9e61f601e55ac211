/** Takes away what a model says about its text: before it, below it and between lines of dashes. */
import { withoutThoughts } from '../../lib/ollama';
import { withoutChapterLine } from './chapter-line';
import { Sent } from './sent';

const LONGEST_COURTESY = 160;

const yes = '(sehr )?(gerne?|natürlich|selbstverständlich|klar|okay|alles klar|sure|certainly|of course)';
const hereIs = 'hier (ist|sind|kommt|kommen|habe ich)';
const version = '(fort|weiter)(setz|führ)ung|fassung|version|überarbeitung|überarbeitete[rsnm]?|vorschl[aä]g|variante|entwurf';
const part = 'text|szene|dialog|cliffhanger|abs[aä]tz|abschnitt|passage|kapitel|synonym|wörter|idee|alternativ';
const reworked = 'überarbeitet|verbessert|gestrafft|gekürzt|angepasst|erweitert|fortgesetzt|fortgeführt|weitergeführt';
/** "Hier ist die Fortsetzung unseres Weges" belongs to a novel. */
const notOurs = `(?!\\S* unsere[rs] (?!.*(${part}|geschichte|roman)))`;

// A sentence of a novel may begin like a courtesy ("Natürlich wußte Dubslav …", "Ich hoffe, dachte er …"), so each has to speak of the answer.
const greetings = (name: string) => [
  '(gerne?|okay|sure)[!:]$',
  `${yes}\\s*[!.,:–-]\\s*(hier|here|ich (habe|werde))\\b.*:$`,
  `(gerne?[.,]|${yes}!)\\s*ich habe\\b.*(${name}|${version}|${part})`,
  `${yes}[.,]\\s*ich habe\\b.*(${name}|${part}).*(${reworked})`,
  `${hereIs}\\b.*(${name}|${version}|${part})${notOurs}.*:$`,
  `(${yes}\\s*[!.,:–-]+\\s*)?${hereIs}\\b.*(${version})${notOurs}[^,:]*[.!]$`,
  '(basierend auf|als (dein )?schreibcoach|here (is|are))\\b.*:$',
  `(mein |meine )?(${name}|${version})( \\S+)?:$`,
];
const farewells = [
  'ich hoffe,? (das|dies|es|die|der|diese|dieser)( \\S+){0,4} (hilft|gefällt|gefallen|entspricht|passt)( \\S+){0,3}[.!]$',
  '(lass|lassen sie) (es )?mich (gerne? )?wissen\\b',
  `viel (erfolg|spaß|freude|vergnügen) (beim|mit|bei)\\b.*(schreiben|lesen|arbeit|${part}|geschichte|roman|buch|manuskript|projekt)`,
  '(wenn|falls) (du|sie) \\S+,? (schreibe?|passe|überarbeite|kann|formuliere) ich\\b.*(weiter|fort|an|um|schreiben|überarbeiten|anpassen)[.!]$',
  `(soll ich|(möchtest du|möchten sie),? dass ich)\\b.*(${version}|${part}|weiterschreib).*\\?$`,
];

const isOneOf = (patterns: readonly string[], line = '') => {
  const plain = line.replace(/\*+/g, '').trim();
  return plain.length <= LONGEST_COURTESY && patterns.some(pattern => new RegExp(`^${pattern}`, 'i').test(plain));
};

/** Whether a line announces the text below it, which was asked for by this name. */
export const isGreeting = (line: string, name: string) => isOneOf(greetings(name), line);

/** What stands behind a last line of dashes and speaks of the text above it. */
const remark =
  /^[*_([]*(dies(es|er|e)? |in diese[mr] |das ende de[rs] (?=\S+ ist )|anmerkung|hinweis|erläuterung).{0,60}(kapitel|szene|text|roman|abschnitt|fortsetzung)/i;

const rule = /^\s*([-*_–—]\s*){3,}$/;
const isLeftOut = (line = '') => !line.trim() || rule.test(line);

/** The text without courtesies. `name` is what it was asked for by; what the author's own `passage` says stays. */
export function withoutCourtesies(reply: string, name = 'Antwort', passage = ''): string {
  const lines = withoutThoughts(reply)
    .replace(/\r\n?/g, '\n')
    .replace(/^\s*"""|"""\s*$/g, '')
    .trim()
    .split('\n')
    .filter(line => !/^```\w*$/.test(line));
  const hers = new Sent(passage);
  const isCourtesy = (at: number, patterns: readonly string[]) =>
    lines.filter(line => !isLeftOut(line)).length > 1 && isOneOf(patterns, lines[at]) && !hers.repeats(lines[at]!);
  const opening = () => lines.findIndex(line => !isLeftOut(line) && withoutChapterLine(line));
  const ending = () => lines.findLastIndex(line => !isLeftOut(line));
  while (isCourtesy(opening(), greetings(name))) lines.splice(opening(), 1);
  while (lines.length > 1 && isLeftOut(lines[0])) lines.shift();
  while (isCourtesy(ending(), farewells)) lines.splice(ending());
  const end = lines.findLastIndex(line => rule.test(line));
  if (end > 0 && remark.test(lines.slice(end + 1).find(line => line.trim()) ?? '')) lines.splice(end);
  while (lines.length > 1 && isLeftOut(lines.at(-1))) lines.pop();
  return lines.join('\n').trim();
}
