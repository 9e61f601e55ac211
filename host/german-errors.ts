const sentences: Record<string, string> = {
  ENOSPC: 'Auf dem Datenträger ist kein Platz mehr.',
  EDQUOT: 'Der zugeteilte Speicherplatz ist aufgebraucht.',
  EFBIG: 'Die Datei ist für diesen Datenträger zu groß.',
  EACCES: 'Der Zugriff auf die Datei oder den Ordner ist nicht erlaubt.',
  EPERM:
    process.platform === 'win32' // says the same of a file that Word still shows
      ? 'Die Datei ist noch in einem anderen Programm geöffnet, oder der Zugriff auf sie ist nicht erlaubt.'
      : 'Der Zugriff auf die Datei oder den Ordner ist nicht erlaubt.',
  EROFS: 'Der Datenträger ist schreibgeschützt.',
  ENOENT: 'Die Datei oder der Ordner ist nicht vorhanden.',
  ENOTDIR: 'Der Ordner ist nicht vorhanden.',
  EISDIR: 'Unter diesem Namen gibt es schon einen Ordner.',
  EBUSY: 'Die Datei wird gerade von einem anderen Programm benutzt.',
  EMFILE: 'Es sind zu viele Dateien geöffnet.',
  EIO: 'Der Datenträger meldet einen Fehler.',
};

/** What went wrong, as a sentence for the author. Failures of the file system come with their code, for whoever helps. */
export function germanMessage(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const { code } = error as NodeJS.ErrnoException;
  if (!code || !/^E[A-Z0-9]+$/.test(code)) return error.message;
  return `${sentences[code] ?? 'Die Datei konnte nicht gelesen oder geschrieben werden.'} (${code})`;
}
