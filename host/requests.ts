import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { type BuildSettings, isDevelopmentRun } from './build-settings';
import type { Drafts } from './drafts';
import { readText, replaceFile, validDialogOptions, writable } from './files';
import type { fontLibrary } from './fonts';
import { germanMessage } from './german-errors';
import { getHardwareInfo } from './hardware';
import type { PathGuard } from './path-guard';
import type { HostObjects } from './published';
import { proxyRequests, relayRequests } from './relay';
import type { PageRequest, StudioWindow } from './runtime/window';

/** One answer for every request that the door promises; what arrives from the page is checked by each. */
export type HostRequests = {
  [Name in keyof HostObjects]: {
    [Member in keyof HostObjects[Name] as Member extends `on${string}` ? never : Member]: (...args: unknown[]) => unknown;
  };
};

interface Settings {
  window(): StudioWindow;
  programFolder: string;
  guard: PathGuard;
  drafts: Drafts;
  fonts: ReturnType<typeof fontLibrary>;
  copy: HostRequests['tintenkateCopy'];
  build: BuildSettings;
  ollama: HostRequests['desktopOllama'];
  speech: Pick<HostRequests, 'desktopAudio' | 'desktopDictation'>;
}

export function hostRequests({ window, programFolder, guard, drafts, fonts, copy, build, ollama, speech }: Settings): HostRequests {
  const proxyToken = (isDevelopmentRun(programFolder) && process.env.TINTENKATE_DEV_PROXY_TOKEN) || '';

  async function exportPdf(options: unknown) {
    const { defaultPath } = validDialogOptions(options);
    const filters = [{ name: 'PDF Dokument', extensions: ['pdf'] }];
    const file = await window().saveDialog({ title: 'Manuskript als PDF exportieren', defaultPath, filters });
    if (!file) return null;
    try {
      await replaceFile(file, window().printPdf());
    } catch (error) {
      console.error('PDF Export Fehler:', error);
      throw error;
    }
    return file;
  }

  return {
    desktopAPI: {
      async showSaveDialog(options) {
        const file = await window().saveDialog(validDialogOptions(options));
        return file && guard.grant(window().id, file, 'write');
      },
      async showOpenDialog(options) {
        const result = await window().openDialog(validDialogOptions(options));
        for (const file of result.filePaths) guard.grant(window().id, file, 'read');
        return result;
      },
      async writeFile(filePath, data) {
        const file = guard.requireGrant(window().id, filePath, 'write');
        await replaceFile(file, writable(data));
        return true;
      },
      beginFile: filePath => drafts.begin(guard.requireGrant(window().id, filePath, 'write')),
      appendFile: drafts.append,
      finishFile: drafts.finish,
      discardFile: drafts.discard,
      readFile: async filePath => readText(guard.requireGrant(window().id, filePath, 'read')),
      exportPdf,
      readStartseite: () =>
        readFile(path.join(programFolder, 'startseite.json'), 'utf8').catch(error => {
          console.error('Startseite.json Fehler:', error);
          return null;
        }),
      async refocusWindow() {
        await window().focus();
        return true;
      },
      pasteText: () => window().paste(),
    },
    desktopSetup: { exportPdf },
    desktopSystem: { getHardwareInfo },
    tintenkateFonts: { list: fonts.list, read: fonts.read, openFolder: fonts.openFolder },
    tintenkateLifecycle: {},
    tintenkateCopy: copy,
    desktopAI: proxyRequests(build, proxyToken),
    desktopOllama: ollama,
    ...speech,
    tintenkateGemini: relayRequests(build),
  };
}

function validMainFrame(trusted: boolean) {
  if (!trusted) throw new Error('Nicht autorisiertes Fenster');
}

/** Answers a request of the page. Only the main frame of the program's own page is served. */
export async function answerRequest(requests: HostRequests, { name, args, trusted }: PageRequest): Promise<unknown> {
  try {
    validMainFrame(trusted);
    const [object = '', member = ''] = name.split('.');
    const members = Object.hasOwn(requests, object)
      ? (requests as Record<string, Record<string, (...args: unknown[]) => unknown>>)[object]!
      : {};
    if (!Object.hasOwn(members, member)) throw new Error(`Unbekannte Anfrage: ${name}`);
    return await members[member]!(...args);
  } catch (error) {
    if (name !== 'desktopAPI.refocusWindow') throw new Error(germanMessage(error));
    console.warn('[Tintenkate] Fokus:', germanMessage(error));
    return false;
  }
}
