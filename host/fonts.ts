import { lstat, mkdir, readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import type { FontFileEntry, FontSource } from './published';

const TINTENKATE_MAX_TTF_BYTES = 15 * 1024 * 1024;
const TINTENKATE_TTF = /^[^/\\\u0000-\u001f]{1,180}\.ttf$/i;

/** The TrueType fonts of the two font folders. The page names a folder and a bare file name, never a path. */
export function fontLibrary(tintenkateFontDirs: Record<FontSource, string>, openFolder: (folder: string) => Promise<void>) {
  function tintenkateFontFile(source: unknown, filename: unknown): string {
    const known = source === 'projekt' || source === 'eigene';
    if (!known || typeof filename !== 'string' || !TINTENKATE_TTF.test(filename) || path.win32.basename(filename) !== filename)
      throw new Error('Ungültiger Name oder Ort der Schriftdatei.');
    return path.join(tintenkateFontDirs[source], filename);
  }

  return {
    async list(): Promise<FontFileEntry[]> {
      const sources: FontSource[] = ['projekt', 'eigene'];
      const fonts = await Promise.all(
        sources.map(async source => {
          const entries = await readdir(tintenkateFontDirs[source], { withFileTypes: true }).catch(error => {
            if (error.code === 'ENOENT') return [];
            throw error;
          });
          return entries.filter(entry => entry.isFile() && TINTENKATE_TTF.test(entry.name)).map(({ name }) => ({ source, filename: name }));
        }),
      );
      return fonts.flat().sort((a, b) => a.filename.localeCompare(b.filename, 'de'));
    },

    /** Links are refused: they could lead to any file. The size is checked again after reading, because the file may have grown. */
    async read(source: unknown, filename: unknown): Promise<string> {
      const file = tintenkateFontFile(source, filename);
      const stat = await lstat(file);
      if (!stat.isFile() || stat.size === 0 || stat.size > TINTENKATE_MAX_TTF_BYTES)
        throw new Error('Die Schriftdatei ist nicht zulässig oder zu groß (max. 15 MB).');
      const bytes = await readFile(file);
      if (bytes.length > TINTENKATE_MAX_TTF_BYTES) throw new Error('Die Schriftdatei ist zu groß.');
      return bytes.toString('base64');
    },

    async openFolder(): Promise<true> {
      await mkdir(tintenkateFontDirs.eigene, { recursive: true });
      await openFolder(tintenkateFontDirs.eigene);
      return true;
    },
  };
}
