/** A sentence that is worth a second look, with the question to ask of it. */
export interface StyleIssue {
  type: 'long' | 'passive' | 'man';
  title: string;
  snippet: string;
  /** Where the sentence begins in the analysed text. */
  sourceOffset: number;
  reason: string;
}

type Hint = Pick<StyleIssue, 'type' | 'title' | 'reason'>;

const TOO_MANY_WORDS = 28;

// Word edges are those of ASCII on purpose: the umlaut in "wurde überrascht" counts as what must stand between the two words.
const passive = /\b(?:wurde|wurden|wird|werden|worden)\s+[^,.!?]+\b[a-zäöüß]+(?:t|en)\b/i;
const impersonal = /\bman\s+(?:sah|hörte|spürte|konnte|musste|bemerkte|wusste)\b/i;

function isDialogue(sentence: string): boolean {
  const holds = (...marks: string[]) => marks.every(mark => sentence.includes(mark));
  return /^[„»“«"']|[»“«"']$/.test(sentence) || holds('»', '«') || holds('„', '“');
}

function lengthHint(sentence: string, words: number): Hint {
  return isDialogue(sentence)
    ? {
        type: 'long',
        title: `Ausführlicher Dialogsatz (${words} Wörter)`,
        reason: 'Prüfe, ob diese Satzlänge zur Sprechweise der Figur passt oder das Gespräch stockt.',
      }
    : {
        type: 'long',
        title: `Getragenes Satzgefüge (${words} Wörter)`,
        reason: 'Prüfe, ob das Gefüge bewusst getragen wirkt oder durch Aufteilung an Lesetempo gewinnt.',
      };
}

/** The hints for a trimmed sentence of so many words. */
export function hintsFor(sentence: string, words: number): Hint[] {
  const hints = words >= TOO_MANY_WORDS ? [lengthHint(sentence, words)] : [];
  const construction = passive.exec(sentence)?.[0];
  if (construction) {
    hints.push({
      type: 'passive',
      title: `Passivkonstruktion („${construction}“)`,
      reason: 'Stilimpuls: Liegt der Fokus hier bewusst auf dem Geschehen / der Ohnmacht oder wäre eine aktive Handlung unmittelbarer?',
    });
  }
  const man = impersonal.exec(sentence)?.[0];
  if (man) {
    hints.push({
      type: 'man',
      title: `Generalisierendes „${man}“`,
      reason:
        'Stilimpuls: Ist eine distanzierte Erzählhaltung gewollt, oder wirkt die Szene stärker, wenn sie direkt an eine Figur gebunden ist?',
    });
  }
  return hints;
}
