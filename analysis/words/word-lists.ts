/** Words that every German text repeats; they are never counted. */
export const GERMAN_STOPWORDS: ReadonlySet<string> = new Set(
  `aber als am an auch auf aus bei bin bis bist da damit dann das dass daß dein deine dem den der des dessen dich die dies diese
  dieser dieses dir doch dort du durch ein eine einem einen einer eines er es euch euer eure für gab ganz gar gehe geht ging hab
  habe haben hat hatte hatten hier hin hinter ich ihm ihn ihnen ihr ihre ihrem ihren ihrer ihres im immer in indem ins ist ja jede
  jedem jeden jeder jedes jetzt kann kannst können könnte machen macht machte man manche manchem manchen mancher manches mein
  meine meinem meinen meiner meines mich mir mit muss musste nach nicht nichts noch nun nur ob oder ohne sehr sein seine seinem
  seinen seiner seines selbst sich sie sind so solche solchem solchen solcher solches soll sollte sondern sonst über um und uns
  unser unsere unserem unseren unserer unseres unter vom von vor war waren warst was weg weil weiter welche welchem welchen
  welcher welches wenn wer werde werden werdet wie wieder will wir wird wirst wo wollen wollte während würde würden zu zum zur
  zwar zwischen schön gut mehr weniger`.split(/\s+/),
);

/** Alternatives that are offered without asking a model, by the word in lower case. */
export const INSTANT_SYNONYMS: ReadonlyMap<string, readonly string[]> = new Map([
  ['regen', ['Niederschlag', 'Schauer', 'Guss', 'Dauerregen', 'Pladdern']],
  ['gehen', ['schreiten', 'wandeln', 'eilen', 'schlendern', 'stapfen']],
  ['sagen', ['erwidern', 'flüstern', 'meinen', 'bemerken', 'äußern']],
  ['sehen', ['erblicken', 'mustern', 'beobachten', 'wahrnehmen', 'erspähen']],
  ['schauen', ['blicken', 'starren', 'äugen', 'spähen', 'schielen']],
  ['blick', ['Augenaufschlag', 'Musterung', 'Visier', 'Ausdruck', 'Fokus']],
  ['stimme', ['Tonfall', 'Klang', 'Organ', 'Laut', 'Timbre']],
  ['angst', ['Furcht', 'Panik', 'Beklemmung', 'Bangigkeit', 'Schrecken']],
  ['dunkel', ['finster', 'düster', 'schattenhaft', 'nachtschwarz', 'lichtarm']],
  ['dunkelheit', ['Finsternis', 'Schatten', 'Nacht', 'Schwärze', 'Dämmerung']],
  ['licht', ['Helligkeit', 'Schein', 'Glanz', 'Schimmer', 'Leuchten']],
  ['haus', ['Gebäude', 'Anwesen', 'Gemäuer', 'Heim', 'Behausung']],
  ['zimmer', ['Raum', 'Kammer', 'Stube', 'Gemach', 'Saal']],
  ['tür', ['Pforte', 'Eingang', 'Portal', 'Durchgang', 'Tor']],
  ['stehen', ['verharren', 'warten', 'rasten', 'halten', 'verweilen']],
  ['laufen', ['rennen', 'hasten', 'preschen', 'sprinten', 'fliehen']],
  ['fühlen', ['spüren', 'empfinden', 'wahrnehmen', 'erahnen', 'tasten']],
  ['wissen', ['kennen', 'begreifen', 'verstehen', 'durchschauen', 'ahnen']],
  ['denken', ['grübeln', 'überlegen', 'nachsinnen', 'sinnieren', 'meinen']],
  ['fragen', ['erkunden', 'forschen', 'bohren', 'nachhaken', 'vernehmen']],
  ['antwort', ['Erwiderung', 'Replik', 'Bescheid', 'Rückmeldung', 'Entgegnung']],
  ['gesicht', ['Antlitz', 'Miene', 'Züge', 'Physiognomie', 'Ausdruck']],
  ['hand', ['Faust', 'Pranke', 'Finger', 'Handfläche', 'Griff']],
  ['schmerz', ['Pein', 'Qual', 'Stich', 'Weh', 'Leid']],
  ['freude', ['Wonne', 'Entzücken', 'Jubel', 'Seligkeit', 'Glück']],
  ['traurig', ['betrübt', 'schwermütig', 'trostlos', 'bekümmert', 'niedergeschlagen']],
  ['kalt', ['frostig', 'eisig', 'kühl', 'unwirtlich', 'schneidend']],
  ['warm', ['milde', 'lau', 'heiß', 'herzlich', 'behaglich']],
  ['schnell', ['rasch', 'hastig', 'flott', 'zügig', 'blitzartig']],
  ['langsam', ['gemächlich', 'schleppend', 'zögerlich', 'träge', 'bedächtig']],
  ['plötzlich', ['unvermittelt', 'schlagartig', 'jäh', 'urplötzlich', 'überraschend']],
]);
