import { isObject } from '../../lib/store/work-record';
import { storedText } from '../plan';
import { categories } from './categories';

export interface FormField {
  id: string;
  /** The member of the entry that it edits, within a group such as "senses.smell". */
  path: string;
  label: string;
  example?: string;
  /** Makes it a text of several lines. */
  rows?: number;
  /** Makes it a choice: value and label of each option. */
  choices?: [string, string][];
  /** What is stored while the field is empty. */
  whenEmpty?: string;
}

/** A tab without fields has its panel in the markup. */
export interface FormTab {
  name: string;
  label: string;
  /** Advice above the fields, with its heading. */
  note?: [string, string];
  fields: FormField[];
}

export const characterTabs: FormTab[] = [
  {
    name: 'basis',
    label: '👤 Basis',
    fields: [
      { id: 'editCharName', path: 'name', label: 'Name der Figur:', example: 'Marcus Vance', whenEmpty: 'Figur' },
      { id: 'editCharRole', path: 'role', label: 'Rolle / Archetyp:', example: 'Protagonist, Ermittler, Mentor', whenEmpty: '–' },
      { id: 'editCharAge', path: 'age', label: 'Alter / Merkmal:', example: '34 Jahre', whenEmpty: '–' },
      { id: 'editCharJob', path: 'job', label: 'Beruf / Gesellschaftsstand:', example: 'Privatdetektiv, verarmter Adel' },
      {
        id: 'editCharDesc',
        path: 'desc',
        label: 'Kurzbeschreibung (Einzeiler für Kodex & Denkbrett):',
        example: 'Scharfsinniger Ermittler mit dunkler Vergangenheit.',
        rows: 2,
      },
      { id: 'editCharTags', path: 'tags', label: 'Schlagwörter / Tags (kommagetrennt):', example: 'Protagonist, London, Verrat' },
    ],
  },
  {
    name: 'aussehen',
    label: '👁 Aussehen',
    fields: [
      { id: 'editCharBuild', path: 'appearance.build', label: 'Körpergröße & Statur:', example: '1,85 m, hager, leicht gebeugt' },
      { id: 'editCharHairEyes', path: 'appearance.hairEyes', label: 'Augen & Haare:', example: 'graue Augen, dunkles, zerzaustes Haar' },
      {
        id: 'editCharClothing',
        path: 'appearance.clothing',
        label: 'Kleidung, Stil & Requisiten:',
        example: 'abgetragener Mantel, silberne Taschenuhr',
      },
      {
        id: 'editCharFeatures',
        path: 'appearance.features',
        label: 'Markante Merkmale (Narben, Tattoos, Gangart, Stimme):',
        example: 'Narbe über der linken Braue, raue, leise Stimme',
        rows: 3,
      },
    ],
  },
  {
    name: 'psyche',
    label: '🧠 Charakter',
    fields: [
      { id: 'editCharTraits', path: 'psychology.traits', label: '3 prägende Charakterzüge:', example: 'beharrlich, misstrauisch, loyal' },
      {
        id: 'editCharStrengths',
        path: 'psychology.strengths',
        label: 'Größte Stärken:',
        example: 'Beobachtungsgabe, Ruhe in Gefahr',
        rows: 2,
      },
      {
        id: 'editCharWeaknesses',
        path: 'psychology.weaknesses',
        label: 'Schwachstellen & Fehler:',
        example: 'bittet nie um Hilfe',
        rows: 2,
      },
      {
        id: 'editCharTicks',
        path: 'psychology.ticks',
        label: 'Marotten, Ticks & Gewohnheiten:',
        example: 'dreht beim Nachdenken an seinem Ring',
      },
      {
        id: 'editCharFears',
        path: 'psychology.fears',
        label: 'Größte Angst / Innere Wunde (The Ghost):',
        example: 'noch einmal jemanden im Stich zu lassen',
      },
    ],
  },
  {
    name: 'hintergrund',
    label: '📜 Hintergrund',
    fields: [
      { id: 'editCharOrigin', path: 'background.origin', label: 'Herkunft, Familie & Status:', example: 'Waisenkind aus dem Hafenviertel' },
      {
        id: 'editCharPastEvent',
        path: 'background.pastEvent',
        label: 'Prägendes Schlüsselereignis der Vergangenheit:',
        example: 'Der Brand des Waisenhauses',
        rows: 3,
      },
      {
        id: 'editCharSecrets',
        path: 'background.secrets',
        label: 'Dunkles Geheimnis (Was darf niemand erfahren?):',
        example: 'Er kannte den Täter',
        rows: 2,
      },
    ],
  },
  {
    name: 'ziele',
    label: '🎯 Ziele & Want/Need',
    note: [
      '💡 Dramaturgie-Regel (Want vs. Need):',
      'Das Want treibt die Handlung voran. Das Need ist das innere Wachstum der Figur bis zum Höhepunkt.',
    ],
    fields: [
      {
        id: 'editCharWant',
        path: 'goals.want',
        label: 'Äußeres Handlungsziel (Want – Was will die Figur ganz konkret erreichen?):',
        example: 'den Mörder seines Bruders finden',
        rows: 2,
      },
      {
        id: 'editCharNeed',
        path: 'goals.need',
        label: 'Inneres seelisches Bedürfnis (Need – Was muss sie emotional lernen?):',
        example: 'sich selbst zu verzeihen',
        rows: 2,
      },
      { id: 'editCharObstacle', path: 'goals.obstacle', label: 'Haupthindernis / Widersacher:', example: 'Inspektor Crane' },
    ],
  },
  { name: 'beziehungen', label: '🔗 Beziehungen', fields: [] },
];

