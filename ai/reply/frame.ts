/** What a prompt puts around the author's text. Small models send it back with theirs. */
import { literally } from '../../lib/text';
import { isGreeting } from './courtesies';

/** The passages between lines of three quotation marks. */
export const quotedIn = (prompt: string) => [...prompt.matchAll(/"""\n?(.*?)\n?"""/gs)].map(([, passage]) => passage!);

const MARKS = '"„“”»«';
/** With the group the mark opens something. */
const mark = new RegExp(`[${MARKS}](?=([${MARKS}‹›‚‘’']*[^\\s.,;:!?)\\]${MARKS}‹›‚‘’'])?)`, 'g');

/** Whether one pair of these marks holds the whole text, which doesn't only begin and end with a speech. */
function isQuote(text: string, marks = MARKS): boolean {
  let depth = 0;
  const found = [...text.matchAll(mark)].filter(([sign]) => marks.includes(sign));
  const end = found.find(({ index, 1: opens }) => (depth += opens || !index ? 1 : -1) <= 0);
  return found[0]?.index === 0 && end?.index === text.length - 1;
}

/**
 * A revision without the label that stood above the passage in the prompt, and without the quotation marks around it; those of the passage
 * itself stay. Where the model sends the passage first, the revision is what stands below that, under a heading of its own.
 */
export function withoutFrame(revision: string, passage: string, prompt: string, name: string): string {
  const [, label] = /^\[([^\n]+)\]:\n"/.exec(prompt) ?? [];
  const above = label ? new RegExp(`^[*[]*${literally(label)}[*\\]]*:[*\\s]*`, 'i').exec(revision) : null;
  let text = revision.slice(above?.[0].length);
  if (above) {
    const lines = text.split('\n');
    text = lines
      .slice(lines.findLastIndex(line => isGreeting(line, name) && !passage.includes(line)) + 1)
      .join('\n')
      .trim();
  }
  const inner = text.slice(1, -1);
  return isQuote(text, '"') && (!isQuote(passage) || isQuote(inner)) ? inner.trim() : text;
}
