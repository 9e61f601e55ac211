import { isObject } from '../../lib/store/work-record';
import { defaults, isPicture } from '../design/defaults';
import type { CoverProject } from '../published';

/** What a cover's own file begins with. */
export const fileHead = { app: 'Die Tintenkate', type: 'cover-project', version: 1 } as const;

/** A cover with its picture, as JSON. It can be loaded into any work. */
export type CoverProjectFile = typeof fileHead & { exportedAt: string; workId: string; state: CoverProject };

/** The known fields of a parsed file over the usual values. Throws a message for the author that names the first thing wrong. */
export function validateCoverProject(file: unknown): CoverProject {
  if (!isObject(file) || !isObject(file.state) || Object.entries(fileHead).some(([field, value]) => file[field] !== value)) {
    throw new Error('Keine gültige Tintenkate-Coverprojektdatei.');
  }
  const { state } = file;
  if (typeof state.image !== 'string' || (state.image && !isPicture(state.image))) throw new Error('Ungültiges Coverbild.');
  if (state.elements != null && !isObject(state.elements)) throw new Error('Ungültige Textebenen.');
  if (state.ornaments != null && !Array.isArray(state.ornaments)) throw new Error('Ungültige Ornamente.');

  const clean: Record<string, unknown> = structuredClone(defaults);
  const fields = Object.keys(defaults);
  for (const field of fields) if (Object.hasOwn(state, field)) clean[field] = state[field];
  const ofKind = (kind: string) => fields.filter(field => typeof defaults[field as keyof CoverProject] === kind);
  const noNumber = ofKind('number').find(field => !Number.isFinite(clean[field]));
  if (noNumber) throw new Error(`Ungültiger Zahlenwert: ${noNumber}`);
  const noText = ofKind('string').find(field => typeof clean[field] !== 'string');
  if (noText) throw new Error(`Ungültiger Textwert: ${noText}`);
  return clean as unknown as CoverProject;
}
