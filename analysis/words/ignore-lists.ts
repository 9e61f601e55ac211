import { studioKeys, workKeys } from '../../lib/store/stored-keys';
import { WorkRecordStore } from '../../lib/store/work-record';
import type { IgnoreKind, IgnoreScope } from '../published';

/** A word as the lists hold it: trimmed and in lower case. */
export const normalizeIgnoredWordV53 = (word: unknown) =>
  String(word ?? '')
    .trim()
    .toLocaleLowerCase('de-DE');

/** For sorting words as a German dictionary does. */
export const germanOrder = (a: string, b: string) => a.localeCompare(b, 'de');

function listStore(key: (workId: string) => string, what: string) {
  const wordsOf = (stored: unknown[]) => stored.filter(word => typeof word !== 'object').map(normalizeIgnoredWordV53);
  return new WorkRecordStore<string[]>({
    key,
    what,
    isShape: Array.isArray,
    normalise: stored => wordsOf((stored ?? []) as unknown[]).filter(Boolean),
  });
}

const stores = {
  repetition: {
    work: listStore(workKeys.ignoredRepetitions.key, 'die ignorierten Wörter'),
    global: listStore(() => studioKeys.ignoredRepetitions.name, 'die ignorierten Wörter'),
  },
  spelling: {
    work: listStore(workKeys.ignoredSpellings.key, 'die ignorierten Wörter'),
    global: listStore(() => studioKeys.dictionary.name, 'dein persönliches Wörterbuch'),
  },
};

const listOf = (kind: IgnoreKind, scope?: IgnoreScope) =>
  stores[kind === 'repetition' ? kind : 'spelling'][scope === 'global' ? scope : 'work'].of();

/** The words of one list, read from the store at each call; empty when it can't be read. */
export const readIgnoreSetV53 = (kind: IgnoreKind, scope?: IgnoreScope) => new Set(listOf(kind, scope).read());

/** Replaces one list. When the store refuses, the list stays as it was and the author is told. */
export function writeIgnoreSetV53(kind: IgnoreKind, scope: IgnoreScope | undefined, words: ReadonlySet<string>) {
  if (!listOf(kind, scope).write([...words].sort(germanOrder))) console.warn('[Ignorierliste V53] Speichern fehlgeschlagen:', kind, scope);
}

/** Everything that one check passes over in the active work. */
export const ignoredWords = (kind: IgnoreKind) => new Set([...readIgnoreSetV53(kind, 'work'), ...readIgnoreSetV53(kind, 'global')]);

/** Whether the word stands on the list of the active work or on the global one. */
export const isIgnoredDiagnosticV53 = (kind: IgnoreKind, word: string) => ignoredWords(kind).has(normalizeIgnoredWordV53(word));