export const worldTabs: FormTab[] = [
  {
    name: 'basis',
    label: '📋 Basis',
    fields: [
      { id: 'editWorldTitle', path: 'name', label: 'Name des Eintrags:', example: 'Schloss Ravencrest', whenEmpty: 'Schauplatz' },
      {
        id: 'editWorldCategory',
        path: 'type',
        label: 'Kategorie:',
        choices: Object.entries(categories).map(([type, { choice }]) => [type, choice]),
      },
      { id: 'editWorldLocation', path: 'location', label: 'Standort / Territorium / Besitzer:', example: 'Hochland-Klippen' },
      { id: 'editWorldTags', path: 'tags', label: 'Schlagwörter / Tags:', example: 'Festung, Geheimnis' },
      {
        id: 'editWorldDesc',
        path: 'desc',
        label: 'Kurzbeschreibung (Einzeiler für Denkbrett & Lektorat):',
        example: 'Uralte Festung über den tosenden Wellen.',
        rows: 2,
      },
    ],
  },
  {
    name: 'senses',
    label: '👁 Sinne & Atmosphäre',
    note: ["👁 Show, don't tell für Schauplätze:", 'Wie riecht der Ort, wie fällt das Licht, was hört die Figur?'],
    fields: [
      { id: 'editWorldSmell', path: 'senses.smell', label: '👃 Geruch & Luft:', example: 'feuchtes Moos und Meersalz' },
      { id: 'editWorldLight', path: 'senses.light', label: '💡 Licht, Schatten & Sicht:', example: 'fahles Mondlicht durch Buntglas' },
      { id: 'editWorldSound', path: 'senses.sound', label: '👂 Akustik & Geräusche:', example: 'tosende Brandung und Wind' },
      { id: 'editWorldTouch', path: 'senses.touch', label: '🖐 Haptik, Kälte & Wetter:', example: 'eiskalter, rauer Sandstein' },
    ],
  },
  {
    name: 'lore',
    label: '📜 Geschichte & Geheimnis',
    fields: [
      {
        id: 'editWorldHistory',
        path: 'history',
        label: 'Historie & Ursprung (Wie entstand dieser Ort / Gegenstand / Orden?):',
        example: 'Erbaut im 14. Jahrhundert.',
        rows: 3,
      },
      {
        id: 'editWorldSecrets',
        path: 'secrets',
        label: 'Dunkles Geheimnis / Verborgene Legende:',
        example: 'Verborgene Katakomben unter dem Nordflügel.',
        rows: 3,
      },
    ],
  },
  {
    name: 'rules',
    label: '⚔️ Herrschaft & Regeln',
    fields: [
      { id: 'editWorldLeader', path: 'leader', label: 'Herrschaft, Anführer oder Hüter:', example: 'Lord Alistair' },
      {
        id: 'editWorldRules',
        path: 'rules',
        label: 'Gesetze, Magie- oder Wirkungsregeln:',
        example: 'Betreten nach Sonnenuntergang untersagt.',
        rows: 3,
      },
    ],
  },
  { name: 'rels', label: '🔗 Verknüpfungen', fields: [] },
];

/** The text of an entry's member; empty when it or its group is missing. */
export function textAt(entry: object, path: string): string {
  return storedText(path.split('.').reduce<unknown>((value, name) => (isObject(value) ? value[name] : undefined), entry));
}

/** Sets a member of an entry, in a new group when it had none. */
export function setTextAt(entry: object, path: string, text: string) {
  const members = entry as Record<string, unknown>;
  const [name, inner] = path.split('.') as [string, string?];
  members[name] = inner ? { ...(isObject(members[name]) && members[name]), [inner]: text } : text;
}
