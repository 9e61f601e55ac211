import { createHash } from 'node:crypto';
import { mkdirSync, rmdirSync, rmSync, statSync } from 'node:fs';
import { connect, createServer, type Server, type Socket } from 'node:net';
import path from 'node:path';

const socketName = 'fenster.sock';

/**
 * Makes this process the only one that works in the data folder. Resolves false when another one has it already; that
 * one has then been told to show its window, which calls its `show`. One whose `show` rejects has lost its window: it is waited for.
 */
export async function claimInstance(folder: string, show: () => unknown): Promise<boolean> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const claim = path.join(folder, 'start.lock');
  for (;;) {
    if (await listen(folder, show)) return true;
    if (await callOther(folder)) return false;
    // The socket was left behind by a crash. Only one of several new processes may clear it away.
    if (!change(() => mkdirSync(claim))) {
      clearOld(claim);
      await new Promise(resolve => setTimeout(resolve, 100));
      continue;
    }
    try {
      // One that listens by now may answer late, so it is asked without the lock, which others take away after a while.
      if (await callOther(folder, 'connect')) continue;
      rmSync(path.join(folder, socketName), { force: true });
      if (await listen(folder, show)) return true;
    } finally {
      removeFolder(claim);
    }
  }
}

function listen(folder: string, show: () => unknown): Promise<Server | null> {
  return new Promise((resolve, reject) => {
    const server = createServer(async socket => {
      socket.on('error', () => {});
      try {
        await show();
        socket.end('ja');
      } catch {} // the socket closes with this process
    });
    server.once('error', (error: NodeJS.ErrnoException) => (error.code === 'EADDRINUSE' ? resolve(null) : reject(error)));
    at(folder, address => server.listen(address, () => resolve(server)));
    server.unref();
  });
}

/** The browser may write for so long after its window has closed. */
const longestEnd = 10_000;

/** Whether another process answers; a socket that nobody listens on any more does not, nor does a process that is ending. */
function callOther(folder: string, sign: 'connect' | 'data' = 'data'): Promise<boolean> {
  return new Promise(resolve => {
    const socket: Socket = at(folder, address => connect(address));
    socket.setTimeout(longestEnd, () => resolve(true));
    socket.once(sign, () => resolve(true));
    socket.resume();
    socket.on('error', () => {});
    socket.once('close', () => resolve(false));
  });
}

/** The address of a socket may be only about 100 bytes long, so it is named from inside its folder. */
function at<T>(folder: string, use: (address: string) => T): T {
  if (process.platform === 'win32') return use(`\\\\.\\pipe\\die-tintenkate-${createHash('sha256').update(folder).digest('hex')}`);
  const before = process.cwd();
  process.chdir(folder);
  try {
    return use(socketName);
  } finally {
    process.chdir(before);
  }
}

const isOld = (lock: string) => Date.now() - (statSync(lock, { throwIfNoEntry: false })?.mtimeMs ?? Date.now()) > 5000;

/** Clears away the lock of a start that was killed. One start at a time, or a slower one would take away the new lock of a quicker one. */
function clearOld(lock: string) {
  if (!isOld(lock)) return;
  const turn = `${lock}.alt`;
  if (!change(() => mkdirSync(turn))) {
    if (isOld(turn)) change(() => rmdirSync(turn));
    return;
  }
  if (isOld(lock)) change(() => rmdirSync(lock));
  change(() => rmdirSync(turn));
}

/** Takes the lock or clears it away; false when another start was quicker. On a full or read-only disk waiting would never end. */
function change(lock: () => void): boolean {
  try {
    lock();
    return true;
  } catch (error) {
    // Windows refuses a folder that is just being removed like one that can't be written to. There nothing is left behind to wait for.
    if (process.platform !== 'win32' && !/^E(EXIST|NOENT)$/.test((error as NodeJS.ErrnoException).code ?? '')) throw error;
    return false;
  }
}

function removeFolder(folder: string) {
  try {
    rmdirSync(folder);
  } catch {}
}
