import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { OLLAMA_PORT } from '../lib/ollama';

/** The settings of a build: every address outside the program stands here. An empty address means that this build has no such service. */
const settings = {
  /** The maker's relay to the online models, an HTTPS address. Its host is named when the author is asked for consent. */
  TK_GEMINI_URL: '',
  /** The chat proxy of development runs, an HTTPS address. */
  OPENAI_PROXY_URL: '',
  /** Where Ollama's installer and archives are, under `/download/`; `/download/mac` is the page for macOS. */
  OLLAMA_SITE_URL: 'https://ollama.com',
  /** The signed feed that names the newest release. `npm run release` sets it, and the key. */
  UPDATE_FEED_URL: '',
  /** The public Ed25519 key that the feed must be signed with, as SPKI in Base64. */
  UPDATE_PUBLIC_KEY: '',
  /** Where the host starts and looks for the local model server. The page knows only the usual port, so only tests move it. */
  OLLAMA_PORT: OLLAMA_PORT as number,
};

export type BuildSettings = typeof settings;

/** The settings above. A file `build-settings.json` in the program folder replaces those that it names, without a new build. */
export function buildSettings(programFolder: string): BuildSettings {
  const file = path.join(programFolder, 'build-settings.json');
  return { ...settings, ...(existsSync(file) && JSON.parse(readFileSync(file, 'utf8'))) };
}

/** Whether the program runs beside the sources that it was built from. A packaged one doesn't. */
export const isDevelopmentRun = (programFolder: string) => existsSync(path.join(programFolder, '../host/build-settings.ts'));
