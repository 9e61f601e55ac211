// The desktop program: one process, one window.
import { existsSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { ensureUtf8 } from '../scripts/locale.mjs';
import { germanMessage } from './german-errors';
import { claimInstance } from './instance';
import { createMainWindow } from './main-window';
import { ClosedEarly } from './runtime/chromium-window';
import { nativeDialogs } from './runtime/dialogs/native-dialogs';

const programFolder = path.dirname(fileURLToPath(import.meta.url));

function dataFolder(): string {
  const home = os.homedir();
  if (process.platform === 'darwin') return path.join(home, 'Library/Application Support/Die Tintenkate');
  if (process.platform === 'win32') return path.join(process.env.APPDATA ?? path.join(home, 'AppData/Roaming'), 'Die Tintenkate');
  return path.join(process.env.XDG_CONFIG_HOME || path.join(home, '.config'), 'die-tintenkate');
}

/** A module "server" beside this one is optional; it is only loaded. */
function loadBackgroundServer() {
  const file = path.join(programFolder, 'server.mjs');
  if (!existsSync(file)) return console.log('Kein Server gefunden, fahre ohne Hintergrundserver fort.');
  import(pathToFileURL(file).href).catch(error => console.warn('[Tintenkate] Hintergrundserver:', error));
}

async function main() {
  // A terminal that is closed takes its output along; the window must still get to save.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
  ensureUtf8();

  let studio: ReturnType<typeof createMainWindow> | null = null;
  let isOpen = false;
  const show = () => {
    const shown = studio?.then(({ show }) => show());
    if (isOpen) return shown;
    // A second start that waited for the opening would open anew what the author closes in its first moment.
    shown?.catch(() => {}); // a failed start tells the author itself
  };
  if (!(await claimInstance(dataFolder(), show))) return;

  loadBackgroundServer();
  studio = createMainWindow(programFolder, dataFolder());
  const { gone, requestClose } = await studio;
  isOpen = true;
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, requestClose);
  await gone;
}

/** On the terminal, and in a box for everybody who has started the program with a click. */
async function tellFailure(error: unknown) {
  const { code, path: place } = error as NodeJS.ErrnoException;
  const isFolder = place === dataFolder() || /^E(ROFS|ACCES|PERM|NOSPC|DQUOT)$/.test(code ?? '');
  const reason = `${isFolder ? `In den Ordner für deine Bücher (${dataFolder()}) lässt sich nicht schreiben. ` : ''}${germanMessage(error)}`;
  console.error(`Die Tintenkate konnte nicht starten: ${reason}`);
  const box = { title: 'Die Tintenkate', message: 'Die Tintenkate konnte nicht starten.', detail: reason, safe: 'Schließen' };
  await nativeDialogs()
    .then(dialogs => dialogs.tell(box, null))
    .catch(() => {});
}

main().then(
  () => process.exit(),
  async error => {
    if (error instanceof ClosedEarly) process.exit();
    await tellFailure(error);
    process.exit(1);
  },
);
