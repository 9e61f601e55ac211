import type { KeyObject } from 'node:crypto';

export function packRelease(what: {
  program: string;
  version: string;
  feedUrl: string;
  privateKey: KeyObject;
  out: string;
}): Promise<{ download: string; archive: string; feed: string }>;
