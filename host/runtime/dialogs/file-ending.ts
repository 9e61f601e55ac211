import { existsSync } from 'node:fs';
import path from 'node:path';
import type { DialogOptions } from '../../published';
import type { Warning } from '../window';

function hasEnding(file: string, kinds: NonNullable<DialogOptions['filters']>): boolean {
  const ending = path.extname(file).slice(1).toLowerCase();
  return kinds.flatMap(({ extensions }) => extensions).some(each => each === '*' || each.toLowerCase() === ending);
}

/**
 * Gives a chosen name the ending of the first file kind, unless it has one of theirs: "Mondblut 28.12.2026" has none. The dialog has not
 * asked about that name yet, so an existing file is replaced only after a question; null when the author says no.
 */
export async function withEnding(chosen: string | null, { filters = [] }: DialogOptions, warn: (box: Warning) => Promise<boolean>) {
  const ending = filters[0]?.extensions[0];
  if (!chosen || !ending || hasEnding(chosen, filters)) return chosen;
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
