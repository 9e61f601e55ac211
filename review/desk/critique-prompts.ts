import { quoted } from '../../ai/published';

/** What a critique may say about the work. Series and volume are empty when it has none. */
export type LektorWorkMeta = Record<'title' | 'genre' | 'series' | 'volume', string>;

type Request = [prompt: string, systemPrompt: string];

/** Asks for notes on one piece of the text; `index` counts from 0. */
export function pieceRequest(piece: string, index: number, total: number, { title, genre }: LektorWorkMeta): Request {
  const part = `${index + 1}/${total}`;
  return [
    `Analysiere Teil ${index + 1} von ${total} eines zusammenhängenden Manuskripts als Arbeitsmaterial für ein späteres literarisches GESAMTGUTACHTEN.

Buchtitel: „${title}“
Genre: ${genre}

WICHTIG:
- Dies ist nur Teil ${part}. Sein Ende darf NICHT als Ende des Werks oder eines Kapitels gewertet werden.
- Erfinde nichts, was nicht im Text steht.
- Halte Figuren, Beziehungen, Konflikte, Entwicklungen, offene Fäden und Veränderungen fest.
- Notiere konkrete Textbezüge, aber zitiere nur sehr kurz.
- Achte besonders auf Dramaturgie und Tempo, Figurenentwicklung, Atmosphäre, Dialoge, Sprachschönheit, Rhythmus, Stärken und mögliche behutsame Verbesserungen.
- Liefere kompakte, belastbare REDAKTIONSNOTIZEN, kein fertiges Gutachten.
- Vermeide Wiederholungen und Pauschalurteile.

MANUSKRIPTTEIL ${part}:
${quoted(piece)}`,
    'Du bist ein feinsinniger, professioneller Lektor. Du analysierst nur den vorliegenden Manuskriptteil und erstellst präzise Redaktionsnotizen für eine spätere Gesamtsynthese.',
  ];
}

/** Asks for a shorter form of several notes. */
export function condensingRequest(batch: string, { title, genre }: LektorWorkMeta): Request {
  return [
    `Verdichte die folgenden Teilanalysen des Lektorats zu einer kompakten Zwischensynthese.
Bewahre ALLE relevanten Entwicklungen, Figurenbezüge, dramaturgischen Veränderungen, Stärken, Probleme und konkreten Textbeobachtungen.
Erfinde nichts.
Dies ist noch NICHT das fertige Gutachten.

Werk: „${title}“ (${genre})

${batch}`,
    'Du verdichtest Lektoratsnotizen verlustarm und sachlich für eine spätere Gesamtsynthese.',
  ];
}

/** Asks for the critique itself. `scope` says how much text the notes cover. */
export function finalRequest(evidence: string, scope: string, today: Date, { title, genre, series, volume }: LektorWorkMeta): Request {
  const seriesLine = series && `- Serienkontext: Reihe: „${series}“${volume && ` (Band ${volume})`}\n`;
  return [
    `Verfasse aus den folgenden Redaktionsnotizen ein zusammenhängendes literarisches Lektoratsgutachten. Die Notizen wurden über den gesamten angegebenen Umfang der Analyse gewonnen.

METADATEN (verwende ausschließlich diese echten Angaben):
- Buchtitel: „${title}“
- Genre: ${genre}
${seriesLine}- Datum: ${today.toLocaleDateString('de-DE', { day: '2-digit', month: 'long', year: 'numeric' })}
- Umfang der Analyse: ${scope}

GRUNDLAGE DER GESAMTANALYSE:
${quoted(evidence)}

STRENGE LEKTORATSRICHTLINIEN:
1. KEINE ERFUNDENEN ANGABEN: Erfinde keine Daten, Titel, Verlage, Figuren, Ereignisse oder Textstellen.
2. GESAMTVERLAUF BERÜCKSICHTIGEN: Beziehe die Entwicklungen über den ganzen Umfang ein. Aussagen zu Figurenentwicklung, Spannungsbogen und Gesamtwirkung müssen sich aus den Teilanalysen belegen lassen. Halte das Ende einer Teilanalyse niemals für das Ende des Werks.
3. KONSTRUKTIVE PRÜFHINWEISE STATT DOGMATISCHER URTEILE: Formuliere Beobachtungen als differenzierte Hypothesen über ihre Wirkung und respektiere individuelle Stilentscheidungen.
4. KEINE SCHEINKRITIK: Behaupte nicht, dass etwas fehlt, wenn die Notizen es zeigen. Wer eine Vertiefung empfiehlt, muss anerkennen, was schon da ist.
5. KEINE „THESAURUSITIS“: Rate nicht zu erzwungenem Synonymtausch. Bevorzuge natürliche Sprache, Satzbau, Rhythmus und gezielte Straffung.
6. KONTEXT-VORBEHALT: Bei Bänden einer Reihe oder einem ausgewählten Auszug kann die Funktion einer Stelle außerhalb des analysierten Materials liegen. Kennzeichne solche Grenzen ausdrücklich.

GLIEDERUNG DES GUTACHTENS:
1. **Wirkung & Literarischer Gesamteindruck**
2. **Besondere Stärken des Textes** (Atmosphäre, Stimmungsaufbau, Dialoge)
3. **Figuren & Entwicklung über den analysierten Verlauf**
4. **Dramaturgische Beobachtungen & Tempofluss** (mit konkreten Textbezügen)
5. **Sprachästhetik & Rhythmus** (differenzierte Hinweise, keine Pauschalurteile)
6. **3 handfeste, behutsame Empfehlungen zur Weiterarbeit**

Schreibe das Gutachten als Gesamtbeurteilung genau des oben genannten Umfangs.`,
    'Du bist ein feinsinniger, professioneller Lektor für deutschsprachige Literatur. Du führst mehrere belastbare Teilanalysen zu einem stimmigen Gesamtgutachten zusammen, berätst Autorinnen und Autoren partnerschaftlich auf Augenhöhe und erfindest keine Textbelege.',
  ];
}
