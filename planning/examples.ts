/** A new work's panels begin with examples. Until the author has changed one, it is no part of her story and no model hears of it. */
import { type CodexObject, codex, earlierWorldEntities, seedCodex } from './codex/codex-data';
import { touches } from './codex/relations';
import type { CodexData, StoryFacts } from './published';
import { seedEvents, timeline } from './timeline/timeline-data';

/** Everything that is written in an entry. Where its card lies and which of its fields are empty doesn't count. */
function wordsOf(value: unknown): string[] {
  if (typeof value !== 'object' || !value) return value ? [String(value)] : [];
  return Object.entries(value).flatMap(([name, member]) => (name === 'x' || name === 'y' ? [] : wordsOf(member)));
}

function without<Entry>(examples: readonly Entry[], entries: readonly Entry[], isUsed = (_: Entry) => false): Entry[] {
  const written = (entry: Entry) => wordsOf(entry).sort().join('\n');
  const untouched = new Set(examples.map(written));
  return entries.filter(entry => isUsed(entry) || !untouched.has(written(entry)));
}

/** A work's codex as far as the author has made it: also what she has only joined to something. */
export function ownCodex(workId: string): CodexData {
  const { chars, worldEntities, relations } = codex.read(workId);
  const examples = seedCodex();
  const places = [...examples.worldEntities, ...earlierWorldEntities()];
  const drawn = without(examples.relations, relations);
  const isJoined = ({ id }: CodexObject) => drawn.some(touches(id));
  return { chars: without(examples.chars, chars, isJoined), worldEntities: without(places, worldEntities, isJoined), relations };
}

/** The same with her events. */
export function storyFacts(workId: string): StoryFacts {
  const { chars, worldEntities } = ownCodex(workId);
  return { chars, worldEntities, timeline: without(seedEvents(), timeline.read(workId)) };
}
