/** A new work's panels begin with examples. Until the author has changed one, it is no part of her story and no model hears of it. */
import { codex, earlierWorldEntities, seedCodex } from './codex/codex-data';
import type { CodexData, StoryFacts } from './published';
import { seedEvents, timeline } from './timeline/timeline-data';

/** Everything that is written in an entry. Where its card lies and which of its fields are empty doesn't count. */
function wordsOf(value: unknown): string[] {
  if (typeof value !== 'object' || !value) return value ? [String(value)] : [];
  return Object.entries(value).flatMap(([name, member]) => (name === 'x' || name === 'y' ? [] : wordsOf(member)));
}

function without<Entry>(examples: readonly Entry[], entries: readonly Entry[]): Entry[] {
  const written = (entry: Entry) => wordsOf(entry).sort().join('\n');
  const untouched = new Set(examples.map(written));
  return entries.filter(entry => !untouched.has(written(entry)));
}

/** A work's codex as far as the author has made it. */
export function ownCodex(workId: string): CodexData {
  const { chars, worldEntities, relations } = codex.read(workId);
  const examples = seedCodex();
  const places = [...examples.worldEntities, ...earlierWorldEntities()];
  return { chars: without(examples.chars, chars), worldEntities: without(places, worldEntities), relations };
}

/** The same with her events. */
export function storyFacts(workId: string): StoryFacts {
  const { chars, worldEntities } = ownCodex(workId);
  return { chars, worldEntities, timeline: without(seedEvents(), timeline.read(workId)) };
}
