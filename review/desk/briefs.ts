/*
 * Writes the prompts for the desk's free-text checks and the titles and waiting lines shown around
 * them. The builders do no asking and keep no state: they take a passage or a description and
 * return a `Brief`, which the caller splits into prompt, role and the rest before consulting the
 * model. Builders that work on a passage send it through `textBlock`, so that the prompt and the
 * note for the author speak of the same excerpt. Blank input has to be turned away before a
 * builder is called.
 */
import { type Consultation, type Passage, quoted, truncationNoteFor } from '../../ai/published';

/**
 * Adds to the texts around a consultation what goes to the model itself. `consult` in the checks
 * takes `prompt` and `role` out again and passes on the remaining fields as they are, so a field
 * added here would travel with those.
 */
export interface Brief extends Consultation {
  prompt: string;
  role: string;
}

/** The beginning of a passage under its heading, after the note that it was cut, and what the author is told of that. */
function textBlock(passage: Passage, limit: number, label: 'Text' | 'Manuskripttext') {
  // Cut once and used three times: for the note to the model, for the quoted text and for the note
  // to the author. Cutting separately with different limits would let them contradict each other.
  const excerpt = passage.excerpt(limit);
  // The label goes to the note as it stands and into the heading in capitals: "Manuskripttext"
  // becomes "MANUSKRIPTTEXT:". If the note is empty, its line break remains and leaves a blank
  // line before the heading. The block ends with the quoted text and no line break, so a prompt
  // that goes on after it must add its own.
  const block = `${truncationNoteFor(excerpt, label)}\n${label.toUpperCase()}:\n${quoted(excerpt.text)}`;
  return { block, read: passage.readNote(excerpt) };
}

/**
 * The wording of the style checks, kept apart from the frame that `styleBrief` puts around it. An
 * entry needs all four fields, as they are read without a fallback. The principles carry no
 * numbers of their own, because `numbered` adds them. Sub-items inside a principle are indented by
 * three blanks, the width of "4. ", so they line up under the text of their number.
 */
