/** What is known of a stored key. */
interface Entry {
  /** The key itself, or what it begins with. */
  name: string;
  /** `localStorage`, IndexedDB, or the latter with an older form in the former. */
  store: 'key-value' | 'indexed' | 'both';
  /** What it holds, in the author's words. */
  holds: string;
  /** Further keys continue it behind a full stop: one for each copy, picture, chapter or month. */
  family?: true;
}

/** A key that every work has for itself: the name, the work's id, and perhaps a suffix. */
export interface WorkKey extends Entry {
  suffix?: string;
  /**
   * The member of a project file's `data` that carries it, and with it the vault and the archive. Naming one is all it takes: for
   * either store, JSON or plain text, Blobs and a family. What comes back may stem from a foreign file, so check it when you read it.
   */
  project?: string;
  /** What fails this is not readable, neither in the store nor in a project file. JSON comes parsed, plain text as it is. */
  isShape?: (member: unknown) => boolean;
  /** Its file in the project archive. */
  archive?: string;
  /** Whether it goes when the work is deleted. All else stays, for the storage doctor to find. */
  deleted?: true;
  key(workId: string): string;
}

function perWork<const More extends Partial<WorkKey>>(name: string, store: Entry['store'], holds: string, more?: More) {
  const key = (workId: string) => `${name}${workId}${more?.suffix ?? ''}`;
  return { name, store, holds, key, ...more } as WorkKey & More;
}

const once = (name: string, store: Entry['store'], holds: string, more?: Pick<Entry, 'family'>): Entry => ({ name, store, holds, ...more });

const family = true;
const deleted = true;
const isText = (member: unknown) => typeof member === 'string';
const isRecord = (member: unknown) => typeof member === 'object' && !!member && !Array.isArray(member);
/** So much no book has chapters; the store is shared by all works. */
const isOfChapters = (member: unknown) => isRecord(member) && JSON.stringify(member).length < 300_000;

