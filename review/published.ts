import type { Job } from '../ai/published';
import type { SheetNode } from '../core/editor/published';

export { entriesForVersions, readWholeVersions } from './versions/archive';

/** What others say about the text: suggestions, comments, test readers, and its own earlier versions. */
declare global {
  interface Window {
    /** Vets what a model proposes before anything touches the text, and knows a few sure spelling faults itself. */
    TintenkateLektorQuality?: LektorQuality;

    // Saved versions
    /**
     * Saves the whole work as a version, asking for a name when none is given. Resolves when it is over, also when the
     * author declined or the store refused; the author has been told.
     */
    createNewSnapshot?(title?: string, chapter?: string): Promise<void>;
    /** Opens the saved versions, to compare with and to go back to. */
    openVersionsModal?(): Promise<void>;

    // The result dialog that editing and plot tools share
    /** Draws a job in it, as the job's own `draw` promises. */
    showJob?(job: Job, isAsked: boolean): boolean;
    /**
     * Shows a text in it, as plain text. Only a finished answer can be taken into the manuscript, by the dialog's own button, and
     * only into the work that it was made for: the open one, unless `workId` names the one in which the request began.
     */
    showDramaResult?(title: string, content: string, state?: ResultState, workId?: string): Promise<void>;
  }
}

/** True for a finished answer, "waiting" for a placeholder with its turning ring, "failed" for an error, false for any other remark. */
export type ResultState = boolean | 'waiting' | 'failed';

/** Pure functions: the same arguments give the same answer, and no argument is changed. */
export interface LektorQuality {
  /** The usable ones of a model's proposals: those whose passage stands in `text` word for word. Throws when `changes` is no list. */
  sanitize(changes: unknown, text: string): ChangeSuggestion[];
  /** Where each suggestion applies in the document. Passages that are missing, ambiguous or overlapping are left out, with the reason. */
  plan<Change extends Pick<ChangeSuggestion, 'original'>>(doc: SheetNode | null, changes?: readonly Change[]): ChangePlan<Change>;
  /** How often the exact text occurs, without overlaps. */
  countExact(text: string, needle: string): number;
  /** Every place of the exact text in the document; a passage that changes its formatting midway is not found. */
  positions(doc: SheetNode | null, text: string): TextHit[];
  /** Doubled words and common typing errors, found without a model. */
  localHints(text?: string): SpellHint[];
  /** German sentences, trimmed; "Dr." and the like do not end one. */
  germanSentences(text?: string): string[];
}

/** A model's proposal that passed `sanitize`. It lives only as long as the dialog that shows it. */
export interface ChangeSuggestion {
  id: string;
  original: string;
  correction: string;
  /** The model's explanation, possibly empty. */
  rule: string;
  type: 'fehler' | 'stil';
  origin: 'ai';
  occurrenceCount: number;
}

/** Positions in the document of the writing sheet. */
export interface TextHit {
  from: number;
  to: number;
}

export interface ChangePlan<Change> {
  /** From the end of the document to its beginning, so that they can be applied one after the other. */
  accepted: (TextHit & { change: Change })[];
  /** With a German reason to show. */
  skipped: { change: Change; reason: string }[];
}

export interface SpellHint {
  /** To be found in the text without regard to case. */
  wrong: string;
  /** Alternatives are joined by "|". */
  correct: string;
  reason: string;
}

// What is stored for each work. All lists are newest first.

/** `tintenkate.comments.` and the work's id, as JSON. Its anchor is the mark `commentLink` with the same id in the text. */
export interface CommentRecord {
  id: string;
  text: string;
  /** The passage when the comment was made; empty for a task of the whole work. */
  snippet: string;
  page: number;
  resolved: boolean;
  createdAt: number;
}

/** `tintenkate.testleser.` and the work's id, as JSON. */
export interface FeedbackRecord {
  id: string;
  name: string;
  chapter: string;
  text: string;
  /** A German date, such as 1.2.2025. */
  date: string;
}

/** A saved version as a project file has it. The indexed store has the list under `tintenkate.snapshots.` and the work's id, the texts apart. */
export interface SnapshotRecord {
  id: string;
  title: string;
  /** The manuscript's HTML: one text for the whole work, or one for each page of an old one. */
  pages: string[];
  fullText: string;
  wordCount: number;
  chapter: string;
  timestamp: number;
  dateStr: string;
}