const styleChecks = {
  showDontTell: {
    title: "Show, don't tell – Szenische Schärfung",
    role: 'Du bist ein Lektor, der Zeigen und Erzählen als gleichwertige, rhythmische Werkzeuge versteht und Autorinnen und Autoren niemals belehrt.',
    task: 'Prüfe den folgenden Text behutsam auf "Show, don\'t tell". Die Stilentscheidungen im Text sind legitim; melde nur echte Schwächen.',
    principles: [
      'Telling ist kein Vergehen, sondern unverzichtbar, um Zeit zu raffen, Übergänge zu schaffen und die Lesenden zu entlasten.',
      'Suche nur nach emotionalen Schlüsselmomenten oder zentralen Konflikten, in denen eine abstrakte Behauptung ("er war wütend", "sie fühlte sich fremd") das Erleben beim Lesen schwächt.',
      'Bestätige Stellen, die bereits atmosphärisch zeigen.',
      'Biete für jede gefundene Stelle zwei behutsame Möglichkeiten an:\n   - Option A: eine leichte, organische Vertiefung durch eine Geste oder einen Sinneseindruck.\n   - Option B: eine konsequente szenische Ausgestaltung.',
    ],
  },
  rhythm: {
    title: 'Satzmelodie, Rhythmus & Kadenz',
    role: 'Du bist ein Lektor mit feinstem Gehör für Kadenz, Prosamelodie und Atempausen.',
    task: 'Untersuche die Musikalität und den rhythmischen Puls des folgenden Textes.',
    principles: [
      'Kurze Stakkato-Sätze und lange Satzbögen sind gleichermaßen legitim. Beurteile sie nach ihrer emotionalen Wirkung (Atemlosigkeit, Kontemplation, Melancholie der Szene).',
      'Markiere nur Stellen, an denen der Text ungewollt stolpert: holprige Satzanschlüsse, monotone Reihen desselben Musters wie "Subjekt - Verb - Objekt", ermüdende Verschachtelungen.',
      'Formuliere deine Beobachtungen als Höreindrücke ("Beim lauten Lesen entsteht hier der Eindruck...") und biete klangliche Alternativen als Einladung an.',
    ],
  },
  dialogue: {
    title: 'Dialog-Dynamik & Figurenstimmen',
    role: 'Du bist ein Dramaturg und Dialogexperte, der Figuren ihre unverwechselbare Stimme lässt und ihnen Subtext gibt.',
    task: 'Analysiere die Dialoge des folgenden Textes und wahre dabei die Eigenheiten jeder Figur. Melde nur echte Schwächen.',
    principles: [
      'Natürliche Rede ist unvollkommen. Figuren dürfen ungrammatisch sprechen, gedanklich springen oder einander ins Wort fallen, wenn das ihre Persönlichkeit spiegelt.',
      'Prüfe den Subtext: Sprechen die Figuren das Offensichtliche aus ("On-the-Nose"), oder schwingen unausgesprochene Motive, Distanz oder Begehren mit?',
      'Prüfe die Redebegleitsätze: Bleiben sie unauffällig ("sagte er"), oder sind sie mit übertriebenen Adverbien überladen ("erwiderte er zornig")?',
    ],
  },
  tighten: {
    title: 'Textverdichtung mit Augenmaß',
    role: 'Du bist ein präziser Textchirurg, der Überflüssiges entfernt, ohne dem Text seine Seele und seine Musikalität zu nehmen.',
    task: 'Erstelle einen Vorschlag zur Straffung des folgenden Textes, der seine Atmosphäre und seinen Erzählton vollständig bewahrt. Gewollte Stilmittel sind legitim und bleiben stehen.',
    principles: [
      'Unterscheide echten Ballast (mechanische Füllphrasen, Dopplungen) von atmosphärischer Farbe. Sie darf nicht gestrichen werden.',
      'Beseitige Wörter nicht durch ausweichende Synonyme, sondern straffe den Gedankengang.',
      'Lege das Ergebnis in zwei transparenten Varianten vor:\n   - Variante 1 (Sanfte Politur, ca. 5–8 % Straffung): entfernt nur echte Stolpersteine und passive Umwege.\n   - Variante 2 (Fokussierte Verdichtung, ca. 12–15 % Straffung): für ein zügigeres Tempo.',
    ],
  },
};

/**
 * Follows the keys above, so a new check is accepted by `styleBrief` as soon as its entry exists,
 * and a misspelt one fails to compile.
 */
export type StyleCheck = keyof typeof styleChecks;

/**
 * Counts from 1 in the order of the array: two lines become "1. …" and "2. …". There is no line
 * break after the last, which is why `styleBrief` puts one before the block.
 */
const numbered = (lines: readonly string[]) => lines.map((line, index) => `${index + 1}. ${line}`).join('\n');

/** One of the four checks of a text's style. */
export function styleBrief(check: StyleCheck, text: Passage): Brief {
  const { title, role, task, principles } = styleChecks[check];
  // Task and principles come before the text in the prompt, so the limit shortens only the
  // manuscript and never the instructions.
  const { block, read } = textBlock(text, 7500, 'Manuskripttext');
  return {
    title,
    waiting: 'Stil-Analyse läuft unter Berücksichtigung von Kontext und Rhythmus …',
    prompt: `${task}\n\nLEKTORATS-PRINZIPIEN:\n${numbered(principles)}\n${block}`,
    role,
    read,
  };
}

