import { statfs } from 'node:fs/promises';
import os from 'node:os';
import type { HardwareInfo } from './published';

/** Memory, and the volume of the author's home folder with every free block, those kept for the administrator too. */
export async function getHardwareInfo(): Promise<HardwareInfo> {
  const disk = await statfs(os.homedir()).catch(() => null);
  return {
    ram: { total: os.totalmem(), free: os.freemem() },
    disk: disk ? { total: disk.blocks * disk.bsize, free: disk.bfree * disk.bsize } : { total: 0, free: 0 },
  };
}
