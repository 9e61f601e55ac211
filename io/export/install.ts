import { reasonOf } from '../../lib/text';
import { busy } from '../../lib/ui/busy';
import { byId } from '../../lib/ui/dom';
import { writeDocx } from './docx';
import { writeEpub } from './epub';
import { writeNormseiten, writeProjectArchive } from './texts';

/** An export as its menu entry offers it: busy meanwhile, a second call does nothing, a failure is told and never thrown. */
function offer(
  entry: string,
  busyText: string,
  failure: string,
  write: () => Promise<void>,
  { intro = '', kicker = 'EXPORT' } = {},
): () => Promise<void> {
  let isRunning = false;
  return async () => {
    if (isRunning) return;
    isRunning = true;
    window.closeAllMenus?.();
    try {
      await busy(byId<HTMLButtonElement>(entry), busyText, async () => {
        try {
          await write();
        } catch (error) {
          console.error(`[Export] ${failure}:`, error);
          await window.customAlert?.(failure, intro + reasonOf(error), '❌', kicker);
        }
      });
    } finally {
      isRunning = false;
    }
  };
}

export function installExports() {
  window.exportDocx = offer('menuExportDocx', '⏳ Word wird erstellt…', 'Word-Export fehlgeschlagen', writeDocx);
  window.exportEpub = offer('menuExportEpub', '⏳ ePub wird erstellt...', 'ePub-Export fehlgeschlagen', writeEpub, {
    intro: 'Der ePub-Export ist fehlgeschlagen:\n\n',
    kicker: 'FEHLER',
  });
  window.exportNormseiten = offer(
    'menuExportNormseite',
    '⏳ Normseiten werden erstellt…',
    'Normseiten-Export fehlgeschlagen',
    writeNormseiten,
  );
  window.exportProjectZip = offer('menuExportZip', '⏳ Archiv wird erstellt…', 'Projekt-Export fehlgeschlagen', writeProjectArchive);
}
