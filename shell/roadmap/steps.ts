import type { WorkflowPath } from '../published';

/** What a tool does at its point of a path, and what it gives to the later steps. */
type Texts = readonly [purpose: string, feed: string];

interface View extends Record<WorkflowPath, Texts> {
  label: string;
  /** The id of the tool's card, which carries its banner. */
  card?: string;
}

const system: Texts = ['Hier liegen die Einstellungen und die Verbindung zur KI.', 'Das gilt jederzeit, unabhängig von der Reihenfolge.'];

/** The tools of the sidebar, by their `data-side-view`. */
export const views = {
  works: {
    label: '▣ Werke',
    card: 'worksSidePanel',
    new: ['Lege dein Buch an und gib ihm Titel und Eckdaten.', 'Darauf baut alles auf: Ohne aktives Werk kommt nichts zusammen.'],
    revision: ['Importiere oder öffne dein Manuskript und wähle es als aktives Werk.', 'Mit diesem Text arbeiten alle folgenden Analysen.'],
  },
  codex: {
    label: '♟ Kodex & Denkbrett',
    card: 'codexSidePanel',
    new: [
      'Lege Figuren, Orte, Fraktionen und Beziehungen an, bevor du schreibst.',
      'Der Schreibcoach kennt dann die Namen deiner Figuren, der KI-Assistent deine Welt, und der Lektor prüft den Text dagegen.',
    ],
    revision: [
      'Trage die Figuren und Orte nach, die dein Manuskript schon hat.',
      'Je vollständiger der Kodex, desto mehr Widersprüche kann der Lektor finden.',
    ],
  },
  drama: {
    label: '🗺 Drama & Storykarten',
    card: 'dramaSidePanel',
    new: [
      'Halte den groben Plot, die Akte und die Wendepunkte auf Storykarten fest.',
      'So hast du ein Gerüst, aus dem du dem Kapitelgenerator Thema, Ziel und Konflikt vorgibst.',
    ],
    revision: [
      'Mach den Aufbau deines Plots sichtbar: Wo stockt das Tempo, wo fehlen Wendepunkte?',
      'So entscheidest du, welche Kapitel du kürzt, ausbaust oder umstellst.',
    ],
  },
  novel: {
    label: '✎ Kapitelgenerator',
    card: 'novelStudioPanel',
    new: [
      'Lass dir von der KI Kapitel entwerfen: aus deiner Idee und dem bisherigen Ende des Manuskripts.',
      'Mit dem, was du übernimmst, arbeiten von nun an Schreibcoach und Lektor.',
    ],
    revision: [
      'Den brauchst du nur, um fehlende Kapitel zu ergänzen.',
      'Was du übernimmst, kommt ans Ende deines Manuskripts; im Gesamtbuch verschiebst du es mit dem Kapitel-Navigator.',
    ],
  },
  coach: {
    label: '▦ Schreibcoach',
    card: 'coachPanelCard',
    new: [
      'Hol dir beim Schreiben gezieltes Feedback und Hilfe zum Weiterkommen.',
      'Er arbeitet direkt mit dem aktuellen Stand deines Manuskripts.',
    ],
    revision: [
      'Überarbeite einzelne Szenen oder Kapitel und hol dir Feedback zu deiner Fassung.',
      'Zu dem Text, den du markierst, macht er konkrete Vorschläge; die Namen deiner Figuren kennt er aus dem Kodex.',
    ],
  },
  lektor: {
    label: 'A✓ Lektor',
    card: 'lektorSidePanel',
    new: [
      'Lass den fertigen Text auf Sprache, Stil und inhaltliche Stimmigkeit prüfen.',
      'Das lohnt sich, sobald ein Kapitel für dich fertig ist; Widersprüche findet er mit dem Kodex.',
    ],
    revision: [
      'Lass deinen Text auf Stil, Fehler und Logik untersuchen.',
      'Ein guter Anfang: Du siehst, wo im Buch du als Nächstes arbeitest.',
    ],
  },
  audio: {
    label: '♬ Audio',
    card: 'audioSidePanel',
    new: ['Lass dir dein Manuskript vorlesen oder vertonen.', 'Beim Zuhören findest du Stolperstellen, noch vor dem letzten Schliff.'],
    revision: ['Lass dir dein Manuskript vorlesen und höre, wo es stolpert.', 'Ein guter Zwischenschritt vor dem letzten Schliff.'],
  },
  cover: {
    label: '◫ Buchcover',
    new: ['Gestalte ein Cover für dein Werk.', 'Hier geht es nur ums Aussehen; meist ist das der letzte Schritt.'],
    revision: ['Gestalte dein Cover oder frische es auf.', 'Hier geht es nur ums Aussehen, unabhängig von der Überarbeitung.'],
  },
  system: { label: '⚙ System', new: system, revision: system },
} satisfies Record<string, View>;

export type ViewName = keyof typeof views;

export const isView = (name: string | undefined): name is ViewName => Object.hasOwn(views, name ?? '');

/** The two ways through the same tools. */
export const paths: Record<WorkflowPath, { label: string; line: string; steps: readonly ViewName[] }> = {
  new: {
    label: '🆕 Neues Projekt entwickeln',
    line: 'Ich plane & schreibe einen neuen Roman von Grund auf.',
    steps: ['works', 'codex', 'drama', 'novel', 'coach', 'lektor', 'audio', 'cover'],
  },
  revision: {
    label: '📖 Bestehendes Manuskript überarbeiten',
    line: 'Ich habe schon einen Text und will ihn verbessern.',
    steps: ['works', 'lektor', 'codex', 'drama', 'coach', 'novel', 'audio', 'cover'],
  },
};

/** A tool as a step of a path. One that is no step has the number 0 and no neighbours. */
export function stepOf(path: WorkflowPath, view: ViewName) {
  const { steps } = paths[path];
  const number = steps.indexOf(view) + 1;
  const [purpose, feed] = views[view][path];
  return { number, purpose, feed, previous: steps[number - 2], next: number ? steps[number] : undefined };
}
