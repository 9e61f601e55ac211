import { activeWorkId, jsonOr } from '../lib/key-value';

/** The title of the active work, "Mein Roman" while it has none. */
export function getProjectTitle(): string {
  const works = jsonOr<unknown>('tintenkate.works', []);
  const id = activeWorkId();
  const work = Array.isArray(works) ? works.find(entry => String(entry?.id) === id) : undefined;
  return typeof work?.title === 'string' && work.title ? work.title : 'Mein Roman';
}