/** Every key that belongs to one work. Project file, archive, deletion and the storage doctor go by this table. */
export const workKeys = {
  // The text and its copies.
  manuscript: perWork('tintenkate.manuscriptModel.', 'indexed', 'Manuskript'),
  hasManuscript: perWork('tintenkate.hasManuscript.', 'key-value', 'Vermerk über das Manuskript', { deleted }),
  lastChanges: perWork('tintenkate.manuscriptModel.rest.', 'key-value', 'Letzte Änderungen vor dem Schließen'),
  firstText: perWork('work_data_', 'indexed', 'Text beim Anlegen des Werks', { deleted }),
  smallCopy: perWork('tintenkate.recovery.', 'key-value', 'Notfallkopie', { deleted }),
  checkpoint: perWork('tintenkate.recovery.v2.', 'both', 'Notfallstand'),
  dismissedCheckpoint: perWork('tintenkate.recovery.dismissed.v2.', 'key-value', 'Abgelehnter Notfallstand'),
  beforeRecovery: perWork('tintenkate.recovery.beforeRestore.', 'indexed', 'Stand vor einer Wiederherstellung', { family }),
  legacyBlankBackup: perWork('tintenkate.legacyBlankBackup.', 'indexed', 'Stand vor der Umwandlung alter Leerseiten'),
  vault: perWork('tintenkate.vault.', 'indexed', 'Tresor', { family }),

  // Library and sheet.
  libraryCover: perWork('tintenkate.workCover.', 'indexed', 'Cover in der Bibliothek', { family }),
  lastPosition: perWork('tintenkate.lastPosition.', 'key-value', 'Letzte Schreibstelle', {
    project: 'lastPosition',
    isShape: isRecord,
    deleted,
  }),
  chapterMode: perWork('tintenkate.chapterMode.', 'key-value', 'Kapitelmodus'),
  initials: perWork('tintenkate.autoChapterInitials.', 'key-value', 'Automatische Initialen', { project: 'autoInitials', isShape: isText }),
  epubId: perWork('tintenkate.epub.uuid.', 'key-value', 'Kennung des E-Books', { project: 'epubId', isShape: isText }),

  // Chapters.
  chapterMarks: perWork('tintenkate.chapterMarks.', 'key-value', 'Status und Perspektive der Kapitel', {
    project: 'chapterMarks',
    isShape: isOfChapters,
    deleted,
  }),

  // Typesetting.
  runningHeads: perWork('tintenkate.headerFooter.', 'key-value', 'Kopf- und Fußzeile', { project: 'headerFooter' }),
  bookLayout: perWork('tintenkate.booklayout.v2.', 'key-value', 'Buchlayout', { project: 'bookLayout' }),
  bookType: perWork('tintenkate.bookType.', 'key-value', 'Schrift und Schriftgröße des PDFs', {
    project: 'bookType',
    isShape: isRecord,
    deleted,
  }),
  bookMatter: perWork('tintenkate.bookmatter.', 'key-value', 'Titelei und Nachspann', { suffix: '.v1', project: 'bookMatter' }),
  beforeFrontMatter: perWork('tintenkate.preTiteleiBackup.', 'indexed', 'Stand vor der ersten Titelei'),

  // Planning.
  codex: perWork('tintenkate.codex.', 'key-value', 'Figuren und Welt', {
    project: 'codex',
    isShape: isRecord,
    archive: 'Kodex_und_Figuren.json',
    deleted,
  }),
  storycards: perWork('tintenkate.storycards.', 'key-value', 'Storykarten', {
    project: 'storycards',
    isShape: Array.isArray,
    archive: 'Storykarten.json',
    deleted,
  }),
  subplots: perWork('tintenkate.subplots.', 'key-value', 'Handlungsstränge', {
    project: 'subplots',
    isShape: Array.isArray,
    archive: 'Subplots.json',
    deleted,
  }),
  chapterSubplots: perWork('tintenkate.chap_subplots.', 'key-value', 'Handlungsstränge der Kapitel', {
    project: 'chapSubplots',
    isShape: isRecord,
    archive: 'Kapitel_Subplots.json',
    deleted,
  }),
  strandChapters: perWork('tintenkate.strandChapters.', 'key-value', 'Kapitel, zu denen die Handlungsstränge gehören', {
    project: 'strandChapters',
    deleted,
  }),
  timeline: perWork('tintenkate.timeline.', 'key-value', 'Zeitleiste', {
    project: 'timeline',
    isShape: Array.isArray,
    archive: 'Timeline.json',
    deleted,
  }),
  research: perWork('tintenkate.research.', 'indexed', 'Recherche', { project: 'research' }),
  universeIndex: perWork('tintenkate.universeIndex.', 'indexed', 'Suchindex des Universums'),

  // Review.
  testReaders: perWork('tintenkate.testleser.', 'key-value', 'Testleser', {
    project: 'testleser',
    isShape: Array.isArray,
    archive: 'Testleser.json',
    deleted,
  }),
  comments: perWork('tintenkate.comments.', 'key-value', 'Kommentare', {
    project: 'comments',
    isShape: Array.isArray,
    archive: 'Kommentare.json',
    deleted,
  }),
  versions: perWork('tintenkate.snapshots.', 'both', 'Versionen', { project: 'snapshots', archive: 'Versionen.json', family, deleted }),

  // Analysis.
  ignoredRepetitions: perWork('tintenkate.ignore.repetition.', 'key-value', 'Ignorierte Wortwiederholungen', {
    suffix: '.v1',
    project: 'ignoredRepetitions',
  }),
  ignoredSpellings: perWork('tintenkate.ignore.spelling.', 'key-value', 'Ignorierte Rechtschreibhinweise', {
    suffix: '.v1',
    project: 'ignoredSpellings',
  }),

  // Cover.
  cover: perWork('tintenkate.cover.', 'key-value', 'Coverentwurf', { project: 'cover' }),
  coverPicture: perWork('tintenkate.cover.image.', 'indexed', 'Bild des Coverentwurfs', { project: 'coverImage', isShape: isText }),
  coverVariants: perWork('tintenkate.cover.variants.v1.', 'indexed', 'Coverentwürfe zum Vergleichen', {
    project: 'coverVariants',
    isShape: Array.isArray,
  }),

  // Shell.
  parkedText: perWork('tintenkate.kofferraum.', 'key-value', 'Geparkte Texte', { project: 'parkedText' }),
} satisfies Record<string, WorkKey>;

