import { type PromptExcerpt, quoted, readObject, truncationNoteFor } from '../../ai/published';

export const SUGGESTION_ROLE =
  'Du bist ein zurückhaltender KI-Schreibassistent. Alle Ausgaben sind unbestätigte Vorschläge; erfinde keine Textstellen.';

function namesBlock(names: readonly string[]): string {
  if (!names.length) return '';
  return `BEKANNTE, GÜLTIGE EIGENNAMEN IN DIESEM WERK (das sind eigenständige, verschiedene Figuren; sie dürfen NIEMALS als Fehler gemeldet oder ineinander korrigiert werden, auch wenn sich zwei Namen ähneln):
${names.map(name => `- ${name}`).join('\n')}

`;
}

/** Asks for single corrections, as JSON, that leave the names of the work alone. */
export function suggestionPrompt(excerpt: PromptExcerpt, names: readonly string[]): string {
  return `Suche im folgenden deutschen Text sorgfältig nach möglichen Fehlern in Rechtschreibung, Grammatik und Zeichensetzung. Halte dich bei unsicheren Stellen zurück. Dies ist keine zertifizierte Rechtschreibprüfung.
${truncationNoteFor(excerpt, 'Manuskripttext')}
${namesBlock(names)}TEXT:
${quoted(excerpt.text)}

PRÜFKATALOG:
1. Rechtschreibung & Tippfehler
2. Kommasetzung (Infinitivgruppen, Relativsätze, Aufzählungen, Konjunktionen)
3. dass / das - Unterscheidung
4. Groß- und Kleinschreibung (Substantivierungen, Zeitangaben, Anredeformen)
5. Getrennt- und Zusammenschreibung
6. Grammatik (Fälle, Zeitenfolge, Konjunktiv bei indirekter Rede)

STRENGE REGELN GEGEN FEHLALARME (UNBEDINGT BEACHTEN):
- Melde den Typ "fehler" nur bei einem begründeten möglichen Verstoß gegen Rechtschreibung, Zeichensetzung oder Grammatik. Wenn du dir nicht sehr sicher bist, melde die Stelle lieber gar nicht.
- Eigennamen (Figuren, Orte, erfundene Begriffe) sind niemals falsch, nur weil sie einem anderen Wort oder Namen ähneln. Ändere einen Namen nie in einen anderen Namen, außer es ist unstrittig ein reiner Tippfehler DESSELBEN Namens (etwa vertauschte Buchstaben).
- Rein stilistische Alternativen zu bereits korrekten Stellen gehören zum Typ "stil". Einen Ausdruck, der korrekt sein könnte, meldest du nicht als Fehler.
- Steht oben ein "HINWEIS ZUR TEXTLÄNGE", dann ist das allerletzte, womöglich unvollständige Wort ein technischer Schnitt. Melde es nicht.

AUSGABEFORMAT:
Antworte NUR mit einem gültigen JSON-Objekt, ohne Begleittext und ohne Codeblock, in dieser Form:
{
  "changes": [
    {
      "original": "exaktes, wörtliches Zitat der betroffenen Stelle: ein kurzer, eindeutig auffindbarer Ausschnitt von etwa 3 bis 10 Wörtern",
      "correction": "die korrigierte Fassung genau dieser Stelle",
      "rule": "kurze, verständliche Begründung des Vorschlags",
      "type": "fehler"
    }
  ]
}
"type" ist nur "fehler" oder "stil". Findest du keine Fehler, bleibt "changes" eine leere Liste.`;
}

/** What a reply holds under "changes", still unvetted. Throws when it holds no object. */
export function proposedChanges(reply: string): unknown {
  if (!/\{.*\}/s.test(reply)) throw new Error('Die Antwort der KI war nicht lesbar. Es wurde nichts geändert.');
  try {
    return readObject(reply, fields => fields).changes;
  } catch {
    throw new Error('Die Antwort der KI war nicht lesbar. Bitte starte die Prüfung noch einmal.');
  }
}
