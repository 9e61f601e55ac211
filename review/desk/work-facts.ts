import { replyText } from '../../ai/published';
import { jsonOr } from '../../lib/store/key-value';
import { workKeys } from '../../lib/store/stored-keys';
import { isObject } from '../../lib/store/work-record';
import type { StoryFacts } from '../../planning/published';
import { findWork, titleInBook, untitled } from '../../works/published';
import type { LektorWorkMeta } from './critique-prompts';

// What other rooms have stored about a work, for the desk's prompts. Whatever can't be read counts as not there.

function recordAt(key: string): Record<string, unknown> {
  const stored = jsonOr<unknown>(key, null);
  return isObject(stored) ? stored : {};
}

/** The characters, world entries and events that the author has given a work. */
export const storyFacts = (workId: string): StoryFacts => window.getStoryFacts?.(workId) ?? { chars: [], worldEntities: [], timeline: [] };

/** The names of a work's characters, each once. */
export function getKnownCharacterNames(workId: string): string[] {
  return [...new Set(storyFacts(workId).chars.map(({ name }) => name.trim()))].filter(Boolean);
}

/** Title and genre from the library, series and volume from the cover. */
export function getWorkMetaForLektor(workId: string): LektorWorkMeta {
  const work = findWork(workId);
  const cover = recordAt(workKeys.cover.key(workId));
  return {
    title: replyText(titleInBook(work)) || untitled,
    genre: replyText(work?.genre) || 'Belletristik',
    series: replyText(cover.series),
    volume: replyText(cover.volume),
  };
}
