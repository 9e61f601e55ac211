import { strToU8, type UnzipFileInfo, type Unzipped, unzipSync, type Zippable, zipSync } from 'fflate';

export interface ArchiveEntry {
  name: string;
  content: string | Uint8Array;
  /** Without compression. */
  stored?: boolean;
}

export type ArchiveJob = { open: Uint8Array } | { pack: readonly ArchiveEntry[] };

/** More than a picture book holds; an archive that claims more is damaged or means harm. */
const largest = 1_500_000_000;
/** Many times the markup of the longest novel. Word's is wordier than OpenDocument's. */
const largestText = (name: string) => (name.startsWith('word/') ? 80_000_000 : 30_000_000);
/** Prose packs to a fifth and its markup to a fiftieth. Only endless repetition of the same few signs packs a hundred times over. */
const isBloated = ({ size, originalSize }: UnzipFileInfo) => originalSize > 8_000_000 && originalSize > size * 100;

/** Whether unpacking would give more than a window can read. Looks at the archive's list alone; throws when that is damaged. */
export function isTooLarge(bytes: Uint8Array): boolean {
  let size = 0;
  let hasHugeText = false;
  unzipSync(bytes, {
    filter(entry) {
      size += entry.originalSize;
      hasHugeText ||= /\.(xml|rels)$/i.test(entry.name) && (entry.originalSize > largestText(entry.name) || isBloated(entry));
      return false;
    },
  });
  return hasHugeText || size > largest;
}

export function openNow(bytes: Uint8Array): Unzipped {
  if (isTooLarge(bytes)) throw new Error('Das Archiv ist zu groß.');
  return unzipSync(bytes);
}

/** The entries stand in the archive in their order. */
export function packNow(entries: readonly ArchiveEntry[]): Uint8Array<ArrayBuffer> {
  const files: Zippable = {};
  for (const { name, content, stored } of entries) {
    files[name] = [typeof content === 'string' ? strToU8(content) : content, { level: stored ? 0 : 6 }];
  }
  return zipSync(files) as Uint8Array<ArrayBuffer>;
}
