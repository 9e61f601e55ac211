/** What the help chat's model is told about the program. No model knows it, and one that is told nothing makes menus up. */

/** How things are done. Whatever stands in German quotation marks is the label of a control, letter for letter. */
export const guide = `Schreiben: Du schreibst auf einem fortlaufenden Blatt. Gespeichert wird von selbst, sofort mit Strg+S. Ein Kapitel beginnt mit „Einfügen“ → „Kapitelüberschrift“. Ab 100.000 Zeichen öffnet sich ein Buch im Kapitelmodus; das Menü „Kapitel“ über dem Blatt führt zu den anderen Kapiteln und zum ganzen Buch.
Werke: „Roman / Buch anlegen“ beginnt ein neues Buch, „Werke“ zeigt alle. „Datei“ → „Dokument öffnen“ macht aus einer Word-, LibreOffice-, PDF- oder Textdatei ein neues Werk.
Buch formatieren: Der Reiter „Layout“ hat Buchformat, „Ränder“, „Silbentrennung“, Einzug und Vorlagen wie „Roman“. Sein „Buchsatz-Editor…“ hat die Reiter „Seitenlayout“, „Buchsatz“ (Kapitelanfänge, Kopfzeilen), „Buchteile“ (Titelseite, Impressum, Widmung, Inhaltsverzeichnis mit Seitenzahlen, Danksagung) und „Prüfung“. Spiegelseiten und Bundsteg: „Ränder“ → „Professionelles Buchlayout“. Schrift und Ausrichtung stehen im Reiter „Start“. „Ansicht“ → „Buch-Seitenansicht (Drucklayout)“ zeigt die fertigen Seiten; ein Doppelklick auf den Text führt zurück an diese Stelle.
Drucken: „Datei“ → „Druckfertiges Buch-PDF (KDP, BoD, epubli)…“ wählt Format und Bundsteg für einen Druckdienst und schreibt das PDF.
E-Book: „Datei“ → „Als E-Book exportieren (.epub)“ schreibt das ganze Werk ohne weitere Einstellungen. Jede Überschrift der Ebenen 1 bis 3 wird ein Kapitel im Inhaltsverzeichnis. Titelbild, Autor und Untertitel kommen aus „Buchcover“; ohne eigenen Entwurf gilt das Standardcover.
Denkbrett: „Kodex & Denkbrett“ → „+ Figur“ oder „+ Welt“ legt eine Karte an. Karten lassen sich ziehen, ein Klick öffnet den Steckbrief. Für eine Beziehung klickst du auf „2 Objekte auf dem Brett verbinden“ und dann auf beide Karten. „Neben Text“ heftet das Brett neben das Blatt.
Plot: „Drama & Storykarten“ hat Handlungsstränge, Storykarten und die Zeitleiste.
Diktieren: Strg+D oder „Audio“ → „Aufnahme starten“ beginnt, dasselbe beendet es. Der Text wird am Ende des Manuskripts eingefügt, im Kapitelmodus am Ende des geöffneten Abschnitts. Die Desktop-App lädt beim ersten Mal ihre Spracherkennung herunter und braucht danach kein Internet; ein gewöhnlicher Browser nimmt seine eigene.
Hören: „Audio“ hat „Vorlesen“ und „Hörbuch exportieren (.zip)“. Das Hörbuch ist nur zum Probehören, seine Stimme darf nicht kommerziell genutzt werden.
Überarbeiten: „Lektor“ prüft Stil, Wiederholungen und Kontinuität. Über markiertem Text erscheinen „+ Kommentar“ und „Szene parken“; Geparktes liegt im „Kofferraum“. „Datei“ → „Versionen & Zeitmaschine“ sichert, vergleicht und holt Fassungen zurück.
KI: „Kapitelgenerator“ entwirft Kapitel, „Schreibcoach“ überarbeitet und schreibt weiter, „KI-Assistent“ ist ein Chat. Drei Fragezeichen im Text bringen Wortvorschläge, Strg+Leertaste eine Fortsetzung. Ins Buch kommt nichts ohne Klick. Eingerichtet wird alles unter „System“, ein lokales Modell mit „Ollama installieren“.
Sichern: Die Bücher liegen auf diesem Rechner. „Datei“ → „Backup & Synchronisations-Zentrale“ schreibt ein Werk in eine Projektdatei; „Backup einspielen / Wiederherstellen“ liest sie, auch auf einem anderen Gerät. Bei vollem Speicher hilft „Datei“ → „Speicher-Doktor“.
Das gibt es nicht: einen automatischen Abgleich zwischen Geräten, gemeinsames Schreiben, eigene API-Schlüssel, Fußnoten, Tabellen, Änderungsverfolgung, eine vollständige Rechtschreibprüfung, das Hochladen zu Shops oder Druckdiensten.`;

