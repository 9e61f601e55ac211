import { strToU8, type Unzipped, unzipSync, type Zippable, zipSync } from 'fflate';

export interface ArchiveEntry {
  name: string;
  content: string | Uint8Array;
  /** Without compression. */
  stored?: boolean;
}

export type ArchiveJob = { open: Uint8Array } | { pack: readonly ArchiveEntry[] };

/** More than a picture book holds; an archive that claims more is damaged or means harm. */
const largest = 1_500_000_000;
/** Many times the markup of the longest novel. */
const largestText = 300_000_000;

export function openNow(bytes: Uint8Array): Unzipped {
  let size = 0;
  return unzipSync(bytes, {
    filter: ({ name, originalSize }) => {
      size += originalSize;
      if (size > largest || (originalSize > largestText && name.endsWith('.xml'))) throw new Error('Das Archiv ist zu groß.');
      return true;
    },
  });
}

/** The entries stand in the archive in their order. */
export function packNow(entries: readonly ArchiveEntry[]): Uint8Array<ArrayBuffer> {
  const files: Zippable = {};
  for (const { name, content, stored } of entries) {
    files[name] = [typeof content === 'string' ? strToU8(content) : content, { level: stored ? 0 : 6 }];
  }
  return zipSync(files) as Uint8Array<ArrayBuffer>;
}
