import type { CodexCharacter, CodexData, WorldEntity } from '../published';

const unnamed = '(unbenannt)';

/** The text between its two companions; nothing at all without a text. */
const piece = (before: string, text: string | undefined, after = '') => (text ? `${before}${text}${after}` : '');

function characterLine({ name, role, age, desc, tags }: CodexCharacter): string {
  const head = [name, role, age].filter(Boolean).join(' · ') || unnamed;
  return `- ${head}${piece(': ', desc)}${piece(' [', tags, ']')}`;
}

function worldLine({ name, type, location, desc, rules, leader, secrets }: WorldEntity): string {
  return [
    `- ${name || unnamed}`,
    piece(' (', type, ')'),
    piece(', ', location),
    piece(': ', desc),
    piece(' Regeln: ', rules, '.'),
    piece(' Anführer/in: ', leader, '.'),
    piece(' Geheimnisse: ', secrets, '.'),
  ].join('');
}

/** The name of every object by its id. Of two with one id the first counts, and characters come first. */
export function namesById({ chars, worldEntities }: CodexData): Map<string, string> {
  return new Map([...chars, ...worldEntities].reverse().map(({ id, name }) => [id, name]));
}

function relationLines(codex: CodexData): string[] {
  const names = namesById(codex);
  return codex.relations
    .filter(({ from, to }) => names.has(from) && names.has(to))
    .map(({ from, to, label }) => `- ${names.get(from)} → ${names.get(to)}${piece(': ', label)}`);
}

/** The codex as text for a prompt. A longer one is cut at `maxLength` and ends with " …". */
export function buildWorldCodexContext(codex: CodexData, maxLength = 3000): string {
  const sections = [
    ['FIGUREN:', ...codex.chars.map(characterLine)],
    ['WELT & SCHAUPLÄTZE:', ...codex.worldEntities.map(worldLine)],
    ['BEZIEHUNGEN:', ...relationLines(codex)],
  ];
  const text = sections
    .filter(lines => lines.length > 1)
    .map(lines => lines.join('\n'))
    .join('\n\n')
    .trim();
  return text.length > maxLength ? `${text.slice(0, maxLength)} …` : text;
}