/** Every key that the studio has once, for all works. */
export const studioKeys = {
  // Library and the open book.
  works: once('tintenkate.works', 'key-value', 'Bibliothek'),
  activeWork: once('tintenkate.activeWorkId', 'key-value', 'Offenes Werk'),
  activeManuscript: once('tintenkate.manuscriptModel.active', 'key-value', 'Stand des offenen Manuskripts'),
  currentPages: once('tintenkate.currentPages', 'indexed', 'Kopie des offenen Buchs'),
  legacyPages: once('tintenkate.pages', 'key-value', 'Kleine Kopie des offenen Buchs'),
  goal: once('tintenkate.goal', 'key-value', 'Wortziel'),
  pageSize: once('tintenkate.pageSize', 'key-value', 'Seitenformat'),
  orientation: once('tintenkate.orientation', 'key-value', 'Ausrichtung'),
  chapterBanner: once('tintenkate.chapterBannerPos', 'key-value', 'Platz des Kapitelhinweises'),
  browserNotice: once('tintenkate.browserNotice', 'key-value', 'Hinweis auf den Speicherort'),

  // The stores' own.
  journal: once('tintenkate.journal', 'indexed', 'Absturzschutz der Einstellungen', { family }),
  journalStamp: once('tintenkate.journalStamp', 'key-value', 'Stand des Absturzschutzes'),
  journalLate: once('tintenkate.journalLate', 'key-value', 'Letzte Einträge vor dem Schließen'),
  secondCopy: once('tintenkate.secondCopy', 'both', 'Stand der zweiten Kopie', { family }),
  repairDone: once('tintenkate.repairScanDone.v1', 'key-value', 'Startprüfung'),
  repairBackup: once('tintenkate.repairBackup', 'indexed', 'Stand vor einer Reparatur', { family }),
  lastStall: once('tintenkate.stabilitaet.lastStall', 'key-value', 'Letztes Stocken'),

  // Chapters.
  chapterState: once('tintenkate.state', 'key-value', 'Status eines Kapitels im offenen Werk', { family }),
  chapterPov: once('tintenkate.pov', 'key-value', 'Perspektive eines Kapitels im offenen Werk', { family }),
  chapterMarksOwner: once('tintenkate.chapterMarksOwner', 'key-value', 'Werk, zu dem Status und Perspektiven gehören'),
  novelTab: once('tintenkate.novel.activeTab', 'key-value', 'Reiter des Kapitelgenerators'),

  // Typesetting.
  margins: once('tintenkate.margins', 'key-value', 'Seitenränder'),
  bookset: once('tintenkate.bookset.v1', 'key-value', 'Buchsatz'),
  advancedLayout: once('tintenkate.advancedLayout.v44', 'key-value', 'Erweitertes Layout'),

  // Language models.
  aiRouting: once('tintenkate.aiRouting', 'key-value', 'KI-Modelle der Aufgaben'),
  aiFallback: once('tintenkate.enableFallback', 'key-value', 'Lokaler KI-Fallback'),
  aiProvider: once('tintenkate.activeProvider', 'key-value', 'KI-Anbieter des Chats'),
  aiModel: once('tintenkate.activeModel', 'key-value', 'KI-Modell des Chats'),
  helpAiModel: once('tintenkate.helpAiModel', 'key-value', 'KI-Modell der Hilfe'),
  relayCatalogue: once('tintenkate.geminiCatalog', 'key-value', 'Liste der Online-Modelle'),
  relayConsent: once('tintenkate.geminiCloudConsentV1', 'key-value', 'Zustimmung zur Online-KI'),
  relayDefaultSet: once('tintenkate.geminiDefaultV1', 'key-value', 'Erste KI-Zuweisung'),
  budgetWarning: once('tintenkate.budgetWarning', 'key-value', 'Hinweise zum KI-Kontingent', { family }),
  autoStartOllama: once('tintenkate.autoStartOllama', 'key-value', 'Automatischer Start von Ollama'),

  // Planning.
  universes: once('tintenkate.universes.v1', 'key-value', 'Universen und Reihen'),
  boardDock: once('tintenkate.denkbrettDockPos', 'key-value', 'Platz des Denkbretts'),
  storycardsDock: once('tintenkate.storycardsDockPos', 'key-value', 'Platz der Storykarten'),
  legacyChapterStrand: once('tintenkate.chap_sp', 'key-value', 'Handlungsstrang eines Kapitels (alt)', { family }),

  // Analysis. These two look like the lists of a work called "global", but belong to all works.
  ignoredRepetitions: once('tintenkate.ignore.repetition.global.v1', 'key-value', 'Überall ignorierte Wortwiederholungen'),
  dictionary: once('tintenkate.ignore.spelling.global.v1', 'key-value', 'Persönliches Wörterbuch'),

  // Cover.
  coverSeriesStyles: once('tintenkate.cover.seriesDesigns.v1', 'indexed', 'Reihenstile für Cover'),
  coverTemplates: once('tintenkate.cover.customTemplates.v2', 'indexed', 'Eigene Covervorlagen'),
  olderCoverTemplates: once('tintenkate.cover.customTemplates.v1', 'key-value', 'Eigene Covervorlagen, ältere Ablage'),

  // Shell.
  layout: once('tintenkate.layout', 'key-value', 'Anordnung des Fensters'),
  theme: once('tintenkate.theme', 'key-value', 'Farbthema'),
  bookmarkColour: once('tintenkate.bookmarkColor', 'key-value', 'Farbe des Lesezeichens'),
  typewriter: once('tintenkate.typewriter', 'key-value', 'Schreibmaschinen-Modus'),
  dailyTarget: once('tintenkate.dailyTarget', 'key-value', 'Tagesziel'),
  dailyStats: once('tintenkate.dailyStats', 'key-value', 'Schreibtage'),
  workflowPath: once('tintenkate.workflowPath', 'key-value', 'Gewählter Fahrplan'),
  workflowDismissed: once('tintenkate.workflowDismissed', 'key-value', 'Ausgeblendete Schritte des Fahrplans'),
  testMode: once('tintenkate.schreibblatt2.pilot', 'key-value', 'Testmodus des Schreibblatts'),
  cleanPaper: once('tintenkate.schreibblatt2.paperPilot', 'key-value', 'Neues Papier'),

  // Views and sound.
  view: once('tintenkate.editorView', 'key-value', 'Ansicht'),
  largeBookView: once('tintenkate.largeBookViewPilot', 'key-value', 'Großbuchansicht'),
  largeBookMode: once('tintenkate.largeBookViewMode', 'key-value', 'Stufe der Großbuchansicht'),
  zenZoom: once('tintenkate.zenZoom', 'key-value', 'Zoom im Zen-Modus'),
  zenMood: once('tintenkate.zenBg', 'key-value', 'Stimmung im Zen-Modus'),
  zenCandle: once('tintenkate.zenCandle', 'key-value', 'Kerzenschein im Zen-Modus'),
  paragraphMarks: once('tintenkate.showParagraphMarks', 'key-value', 'Absatzzeichen'),
  typeSound: once('tintenkate.typeSound', 'key-value', 'Schreibmaschinen-Klang'),
  dictationModel: once('tintenkate.dictationModel', 'key-value', 'Modell für das Diktat'),
} satisfies Record<string, Entry>;

/** The lines of `workKeys` as a list. */
export const allWorkKeys: readonly WorkKey[] = Object.values(workKeys);

/** What a project file carries of `localStorage`. */
export const projectRecords = allWorkKeys.filter(
  (line): line is WorkKey & { project: string } => !!line.project && line.store === 'key-value',
);
