import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync, symlinkSync } from 'node:fs';
import net from 'node:net';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { speechRuntime } from '../../host/speech/install-runtime';
import type { Desktop } from './desktop';

const root = path.resolve(import.meta.dirname, '../..');
const runtime = speechRuntime(path.join(root, 'dist/speech-runtime'), path.join(root, '.cache/speech-runtime'));

/** Installs the real speech runtime for all journeys, unless it is there. The first time that takes minutes. */
export async function provideSpeechRuntime() {
  // Workers take turns. An abstract socket is a lock that ends with its process.
  const name = `\0${createHash('sha256').update(runtime.folder).digest('hex')}`;
  const lock = net.createServer();
  while (!(await once(lock.listen(name), 'listening').catch(() => null))) await sleep(200);
  await runtime.provide().finally(() => lock.close());
}

/** Gives a desktop that runtime, and the hub to load its models from. */
export function equipForSpeech(desktop: Desktop, hub: { url: string }) {
  desktop.variables.TINTENKATE_MODEL_HUB = hub.url;
  mkdirSync(desktop.data, { recursive: true });
  symlinkSync(runtime.folder, path.join(desktop.data, 'speech-runtime'));
}