/** Looks for places where the narration leaves the head of its focal character. */
export function headHoppingBrief(text: Passage, character: string): Brief {
  // The character's name goes into the waiting line, the result title and the prompt just as it
  // was typed. It is not checked here; `scanHeadHopping` drops a blank answer before it gets this
  // far.
  const { block, read } = textBlock(text, 7500, 'Text');
  // The prompt is a template literal that keeps its line breaks and leading blanks. Its lines
  // therefore start at the margin; indenting them with the code would indent them for the model
  // too.
  return {
    title: 'Perspektivprüfung (POV)',
    waiting: `Untersuche Erzählhaltung aus Sicht von „${character}“ …`,
    resultTitle: `Perspektivbericht (POV: ${character})`,
    // Passes the error's message on unchanged, with no introduction of its own.
    failure: message => message,
    prompt: `Untersuche den folgenden Text auf unbemerkte Perspektivbrüche, aus der Sicht der Fokusfigur "${character}". Die gewählte Erzählhaltung ist legitim; melde nur echte Brüche.

LEKTORATS-PRINZIPIEN ZUM HEAD-HOPPING:
1. ECHTER BRUCH: Ein Fehler liegt NUR vor, wenn der Text plötzlich die intime Innenwelt, geheime Gedanken oder innere Körperempfindungen (Herzrasen, Magenkrampf) einer ANDEREN Figur als Tatsache nennt, die die Fokusfigur unmöglich kennen kann.
2. KEIN BRUCH (Empathische Wahrnehmung): Schließt die Fokusfigur aus Körpersprache, Blick oder Tonfall ihres Gegenübers auf dessen Gefühle ("sein Kiefer spannte sich an", "sie schien zögerlich"), ist das ein legitimer und gewollter Akt personaler Wahrnehmung.
3. Formuliere deine Beobachtungen behutsam: Erkläre, wo der Eindruck entsteht, die Perspektive habe den Körper der Hauptfigur verlassen, und wie eine Verankerung in der Beobachtung der Fokusfigur die Stelle heilt.
${block}`,
    role: 'Du bist ein meisterhafter Lektor für Erzählperspektive und personale Erzählhaltung.',
    read,
  };
}

/** Looks for repeated words and filler words. */
export function repetitionBrief(text: Passage): Brief {
  // The parameters of this function also set the type of `briefFor` in `checkText`. A second
  // required parameter here would stop the call there from compiling, for the other checks as
  // well. The limit is 7000, not the 7500 of the style and perspective checks.
  const { block, read } = textBlock(text, 7000, 'Text');
  // Unlike the other prompts about a passage, this one has its numbered tasks after the text, so
  // the block stands in the middle.
  return {
    title: 'Wortwiederholungs-Scan',
    waiting: 'Scanne Text auf gehäufte Wörter und Füllphrasen …',
    resultTitle: 'Wortwiederholungs-Analyse',
    prompt: `Analysiere den folgenden Text auf unschöne Wortwiederholungen in kurzem Satzabstand und auf typische Füllwörter (etwa "eigentlich", "plötzlich", "irgendwie", "etwas", "dann"). Gewollte Wiederholungen sind ein legitimes Stilmittel; melde nur, was wirklich stört.
${block}

AUFGABE:
1. Markiere alle störenden Wiederholungen und nenne jeweils ihren Satz.
2. Schlage für jedes Wort zwei bis drei elegante literarische Synonyme vor.
3. Gib eine überarbeitete, flüssigere Fassung des Textes an.`,
    role: 'Du bist ein erfahrener Stil-Lektor für deutsche Belletristik.',
    read,
  };
}

/** Asks for gestures that fit a character or a situation. */
export const bodyLanguageBrief = (situation: string): Brief => ({
  title: 'Körpersprache-Generator',
  waiting: "Erfinde passende Körpersprache & Show-don't-tell Signale …",
  resultTitle: `Körpersprache: ${situation}`,
  prompt: `Nenne vier konkrete, sehr bildhafte Signale der Körpersprache ("Show, don't tell") für die folgende Figur oder Situation.

SITUATION: "${situation}"

Gliedere sie in diese Kategorien:
1. Gesicht & Blick
2. Hände & Gestik
3. Körper & Viszerale Reaktionen (Herz, Atmung, Muskeln)
4. Stimme & Sprechweise`,
  role: "Du bist ein Meister der viszeralen Körpersprache und des Show, don't tell im Roman.",
});
