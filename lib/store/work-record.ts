import { activeWorkId, type Read, readJson, setAside, writeJson } from './key-value';

/**
 * One record of settings for each work, in the key-value store under the name and the work's id.
 * The key is fixed once per operation; text that can't be read is put aside before it is overwritten.
 */
export class WorkRecordStore<T extends object> {
  constructor(
    private readonly name: string,
    /** Makes a complete record of whatever was stored; unknown members should pass through. */
    private readonly normalise: (stored: unknown) => T,
  ) {}

  key(workId = activeWorkId()): string {
    return `${this.name}.${workId}`;
  }

  read(workId = activeWorkId()): T {
    const read: Read<unknown> = readJson(this.key(workId));
    return this.normalise(read.state === 'found' ? read.value : null);
  }

  /** Changes the stored record; false when the store refused, and then nothing has changed. */
  change(change: (record: T) => T, workId = activeWorkId()): boolean {
    const key = this.key(workId);
    const read = readJson(key);
    if (read.state === 'failed' && !setAside(key, read.text)) return false;
    return writeJson(key, change(this.normalise(read.state === 'found' ? read.value : null)));
  }
}
