import { isObject } from '../../lib/store/work-record';
import type { UniverseData } from '../published';

export type Universe = UniverseData['universes'][number];
export type Assignment = UniverseData['assignments'][string];

function must(holds: unknown, message: string): asserts holds {
  if (!holds) throw new Error(message);
}

/** Whether an entry has a name, and an id that none before it has. */
function isNamedOnce(list: unknown[], index: number): boolean {
  const entry = list[index];
  if (!isObject(entry) || typeof entry.id !== 'string' || !entry.id || typeof entry.name !== 'string') return false;
  return list.findIndex(other => isObject(other) && other.id === entry.id) === index;
}

/** Volume and year are numbers or what was typed; a file may say anything. */
const isNumberOrText = (value: unknown) => typeof value === 'number' || typeof value === 'string';

/** Answers the data of a universe file, or throws with the reason why it can't be used. */
export function validate(data: unknown): UniverseData {
  const file = 'Ungültige Universumsdatei.';
  must(isObject(data) && data.version === 1 && Array.isArray(data.universes) && data.universes.length && isObject(data.assignments), file);
  const universes: Universe[] = data.universes;
  for (const [index, universe] of universes.entries()) {
    must(isNamedOnce(universes, index) && Array.isArray(universe.series), 'Ungültiges Universum.');
    for (const at of universe.series.keys()) must(isNamedOnce(universe.series, at), 'Ungültige Reihe.');
  }
  const assigned = 'Ungültige Werkzuordnung.';
  const assignments: Record<string, Assignment> = {};
  for (const [workId, assignment] of Object.entries(data.assignments)) {
    must(!['__proto__', 'constructor', 'prototype'].includes(workId) && isObject(assignment), assigned);
    const universe = universes.find(({ id }) => id === assignment.universeId);
    must(!assignment.universeId || universe, assigned);
    must(!assignment.seriesId || universe?.series.some(({ id }) => id === assignment.seriesId), assigned);
    assignments[workId] = Object.fromEntries(Object.entries(assignment).filter(([, value]) => isNumberOrText(value)));
  }
  return { ...data, version: 1, universes, assignments };
}

/** The list with each incoming entry in the place of the one with its id, or at the end. */
function mergedById<T extends { id: string }>(own: readonly T[], incoming: readonly T[], merge: (own: T, incoming: T) => T): T[] {
  const updated = own.map(entry => {
    const newer = incoming.find(({ id }) => id === entry.id);
    return newer ? merge(entry, newer) : entry;
  });
  return [...updated, ...incoming.filter(({ id }) => !own.some(entry => entry.id === id))];
}

/** The data with those of a file worked in. What the file does not mention stays. */
export function merged(own: UniverseData, file: UniverseData): UniverseData {
  const universes = mergedById(own.universes, file.universes, (universe, { name, series }) => ({
    ...universe,
    name,
    series: mergedById(universe.series, series, (old, incoming) => ({ ...old, ...incoming })),
  }));
  return { ...own, universes, assignments: { ...own.assignments, ...file.assignments } };
}

/** A work's place; empty for one that was never given any. */
export function assignmentOf({ assignments }: UniverseData, workId: string): Assignment {
  return Object.hasOwn(assignments, workId) ? assignments[workId]! : {};
}

/** The works of a universe, or of one of its series, by series and volume. */
export function worksOf<Work extends { id: string }>(
  data: UniverseData,
  works: readonly Work[],
  universeId: string,
  seriesId = '',
): Work[] {
  return works
    .map(work => ({ work, place: assignmentOf(data, work.id) }))
    .filter(({ place }) => place.universeId === universeId && (!seriesId || place.seriesId === seriesId))
    .sort(
      ({ place: one }, { place: other }) =>
        (one.seriesId || '').localeCompare(other.seriesId || '') || (Number(one.position) || 0) - (Number(other.position) || 0),
    )
    .map(({ work }) => work);
}
