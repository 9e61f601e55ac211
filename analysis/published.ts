/** The checks that run while the author writes, and the words that they leave alone. */
declare global {
  interface Window {
    // The live checks around the caret. They mark words in the sheet and never change the text.
    /** Call after every edit: looks for repetitions and misspellings once the author pauses. Earlier calls are replaced. */
    scheduleLiveWatchers?(): void;
    /** Runs both checks now, for example after a work was loaded. */
    runAllWatchers?(): void;
    /** May be called when the text was replaced. Does nothing: no check is ever under way between two turns. */
    invalidateLiveSpellCheck?(): void;
    /** Scrolls to the nth mark (from 1) of a repeated word and lets it flash. */
    jumpToRepOccurrence?(occurrence: number, word: string): void;
    /** The same for a spelling hint, by its wrong text in lower case. */
    jumpToSpellOccurrence?(occurrence: number, wrong: string): void;

    /** The words that the author does not want to be told about. */
    TintenkateIgnoredWords?: IgnoredWords;
    /** The dialog for the personal dictionary and the ignored words of the active work. */
    TintenkateDictionaryManager?: DictionaryManager;
  }
}

export type IgnoreKind = 'repetition' | 'spelling';

/** "global" counts in every work; the global spelling list is the personal dictionary. */
export type IgnoreScope = 'work' | 'global';

/** Words are compared trimmed and in lower case. The scope is "work" unless given; the work is the active one at the call. */
export interface IgnoredWords {
  /** Adds the word, takes its marks away and checks again. */
  ignore(kind: IgnoreKind, word: string, scope?: IgnoreScope): void;
  /** Takes the word off one list and checks again. */
  unignore(kind: IgnoreKind, word: string, scope?: IgnoreScope): void;
  /** Whether the word stands on the list of the work or on the global one. */
  isIgnored(kind: IgnoreKind, word: string): boolean;
  /** In German order; empty when the stored list cannot be read. */
  list(kind: IgnoreKind, scope?: IgnoreScope): string[];
}

export interface DictionaryManager {
  /** "dict", the personal dictionary, unless "ignored" is asked for. */
  open(tab?: 'dict' | 'ignored'): void;
  /** Fills the open dialog anew. */
  render(): void;
}
