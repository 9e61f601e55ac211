import { rename } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';

/** Somebody has the file open; on Windows nobody may move it then. */
const held = /^(EPERM|EBUSY|EACCES)$/;
const patience = 6000;

/**
 * Renames a file or folder, over the earlier file. On Windows a virus scanner or an indexer often looks at what has just been written, so
 * there it tries for some seconds.
 */
export async function move(
  from: string,
  to: string,
  { platform = process.platform, attempt = rename, pause = (time: number): Promise<unknown> => sleep(time) } = {},
) {
  const begun = performance.now();
  for (let wait = 20; ; wait = Math.min(500, 2 * wait)) {
    try {
      return await attempt(from, to);
    } catch (error) {
      const isHeld = platform === 'win32' && held.test((error as NodeJS.ErrnoException).code ?? '');
      if (!isHeld || performance.now() - begun > patience) throw error;
    }
    await pause(wait);
  }
}
