import type { Starts } from '../lib/starts';

/**
 * Everything that starts with the page, in the order in which it starts. A room offers its part under one of these
 * names in its `start.ts`.
 */
export const startOrder = [
  'storage repair',
  'store',
  'manuscript model',
  'editor toolkit',
  'editor bridge',
  'chapter initials',
  'quality core',
  // Before anything else hears of a click.
  'second click guard',
  // The frame around the sheet: dialogs first, so that everything after them can ask the author.
  'dialogs',
  'second copy notices',
  'progress overlays',
  'import',
  'file drops',
  'ribbon',
  'insert tools',
  'images',
  'page margins',
  'writing sheet helpers',
  'input pipeline',
  'running heads',
  'start tools',
  'font at caret',
  'writing time',
  'serialisation',
  'session',
  'chapter mode',
  'save queue',
  'load',
  'recovery journal',
  'typesetting records',
  'typesetting rules',
  'writing sheet layout',
  'history',
  'manual save',
  'views',
  'page preview',
  'live analysis',
  'text insertion',
  'plain sheet selection',
  'folded ribbon',
  // Smaller tools, each on its own.
  'menu bar',
  'menu actions',
  'word statistics',
  'writing statistics',
  'view comforts',
  'sounds',
  'chapter navigator',
  'search',
  'layout ribbon',
  'drop guard',
  'writing ornament',
  'candle light',
  'print profiles',
  'assistants',
  'parked text',
  'dictionary',
  'quick navigator',
  'proof drop-downs',
  'large books',
  'transaction test mode',
  'clean paper',
  'page navigation',
  'page jump',
  'paragraph popover',
  'book layout',
  'book matter',
  'writing marks',
  'table of contents',
  'ribbon guard',
  'close handshake',
  'writing pause',
  'text menu',
  'message after reload',
  'manual initial',
  'font library',
  'setup window',
  'ai routing',
  'ai centre',
  'side panels',
  'chapter manager',
  'chapter generator',
  'exports',
  'printing',
  'backup centre',
  'writing position',
  'chapter menu',
  // Opens the active work; nothing before it may load one.
  'works library',
  'planning',
  'lektor desk',
  'comments',
  'saved versions',
  'test readers',
  'audio studio',
  'ghostwriter',
  'chat drawer',
  'storage doctor',
  'bird’s-eye view',
  'roadmap',
  'dictation',
  'cover studio',
  'layout controls',
] as const;

const started = new Set<string>();

/** Runs every start once, in order and in one pass. One that fails or is missing is reported and keeps nobody else from starting. */
export function startAll(order: readonly string[], starts: Starts) {
  for (const name of order) {
    if (started.has(name)) continue;
    started.add(name);
    try {
      const start = starts[name];
      if (!start) throw new Error(`Kein Raum bietet „${name}“ an.`);
      const done = start();
      if (done instanceof Promise) done.catch(error => report(name, error));
    } catch (error) {
      report(name, error);
    }
  }
}

function report(name: string, error: unknown) {
  console.error(`[Tintenkate] „${name}“ konnte nicht starten:`, error);
  reportError(error);
}
