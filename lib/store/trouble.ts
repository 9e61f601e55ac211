// The browser says in English, and in its own words, why a store fails. The author gets a sentence that she can act on.

let place = ', auf dem der Browser deine Bücher ablegt,';

/** Names the folder that holds the stores, where the program knows it. */
export function storesLieIn(folder: string) {
  place = ` mit dem Ordner „${folder}“`;
}

/** That there is no room left, and where. */
export const fullDisk = () =>
  `Der Datenträger${place} ist voll. Schaffe dort Platz, zum Beispiel im Papierkorb oder im Ordner für Downloads.`;

/** For a store that can't be used now, for whatever reason. */
export const shutStore = 'Der Speicher des Fensters lässt sich gerade nicht lesen oder beschreiben.';

let isFull = false;

/**
 * What the author is told of the store's latest trouble; null when it has taken something. The browser shuts a store that has found no
 * room, and from then on says only that it can't open it: the full disk stays the reason until something has been taken again.
 */
export function lastingTrouble(latest: string | null): string | null {
  if (latest === null) isFull = false;
  else if (latest === fullDisk()) isFull = true;
  return isFull && latest === shutStore ? fullDisk() : latest;
}

/** What the browser's message about one of its stores means; null for any other message. */
export function storeTrouble(message: string): string | null {
  // A large file may find no room where smaller values still do. Only a file that has changed on its way is "invalid".
  if (/full disk|disk full|NO_SPACE|no space left|not enough (disk )?space|write blobs(?! \(Invalid)/i.test(message)) return fullDisk();
  if (/exceeded the quota|QuotaExceeded/i.test(message))
    return 'Der Speicher des Fensters ist voll. Der Speicher-Doktor zeigt, was Platz braucht.';
  const isStore =
    /IndexedDB|backing store|write blobs|IO error|Seek failure|Internal error (opening|creating|committing|retrieving|deleting|in|when)|Connection is closing|transaction (was )?aborted/i;
  return isStore.test(message) ? shutStore : null;
}
