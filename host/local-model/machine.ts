import { existsSync } from 'node:fs';
import { statfs } from 'node:fs/promises';
import os from 'node:os';
import { setTimeout as pause } from 'node:timers/promises';
import type { BuildSettings } from '../build-settings';

/** Everything that finding, installing and running Ollama needs of the world. Tests pass another one. */
export interface Machine {
  platform: string;
  arch: string;
  home: string;
  temp: string;
  env: NodeJS.ProcessEnv;
  exists(file: string): boolean;
  /** Free bytes on the volume of a folder; null when it can't be told. */
  free(folder: string): Promise<number | null>;
  /** The wait between two looks at something that is on its way. */
  pause(milliseconds: number): Promise<unknown>;
  /** Milliseconds: for `--version`, for a sign of life of the server, for its model list, and of silence in a download. */
  limits: { version: number; reach: number; list: number; silence: number };
  port: number;
  site: string;
}

export function thisMachine({ OLLAMA_PORT, OLLAMA_SITE_URL }: Pick<BuildSettings, 'OLLAMA_PORT' | 'OLLAMA_SITE_URL'>): Machine {
  return {
    platform: process.platform,
    arch: process.arch,
    home: os.homedir(),
    temp: os.tmpdir(),
    env: process.env,
    exists: existsSync,
    free: folder =>
      statfs(folder).then(
        ({ bavail, bsize }) => bavail * bsize,
        () => null,
      ),
    pause,
    limits: { version: 8000, reach: 3000, list: 5000, silence: 120_000 },
    port: OLLAMA_PORT,
    site: OLLAMA_SITE_URL,
  };
}

/** How a step tells the author where it stands. */
export interface Report {
  status(msg: string): void;
  progress(pct: number, status: string): void;
}
