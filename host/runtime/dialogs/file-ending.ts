import { existsSync } from 'node:fs';
import path from 'node:path';
import type { DialogOptions } from '../../published';
import type { Warning } from '../window';

/**
 * Gives a chosen name without ending the ending of the first file kind. The dialog has not asked about that name yet,
 * so an existing file is replaced only after a question; null when the author says no.
 */
export async function withEnding(chosen: string | null, { filters }: DialogOptions, warn: (box: Warning) => Promise<boolean>) {
  const ending = filters?.[0]?.extensions[0];
  if (!chosen || !ending || ending === '*' || path.extname(chosen)) return chosen;
  const file = `${chosen}.${ending}`;
  if (!existsSync(file)) return file;
  const replace = await warn({
    title: 'Datei ersetzen?',
    message: `Es gibt „${path.basename(file)}“ schon.`,
    detail: 'Wenn du sie ersetzt, geht ihr bisheriger Inhalt verloren.',
    safe: 'Abbrechen',
    risky: 'Ersetzen',
  });
  return replace ? file : null;
}
