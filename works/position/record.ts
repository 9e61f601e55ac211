import { readJson, writeJson } from '../../lib/store/key-value';
import { workKeys } from '../../lib/store/stored-keys';
import type { Place } from './place';

/** Where the author was in a work. */
interface WritingPosition {
  pageIndex: number;
  characterOffset: number;
  savedAt: number;
  /** Paragraphs begun since the last of these characters. */
  breaks?: number;
  /** The first block of the section that the sheet held, null for the whole book. The characters count from there. */
  sectionKey?: string | null;
  /** The first block behind that section, null where the book ends with it. */
  sectionEnd?: string | null;
}

const positionKey = workKeys.lastPosition.key;
const isPosition = (value: unknown): value is WritingPosition => typeof value === 'object' && value !== null;

/** `mounted` is the section that was in the sheet, for records that don't name it. */
export function readPosition(
  workId: string,
  mounted: string | null = null,
): (Place & { pageIndex: number; sectionKey: string | null; sectionEnd: string | null }) | null {
  const stored = readJson(positionKey(workId), isPosition);
  if (stored.state !== 'found') return null;
  const { pageIndex, characterOffset, breaks, sectionKey, sectionEnd = null } = stored.value;
  const count = (value: unknown) => (typeof value === 'number' ? Math.max(0, Math.trunc(value) || 0) : 0);
  return {
    pageIndex,
    characters: count(characterOffset),
    breaks: count(breaks),
    sectionKey: sectionKey === undefined ? mounted : sectionKey,
    sectionEnd,
  };
}

export function writePosition(workId: string, position: Omit<WritingPosition, 'savedAt'>) {
  writeJson(positionKey(workId), { ...position, savedAt: Date.now() } satisfies WritingPosition);
}
