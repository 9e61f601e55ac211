/** What the writing coach asks, and how its answers are freed of what is not text for the book. */
import { quoted } from '../manuscript-text';
import type { CoachButton } from './install';

/**
 * 'continue' and 'rewrite' yield text for the book, while a 'chat' reply is read as an answer to a
 * question.
 */
export type CoachMode = 'continue' | 'rewrite' | 'chat';

/**
 * askCoach() picks the system prompt by the request's mode and hands the same text to the readers
 * of the reply. The Record type forces a new mode to bring its own prompt.
 */
export const systemPrompts: Record<CoachMode, string> = {
  continue: `Du bist der persönliche Schreibcoach, Lektor und Co-Autor für diesen Roman.
STRENGE VORGABEN FÜR DIE WEITERFÜHRUNG:
1. SPRACHE: Schreibe unbedingt auf Deutsch.
2. NAHTLOSE SZENEN-TREUE: Lies die letzten Sätze genau und setze exakt dort fort, wo der Text endet: am selben Ort, mit denselben anwesenden Figuren und in derselben Stimmung.
3. KEINE FREMDEN FIGUREN: Führe keine neuen Figuren ein.
4. KEINE ÜBERSCHRIFTEN: Schreibe niemals Kapitelüberschriften.
5. KEIN VORGEPLÄNKEL: Schreibe sofort die nächsten 2 bis 3 Absätze, ohne Einleitung und ohne Schlusswort.
6. TONFALL: Behalte Stil und Atmosphäre exakt bei.`,
  rewrite: `Du bist der persönliche Schreibcoach und Chef-Lektor für diesen Roman.
STRENGE VORGABEN FÜR DIE ÜBERARBEITUNG:
1. SPRACHE: Der Text ist deutsch, und deine Überarbeitung muss wieder deutsch sein. Übersetze nichts ins Englische.
2. NUR DEN VORGELEGTEN TEXT BEARBEITEN: Erfinde keine neue Handlung und erzähle die Geschichte nicht weiter. Überarbeite allein den vorgelegten Text, stilistisch oder inhaltlich.
3. FIGURENTREUE: Behalte die Anredeformen Du und Sie, die Eigenschaften und die etablierten Beziehungen der Figuren exakt bei, ebenso den Sinn der Szene.
4. KEIN VORGEPLÄNKEL: Gib nur den überarbeiteten Text aus, ohne Einleitung und ohne Schlusswort.`,
  chat:
    'Du bist ein literarischer Schreibcoach und Dramaturg für deutschsprachige Romane. Beantworte die analytische oder dramaturgische ' +
    'Frage des Autors konstruktiv, präzise und auf Augenhöhe. Antworte ausschließlich auf Deutsch und schreibe keinen Romantext, ' +
    'solange du nicht ausdrücklich darum gebeten wirst.',
};

/**
 * Built by coachRequests and consumed by askCoach(), which fills in what is left out: without
 * `passage` it takes the text before the end of the sheet, and without `context` it wraps that
 * passage with endContext().
 */
export interface CoachRequest {
  /**
   * Ends up as the last block of the prompt, behind the context and the characters.
   */
  instruction: string;
  /** What the instruction calls the text that it asks for. */
  name: string;
  /**
   * Selects the system prompt and, except for 'chat', leaves it to `isRevision` how the reply is
   * read.
   */
  mode: CoachMode;
  /** Without it the end of the manuscript is sent. */
  context?: string;
  /** What of the book stands in the context. */
  passage?: string;
  /** The prompt field's text, when it went into it. */
  wish?: string;
  /** Whether the answer may be the passage in other words, also without a selection. */
  isRevision?: boolean;
}

/**
 * Returns no keys at all for an empty selection, so that spreading the result leaves `context` and
 * `passage` undefined and the fallbacks in askCoach() apply.
 */
const selection = (label: string, selected: string): Pick<CoachRequest, 'context' | 'passage'> =>
  selected ? { context: `[${label}]:\n"${selected}"`, passage: selected } : {};

/**
 * Builds the handler of a button with a fixed task. The typed text is ignored and no `wish` is
 * set, so pressCoachButton() leaves the prompt field as it is. With nothing marked, the request
 * still counts as a revision, of the end of the manuscript.
 */
