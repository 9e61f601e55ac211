import type { HeaderFooterSettings } from '../../frame/published';
import type { BookLayoutSettings, BookMatterSettings, BooksetSettings } from '../published';
import type { FieldGroup } from './fields';

const chapterSpace = { min: 0, max: 60, step: 1, unit: 'mm' };
const indent = { min: 0, max: 15, step: 0.5, unit: 'mm' };

/** The tab „Buchsatz“ of the layout dialog. */
export const ruleGroups: FieldGroup<keyof BooksetSettings>[] = [
  {
    title: '📖 Kapitel- & Absatzregeln',
    fields: [
      ['chapterNewPage', 'Kapitel auf neuer Seite'],
      ['chapterRightPage', 'Kapitel auf rechter Seite'],
      ['chapterTopSpaceMm', 'Kapitelabstand oben', chapterSpace],
      ['firstLineIndentMm', 'Erstzeileneinzug', indent],
      ['noIndentAfterHeading', 'Kein Einzug nach Überschrift'],
      ['noIndentAfterSceneDivider', 'Kein Einzug nach Szenentrenner'],
      ['collapseMultipleBlankLines', 'Mehrfache Leerzeilen bereinigen'],
      ['keepHeadingWithNext', 'Überschrift mit Folgeabsatz zusammenhalten'],
      ['keepHeadingMinLines', 'Mindestens 2 Folgezeilen nach Überschrift'],
      ['keepChapterHeadingOffBottom', 'Keine Kapitelüberschrift allein am Seitenende'],
      ['keepSceneDividerWithNext', 'Szenentrenner nie allein am Seitenende'],
      ['sceneDividerSpacing', 'Szenentrenner automatisch setzen'],
    ],
  },
  {
    title: '📚 Kopf-/Fußzeilen & Kapitelanfang',
    fields: [
      ['runningHeaders', 'Laufende Kopfzeilen'],
      ['hideHeaderOnChapterStart', 'Keine Kopfzeile auf Kapitelanfangsseite'],
      ['pageNumbers', 'Seitenzahlen verwenden'],
    ],
  },
];

/** The tab „Buchteile“ of the layout dialog. */
export const matterGroups: FieldGroup<keyof BookMatterSettings>[] = [
  {
    title: '📘 Buch-Vorspann & Titelseiten',
    fields: [
      ['halfTitleEnabled', 'Schmutztitel / Halbtitel'],
      ['titlePageEnabled', 'Titelseite'],
      ['imprintEnabled', 'Impressum'],
      ['dedicationEnabled', 'Widmung'],
      ['tocEnabled', 'Inhaltsverzeichnis'],
      ['hideFrontMatterPageNumbers', 'Vorspann ohne sichtbare Seitenzahl'],
      ['mainTextStartsRight', 'Haupttext auf rechter Seite beginnen'],
      ['mainTextStartsAtOne', 'Haupttext mit Seite 1 beginnen'],
      ['subtitle', 'Untertitel', { lines: 1 }],
      ['author', 'Autor/in', { lines: 1 }],
      ['publisher', 'Verlag / Imprint', { lines: 1, wide: true }],
      ['imprintText', 'Impressum', { lines: 4, wide: true }],
      ['dedicationText', 'Widmung', { lines: 3, wide: true }],
    ],
  },
  {
    title: '📗 Buch-Nachspann',
    fields: [
      ['acknowledgementsEnabled', 'Danksagung'],
      ['aboutAuthorEnabled', 'Über die Autorin / den Autor'],
      ['otherBooksEnabled', 'Weitere Bücher'],
      ['acknowledgementsText', 'Danksagung', { lines: 4, wide: true }],
      ['aboutAuthorText', 'Über die Autorin / den Autor', { lines: 4, wide: true }],
      ['otherBooksText', 'Weitere Bücher', { lines: 3, wide: true }],
    ],
  },
];

