export { standardStrands } from './plot/plot-data';
export { plansInFile } from './project-records';

/** What the author knows about the story beside its text: characters, world, plot, research and series. */
declare global {
  interface Window {
    // The plans of the active work. Each is read anew at every call and is complete whatever was stored: every member of its type
    // is there, texts are texts. A work that has stored nothing has the examples that its panels show. Only read them.

    getCodex?(): CodexData;
    /** For prompts: what the author has planned in a work (the active one unless given), without the examples that she has not changed. */
    getStoryFacts?(workId?: string): StoryFacts;
    /**
     * Her own characters, places and relations of the active work as text for a prompt; empty when there are none. Longer
     * texts are cut at `maxLength` (3000 unless given) and end with " …".
     */
    getWorldCodexContext?(maxLength?: number): string;
    /** The strands in the order of their creation. A colour is always "#rrggbb". */
    getCurrentSubplots?(): readonly Subplot[];
    /**
     * For each of so many chapters, by position: the ids of its strands, also those that old versions stored, and the "#rrggbb" of
     * its row in a list of chapters. Marks stay at their positions when chapters move.
     */
    getChapterStrands?(chapters: number): { ids: string[]; color: string }[];
    /** The marks as they are stored. */
    getChapterSubplotsMap?(): ChapterSubplotMap;
    /** Stores the map and has gaps and chapter list drawn again. False when the store refused or the work is being switched. */
    saveChapterSubplotsMap?(map: ChapterSubplotMap): boolean;

    // Research.

    /**
     * Puts a note at the front of a work's research (the active one's unless given) and has the drawer drawn. It gets an id when it
     * brings none, or one that is taken. True once the store has confirmed it; false when not, and the author has been told. Never rejects.
     */
    addResearchNote?(note: NewResearchItem<ResearchNote>, workId?: string): Promise<boolean>;
    /** Draws the research drawer anew from the store, while it is open. */
    renderResearchPanel?(): Promise<void>;

    // Searching.

    /**
     * The first `most` occurrences of a global pattern in the active work's planning, as its panels show it, kind by kind. Rejects
     * when the research can't be read.
     */
    searchPlans?(pattern: RegExp, kinds: readonly PlanKind[], most: number): Promise<PlanHit[]>;

    /** Series of works and the search through all their texts. */
    UniverseStudio?: UniverseStudio;
  }
}

export type PlanKind = 'chars' | 'world' | 'research' | 'cards' | 'events';

export interface PlanHit {
  /** The entry's name behind the sign of its kind. */
  entry: string;
  /** The entry's text in which it was found, and the place in that. */
  text: string;
  at: number;
  length: number;
  /** Shows the entry where the author edits it; when it is gone, only that place. */
  open(): Promise<void>;
}

export interface StoryFacts {
  chars: CodexCharacter[];
  worldEntities: WorldEntity[];
  timeline: TimelineEvent[];
}

// Characters and world: `tintenkate.codex.` and the work's id, as JSON.

/** The order of each list is the order in which it is shown. */
export interface CodexData {
  chars: CodexCharacter[];
  worldEntities: WorldEntity[];
  relations: CodexRelation[];
}

/** The groups of further fields are absent until the character's form was edited. */
export interface CodexCharacter {
  id: string;
  name: string;
  role: string;
  /** Free text such as "34 Jahre"; the first number in it is the age. */
  age: string;
  desc: string;
  /** Where the card lies on the relations board, in pixels. */
  x: number;
  y: number;
  job?: string;
  /** Separated by commas. */
  tags?: string;
  appearance?: Texts<'build' | 'hairEyes' | 'clothing' | 'features'>;
  psychology?: Texts<'traits' | 'strengths' | 'weaknesses' | 'ticks' | 'fears'>;
  background?: Texts<'origin' | 'pastEvent' | 'secrets'>;
  goals?: Texts<'want' | 'need' | 'obstacle'>;
  notes?: string;
}

