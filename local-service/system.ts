/** This machine, and the local model server on it. */
import { execFile, spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import os from 'node:os';
import { setTimeout as pause } from 'node:timers/promises';
import { ask } from './outside';

const isWindows = process.platform === 'win32';

/** Whether a system command exists and succeeds. */
const succeeds = (program: string, ...args: string[]) =>
  new Promise<boolean>(resolve => execFile(program, args, { windowsHide: true }, error => resolve(!error)));

function systemName(): string {
  if (isWindows) return 'Windows';
  if (process.platform === 'darwin') return 'macOS';
  const description = existsSync('/etc/os-release') ? readFileSync('/etc/os-release', 'utf8') : '';
  return /^PRETTY_NAME=["']?([^"'\n]+)/m.exec(description)?.[1] ?? os.type();
}

/** Null when no server answers. */
async function runningServer(ollamaUrl: string): Promise<{ version?: string } | null> {
  try {
    const { ok, text } = await ask(`${ollamaUrl}/api/version`, { signal: AbortSignal.timeout(2500) });
    return ok ? JSON.parse(text) : null;
  } catch {
    return null;
  }
}

export async function systemStatus(ollamaUrl: string) {
  const [ollamaInstalled, server] = await Promise.all([succeeds(isWindows ? 'where' : 'which', 'ollama'), runningServer(ollamaUrl)]);
  return {
    helper: true,
    platform: process.platform,
    platformLabel: systemName(),
    memoryGB: Math.round(os.totalmem() / 1024 ** 3),
    ollamaInstalled,
    ollamaRunning: !!server,
    ollamaVersion: server?.version ?? null,
    ollamaUrl,
  };
}

/** Starts a server that outlives the service, and says so without waiting until it answers. */
export async function startOllama(ollamaUrl: string): Promise<string> {
  const { ollamaRunning, ollamaInstalled } = await systemStatus(ollamaUrl);
  if (ollamaRunning) return 'Ollama läuft bereits.';
  if (!ollamaInstalled) throw new Error('Ollama ist nicht installiert.');
  spawn('ollama', ['serve'], { detached: true, stdio: 'ignore', windowsHide: true })
    .on('error', error => console.error('[Ollama] Server-Prozessfehler:', error.message))
    .unref();
  await pause(900);
  return 'Ollama-Server wurde gestartet.';
}

/** Ends the server, whoever has started it. Fails only when one goes on answering, as a service of the system does. */
export async function stopOllama(ollamaUrl: string): Promise<string> {
  await (isWindows ? succeeds('taskkill', '/IM', 'ollama.exe', '/F', '/T') : succeeds('pkill', '-f', 'ollama serve'));
  for (let looks = 8; await runningServer(ollamaUrl); await pause(250))
    if (!--looks) throw new Error('Der Ollama-Server läuft weiter: Er gehört dem System oder einem anderen Benutzer.');
  return 'Ollama-Server gestoppt.';
}