/** The floating panel that stands in for the layout dialog. */
export const panelGroups: FieldGroup<keyof BooksetSettings>[] = [
  {
    title: 'Kapitelbeginn',
    fields: [
      ['chapterNewPage', 'Kapitel auf neuer Seite beginnen'],
      ['chapterRightPage', 'Kapitel immer auf rechter Seite beginnen'],
      ['chapterTopSpaceMm', 'Abstand der Kapitelüberschrift oben', chapterSpace],
      ['hideHeaderOnChapterStart', 'Keine Kopfzeile auf Kapitelanfangsseiten'],
    ],
  },
  {
    title: 'Absätze',
    fields: [
      ['firstLineIndent', 'Erstzeileneinzug verwenden'],
      ['firstLineIndentMm', 'Erstzeileneinzug', indent],
      ['noIndentAfterHeading', 'Erster Absatz nach Überschrift ohne Einzug'],
      ['noIndentAfterSceneDivider', 'Erster Absatz nach Szenentrenner ohne Einzug'],
      ['collapseMultipleBlankLines', 'Mehrfache Layout-Leerzeilen beim Neusetzen zusammenführen'],
      ['avoidWidowsOrphans', 'Einzelne Absatzzeilen am Seitenwechsel vermeiden'],
    ],
  },
  {
    title: 'Überschriften',
    fields: [
      ['keepHeadingWithNext', 'Überschrift mit folgendem Absatz zusammenhalten'],
      ['keepHeadingMinLines', 'Mindestens zwei Folgezeilen nach einer Überschrift zusammenhalten'],
      ['keepChapterHeadingOffBottom', 'Keine Kapitelüberschrift allein am Seitenende'],
      ['keepSceneDividerWithNext', 'Szenentrenner nie allein am Seitenende'],
    ],
  },
  { title: 'Szenen', fields: [['sceneDividerSpacing', 'Szenentrenner zentrieren und mit Abstand setzen']] },
  {
    title: 'Kopf- & Fußzeilen',
    fields: [
      ['runningHeaders', 'Laufende Kopfzeilen im Buchsatz verwenden'],
      ['pageNumbers', 'Seitenzahlen im Buchsatz verwenden'],
    ],
  },
];

const margin = { min: 8, max: 45, step: 0.5, unit: 'mm' };
const line = (placeholder: string) => ({ lines: 1, maxlength: 250, placeholder });
const numberStyles = {
  inherit: 'Bestehendes Format',
  num: '1, 2, 3 …',
  seite: 'Seite 1, Seite 2 …',
  von: '1 von 200 …',
  'roman-lower': 'i, ii, iii …',
  'roman-upper': 'I, II, III …',
};
const numberPositions = {
  'bottom-center': 'Unten Mitte',
  'bottom-left': 'Unten links',
  'bottom-right': 'Unten rechts',
  'bottom-outside': 'Unten außen',
  'bottom-inside': 'Unten innen',
  'top-center': 'Oben Mitte',
  'top-outside': 'Oben außen',
};

/** The dialog „Professionelles Buchlayout“, which edits two records in one form. */
export const bookLayoutGroups: FieldGroup<keyof BookLayoutSettings | keyof HeaderFooterSettings>[] = [
  {
    title: 'Gespiegelte Buchseiten',
    fields: [
      ['mirrored', 'Linke/rechte Buchseiten spiegeln'],
      ['insideMm', 'Innenrand', margin],
      ['outsideMm', 'Außenrand', margin],
      ['gutterMm', 'Zusätzlicher Bundsteg', { min: 0, max: 20, step: 0.5, unit: 'mm' }],
    ],
  },
  {
    title: 'Normale Kopf- und Fußzeilen',
    fields: [
      ['headerEnabled', 'Kopfzeile anzeigen'],
      ['headerText', 'Kopfzeilentext', line('{titel}, {kapitel}, {seite}')],
      ['footerEnabled', 'Fußzeile anzeigen'],
      ['footerText', 'Fußzeilentext', line('{autor}, {seite}, {gesamt}')],
    ],
  },
  {
    title: 'Besondere erste Seiten',
    fields: [
      ['firstBookDifferent', 'Erste Buchseite anders gestalten'],
      ['firstBookHeader', 'Kopfzeile Buchanfang', line('Leer = keine Kopfzeile')],
      ['firstBookFooter', 'Fußzeile Buchanfang', line('Leer = keine Fußzeile')],
      ['numberOnFirstBook', 'Seitenzahl auf Buchanfangsseite'],
      ['chapterFirstDifferent', 'Kapitelanfangsseiten anders gestalten'],
      ['chapterFirstHeader', 'Kopfzeile Kapitelanfang', line('Leer = keine Kopfzeile')],
      ['chapterFirstFooter', 'Fußzeile Kapitelanfang', line('Leer = keine Fußzeile')],
      ['numberOnChapterStart', 'Seitenzahl am Kapitelanfang'],
    ],
  },
  {
    title: 'Seitennummerierung',
    fields: [
      ['pageNumEnabled', 'Seitenzahlen anzeigen'],
      ['numberStart', 'Beginnen mit', { min: 1, max: 99999, step: 1 }],
      ['numberStyle', 'Darstellung', { options: numberStyles }],
      ['pageNumPosition', 'Position', { options: numberPositions }],
      ['numberRestartAtMain', 'Haupttext neu zählen (Vortext ohne Zahlen)'],
    ],
  },
];
