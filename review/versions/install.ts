import { publish } from '../../lib/publish';
import { activeWorkId, textOr } from '../../lib/store/key-value';
import { workKeys } from '../../lib/store/stored-keys';
import { reasonOf } from '../../lib/text';
import { byId } from '../../lib/ui/dom';
import { nativeAlert } from '../../lib/ui/native-box';
import { loadSnapshots } from './archive';

async function use(action: (versions: typeof import('./dialog')) => Promise<void>) {
  try {
    await action(await import('./dialog'));
  } catch (error) {
    console.error('[Tintenkate] Fassungen:', error);
    await nativeAlert(`❌ Das Fassungs-Archiv ist gerade nicht verfügbar: ${reasonOf(error)}`);
  }
}

/** Versions in the small store take the room of every setting, so they are moved without waiting for the dialog. */
function moveOldVersions() {
  const workId = activeWorkId();
  if (textOr(workKeys.versions.key(workId), '[]') === '[]') return;
  loadSnapshots(workId).catch(error => console.error('[Tintenkate] Versionen konnten nicht geladen werden:', error));
}

export function installVersions() {
  let asking: Promise<void> | null = null;
  const take = (title?: string, chapter?: string) => use(versions => versions.createNewSnapshot(title, chapter));
  publish({
    // The question for the name comes only after the book was read: a second click until then is the same wish.
    createNewSnapshot: (title, chapter) =>
      title ? take(title, chapter) : (asking ??= take(title, chapter).finally(() => (asking = null))),
    openVersionsModal: () => use(versions => versions.openVersionsModal()),
  });
  byId('snapshotBtn')?.addEventListener('click', () => void window.createNewSnapshot?.());
  window.addEventListener('tintenkate:work-changed', moveOldVersions);
}
