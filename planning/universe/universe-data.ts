import { studioKeys } from '../../lib/store/stored-keys';
import { WorkRecordStore } from '../../lib/store/work-record';
import { untitled } from '../../works/published';
import type { UniverseData } from '../published';
import { validate } from './universe-file';

const seed = (): UniverseData => ({
  version: 1,
  universes: [
    {
      id: 'universum-1',
      name: 'Erstes Universum',
      series: [
        { id: 'R1', name: 'Erste Reihe', note: 'Romane' },
        { id: 'R2', name: 'Zweite Reihe', note: 'Erzählungen' },
      ],
    },
  ],
  assignments: {},
});

/** One record for all works. Data that `validate` throws at count as unreadable and are put aside before they are replaced. */
const record = new WorkRecordStore<UniverseData>({
  key: () => studioKeys.universes.name,
  isShape: stored => !!validate(stored),
  normalise: stored => (stored ? validate(stored) : seed()),
}).of('');

export const readUniverses = () => record.read();

/** Stores what `change` makes of the data. Throws when the store refuses, and then nothing has changed. */
export function changeUniverses(change: (data: UniverseData) => UniverseData) {
  if (!record.change(change)) throw new Error('Der Speicher hat die Änderung nicht angenommen.');
}

/** The library, with ids and titles as texts. */
export const libraryWorks = () =>
  (window.loadAllWorks?.() ?? []).map(work => ({ ...work, id: String(work.id), title: String(work.title || untitled) }));
