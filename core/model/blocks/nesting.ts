import { deepestNesting } from '../../../lib/too-deep';
import type { ManuscriptBlock } from '../records';

/** What lies around a block: a list ("ul", "ol", "ol=3" when it counts from 3), its item ("li") or a quotation ("blockquote"). */
export interface Container {
  readonly kind: string;
}

const step = '((ul|ol(=\\d+)?) li|blockquote)';
const validPath = new RegExp(`^${step}( ${step}){0,${deepestNesting}}$`);

export const isList = (kind: string | undefined): boolean => /^[uo]l/.test(kind ?? '');

/** Neighbouring lists are one list, unless one counts anew. */
const runsOn = (kind: string | undefined): boolean => kind === 'ul' || kind === 'ol';

/** The list that an element is, as a kind. */
export function listKind(element: Element): string {
  const start = Number(element.getAttribute('start') ?? 1);
  if (element.tagName === 'UL') return 'ul';
  return start !== 1 && Number.isInteger(start) && start >= 0 ? `ol=${start}` : 'ol';
}

/** What lies around a block of this type unless it says otherwise. */
function usualKinds(type: ManuscriptBlock['type'], listType = 'ul'): string {
  return type === 'list-item' ? `${listType} li` : type === 'blockquote' ? 'blockquote' : '';
}

/** How many containers a block has in common with the one before it. */
function countShared(before: readonly Container[], path: readonly Container[]): number {
  const differs = path.findIndex((container, level) => {
    const other = before[level];
    return container !== other && !(container.kind === other?.kind && runsOn(container.kind));
  });
  return differs < 0 ? path.length : differs;
}

/** How a block records where it lies: only what goes beyond a simple list or quotation. */
export function nestingMembers(
  { type, listType }: Pick<ManuscriptBlock, 'type' | 'listType'>,
  path: readonly Container[],
  before: readonly Container[],
): Pick<ManuscriptBlock, 'within' | 'joins'> {
  const within = path.map(container => container.kind).join(' ');
  const joins = countShared(before, path);
  const usual = Number(runsOn(path[0]?.kind) && before[0]?.kind === path[0]!.kind);
  return {
    ...(within !== usualKinds(type, listType) && { within }),
    ...(joins !== usual && { joins }),
  };
}

export function nestingAttributes({ within, joins }: ManuscriptBlock): string {
  const path = within && validPath.test(within) ? ` data-tk-within="${within}"` : '';
  return joins === undefined ? path : `${path} data-tk-joins="${Number(joins)}"`;
}

/**
 * Reads from an element of the model's HTML what lies around its block, and how much of it around the block before, too.
 * `usual` holds when it says nothing.
 */
export function readNesting(element: Element, usual: readonly string[]): { kinds: readonly string[]; joins: number } {
  const within = element.getAttribute('data-tk-within') ?? '';
  const joins = element.getAttribute('data-tk-joins');
  const kinds = validPath.test(within) ? within.split(' ') : usual;
  return { kinds, joins: joins === null ? Number(runsOn(kinds[0])) : Number(joins) };
}

/** Those of the containers around the block before that go on; where it was meant otherwise, new ones begin. */
export function sharedWith<T extends Container>(before: readonly T[], kinds: readonly string[], joins: number): readonly T[] {
  const differs = before.findIndex((container, level) => level >= joins || container.kind !== kinds[level]);
  return differs < 0 ? before : before.slice(0, differs);
}