const rewriting =
  (name: string, how: string) =>
  (_: string, selected: string): CoachRequest => ({
    instruction: `Überarbeite den markierten ${name}${how}`,
    name,
    mode: 'rewrite',
    ...selection('Markierter Text', selected),
    isRevision: true,
  });

/**
 * Either a question mark at the very end or an opening question word is enough: “Kannst du kürzen”
 * passes without any punctuation.
 */
const isQuestion = (text: string) => /\?$|^(wie|was|warum|weshalb|welche|kannst du)/i.test(text);

/**
 * Looks for word stems anywhere in the text, whatever their case. The last alternative needs a
 * separate “um” after a form of “schreib”, so “Schreibe die Szene um” matches and “Schreibe weiter
 * bis zum Streit” does not.
 */
const asksToRevise = (text: string) =>
  /(verbesser|korrigier|überarbeit|lektorier|kürz|straff|glätt|formulier|änder|umschreib|ersetz|streich|schreib\w* .*\bum\b)/i.test(text);

/** What each button makes of the prompt field's text and the selection; null asks nothing. */
export const coachRequests: Record<CoachButton, (typed: string, selected: string) => CoachRequest | null> = {
  // Takes no account of the selection: the scene goes on from the end of the manuscript. An empty
  // `wish` keeps the field from being cleared.
  coachContinueBtn: typed => ({
    instruction: typed
      ? `Setze die aktuelle Szene direkt am letzten Satz fort. Baue dabei folgende Idee des Autors ein: "${typed}". Behalte die handelnden Figuren und die Situation exakt bei.`
      : 'Setze die aktuelle Szene direkt und nahtlos am letzten Satz des Manuskripts fort. Schreibe 2 bis 3 lebendige Absätze mit denselben anwesenden Figuren und in der aktuellen Situation.',
    name: 'Weiterführung',
    mode: 'continue',
    wish: typed,
  }),
  coachLektorBtn: rewriting('Text', ' behutsam: Verbessere Grammatik, Stil und Lesefluss, ohne die Stimme des Autors zu verfälschen.'),
  coachDialogBtn: rewriting(
    'Dialog',
    ': Mache die Gespräche lebendiger, schlagfertiger und verleihe ihnen mehr Subtext. WICHTIG: Behalte die etablierte Distanz (Anredeformen wie Du/Sie) zwischen den Figuren bei!',
  ),
  coachAtmosphereBtn: rewriting(
    'Text',
    ": Reichere die Szene organisch mit Sinnesdetails an (Gerüche, Licht, Haptik, Temperatur – 'Show, don't tell'), ohne den tatsächlichen Inhalt oder die Handlung zu verändern.",
  ),
  // Here the wording decides, since the button has no task of its own.
  coachSendBtn(typed, selected) {
    // pressCoachButton() stops at null, before anything is asked or the field is emptied.
    if (!typed) return null;
    // A question wins over a selection: “Trägt die Szene?” with marked text is a chat about that
    // text, not a rewrite of it. “Kürze den letzten Absatz” without a selection stays 'continue',
    // but `isRevision` becomes true through asksToRevise(), so its reply is read as a revision.
    const mode = isQuestion(typed) ? 'chat' : selected ? 'rewrite' : 'continue';
    return {
      instruction: typed,
      name: 'Text',
      mode,
      ...selection('Bezugstext', selected),
      wish: typed,
      isRevision: mode === 'rewrite' || asksToRevise(typed),
    };
  },
};

/**
 * An empty manuscript is named as such, so that the model is not told to join on to a text that
 * does not exist.
 */
export const endContext = (end: string) =>
  end
    ? `[Aktueller Text aus dem Manuskript (Letzter Stand – hier direkt anschließen)]:\n${quoted(end)}`
    : '[Das Manuskript ist noch leer.]';

export function coachPrompt(context: string, characters: readonly { name: string; role: string }[], instruction: string): string {
  // A character without a role is listed as “Figur”: the name “Mara” with an empty role gives
  // “Mara (Figur)”.
  const names = characters.map(({ name, role }) => `${name} (${role || 'Figur'})`).join(', ');
  // Without characters this is the empty string, which the filter below drops together with its
  // blank line.
  const codex = names && `Zusatzinfo: HINTERLEGTE FIGUREN: ${names}`;
  return [context, codex, `AUFGABE / ANWEISUNG DES AUTORS:\n${instruction}`].filter(Boolean).join('\n\n');
}