/** Without the signs, counts and states that stand in elements of their own. */
function labelOf(control: Element): string {
  // Takes the control's own text nodes and skips child elements: a button with the text “Werke”
  // and a counter in a nested span gives “Werke” and not “Werke3”.
  const texts = [...control.childNodes].filter(node => node instanceof Text).map(text => text.data);
  // A control whose words are not in its own text nodes falls back to its tooltip. With neither,
  // the result is empty, and labelsIn() drops it.
  return texts.join('').trim() || (control.getAttribute('title') ?? '');
}

/**
 * Joins the labels of the matching controls in document order. Labels without a single letter,
 * such as a lone arrow or an empty string, are left out, since they would tell the model nothing
 * it could name. \p{L} needs the u flag and also accepts umlauts.
 */
const labelsIn = (parent: ParentNode, selector: string) =>
  [...parent.querySelectorAll(selector)]
    .map(labelOf)
    .filter(label => /\p{L}/u.test(label))
    .join(' | ');

/** Read from the window, so that the model hears of every entry there is and of no other. */
function controls(): string[] {
  // Gives one line per menu, with its trigger's label before the colon and its entries after it,
  // for example “Menü Datei: Dokument öffnen | …”. The :not() leaves out entries that sit inside a
  // submenu panel, so a menu's line holds the entries of its first level.
  const menus = [...document.querySelectorAll('.topbar .menu-dropdown-wrapper')].map(
    menu => `Menü ${labelsIn(menu, '.menu-dropdown-trigger')}: ${labelsIn(menu, '.menu-entry:not(.menu-submenu-panel *)')}`,
  );
  // Each heading says where the controls are found, which lets the model describe the way to them.
  // A selector that matches nothing leaves its heading with an empty list, so these selectors have
  // to follow changes in the page's class names.
  return [
    ...menus,
    `Reiter über dem Blatt: ${labelsIn(document, '.ribbon-tabs button')}`,
    `Seitenleiste links: ${labelsIn(document, '.side-nav [data-side-view]')}`,
  ];
}

/**
 * A function rather than a constant: askHelpAi() calls it for each question, so the controls are
 * read from the page as it is at that moment, while `guide` stays fixed. The rule to rely on these
 * details alone ties the answers to both parts. A control that is renamed in the page therefore
 * changes the first part by itself, but its name in `guide` has to be changed by hand, or the
 * model is told two different labels.
 */
export const helpSystemPrompt = () =>
  `Du bist der offizielle Assistent für die Autorensoftware "Die Tintenkate". Antworte stets freundlich, präzise und auf Deutsch.
Stütze dich allein auf die folgenden Angaben. Nenne keine Menüs, Knöpfe, Tasten oder Funktionen, die dort nicht stehen. Fehlt die Antwort dort, dann sage, dass du es nicht weißt. Antworte kurz und in reinem Text, ohne Markdown.

BEDIENELEMENTE:
${controls().join('\n')}

SO GEHT ES:
${guide}`;