export type WorldEntityType = 'place' | 'faction' | 'item' | 'region' | 'magic';

export interface WorldEntity {
  id: string;
  /** Treated as "place" when absent. */
  type?: WorldEntityType;
  name: string;
  location: string;
  desc: string;
  tags: string;
  senses: Texts<'smell' | 'light' | 'sound' | 'touch'>;
  history: string;
  secrets: string;
  rules: string;
  leader: string;
  x: number;
  y: number;
}

/** Either end is a character or a world entry; an id that no longer exists is skipped. */
export interface CodexRelation {
  from: string;
  to: string;
  label: string;
}

type Texts<Name extends string> = Partial<Record<Name, string>>;

// Plot: one JSON record for each work, under the key named at each type and the work's id.

/** `tintenkate.subplots.`, a list. */
export interface Subplot {
  id: string;
  title: string;
  /** Such as #b66d82. */
  color: string;
  desc: string;
  phase: 'setup' | 'escalation' | 'climax' | 'resolved';
}

/** `tintenkate.chap_subplots.`: the position of a chapter, from "0", to the ids of its strands. */
export type ChapterSubplotMap = Record<string, string[]>;

/** `tintenkate.storycards.`, a list in the order of the board. */
export interface Storycard {
  id: string;
  title: string;
  text: string;
  subplotId: string;
  /** "Auktorial" or the name of a character. */
  pov?: string;
  turningPoint: string;
}

/** `tintenkate.timeline.`, a list in the order of creation. */
export interface TimelineEvent {
  id: string;
  title: string;
  type: 'present' | 'flashback' | 'backstory' | 'future';
  date: string;
  /** Without a year the event has no place in the chronology. */
  year: number | null;
  chapter: string;
  /** Names, separated by commas, semicolons or line breaks. */
  chars: string;
  desc: string;
}

// Research: `tintenkate.research.` and the work's id in the indexed store, a list with the newest item first.

export type ResearchItem = ResearchNote | ResearchLink | ResearchSource | ResearchFile;

/** An item before it is stored. */
export type NewResearchItem<Item = ResearchItem> = Item extends unknown ? Omit<Item, 'id' | 'addedAt'> & { id?: string } : never;

interface ResearchEntry {
  /** Unique within the list. */
  id: string;
  title: string;
  addedAt: number;
}

export interface ResearchNote extends ResearchEntry {
  type: 'note' | 'idea' | 'quote';
  text: string;
}

export interface ResearchLink extends ResearchEntry {
  type: 'link';
  /** Begins with http:// or https://. */
  url: string;
}

export interface ResearchSource extends ResearchEntry {
  type: 'source';
  text: string;
  author: string;
  year: string;
}

export interface ResearchFile extends ResearchEntry {
  type: 'image' | 'file';
  name: string;
  mime: string;
  size: number;
  /** The whole file. It does not survive being written as JSON. */
  blob: Blob;
}

// Series of works: `tintenkate.universes.v1`, one JSON record for all works.

export interface UniverseStudio {
  /** Searches with what stands in the open dialog; `force` reads every work's text anew. */
  search(force?: boolean): Promise<void>;
  /** Answers the data of a universe file, or throws with the reason why it can't be used. */
  validate(data: unknown): UniverseData;
  /** The paragraphs and headings in a list of HTML texts. */
  blocksFromPages(pages: readonly string[]): UniverseTextBlock[];
}

export interface UniverseData {
  version: 1;
  universes: { id: string; name: string; series: { id: string; name: string; note?: string }[] }[];
  /** By work id. Values from a file may be numbers. */
  assignments: Record<string, { universeId?: string; seriesId?: string; position?: string | number; year?: string | number }>;
}

export interface UniverseTextBlock {
  id: string;
  /** "h1" to "h6" begin a chapter. */
  type: string;
  text: string;
}
