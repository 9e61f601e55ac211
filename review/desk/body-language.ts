/*
 * Shows a fixed catalogue of body language for the emotion chosen in the select box, and lets the
 * author put a cue into the text. `renderBodyLanguage` looks the emotion up and replaces the whole
 * catalogue; each entry carries its own insert action, so nothing is remembered between two
 * drawings. The select's option values have to match the keys of `cues`.
 */
import { activeWorkId } from '../../lib/store/key-value';
import { byId, el, fill } from '../../lib/ui/dom';
import { findingAction } from './findings';
import { appendToWork } from './notices';

/**
 * The position is what ties a heading to a cue: the third cue of an emotion has index 2 and stands
 * under "🫀 Körper & Viszeral". Reordering this array means reordering the cues of each emotion as
 * well.
 */
const categories = ['👁 Gesicht & Blick', '🖐 Hände & Gestik', '🫀 Körper & Viszeral', '🗣 Stimme'];

/** For each emotion one cue of each category. */
const cues: Record<string, string[]> = {
  wut: [
    'Kieferknochen mahlen, verengte Pupillen, harter Tunnelblick',
    'Fäuste ballen, bis die Knöchel weiß werden, abruptes Zeigen mit dem Finger',
    'Hitzewelle im Nacken, flache stoßweise Atmung, angespannte Schultern',
    'Gepresstes, gefährlich leises Flüstern oder scharfer schneidender Ton',
  ],
  angst: [
    'Flackernder Blick, aufgerissene Augen, bleiche Lippen',
    'Zittern an den Fingerspitzen, unruhiges Nesteln an Kleidung',
    'Kalter Schweiß, Magen zieht sich zusammen, Herz rast im Hals',
    'Brüchige, heisere Stimme, hastiges Nach-Luft-Schnappen',
  ],
  trauer: [
    'Schwerer gesenkter Blick, glasige Augen, zuckende Mundwinkel',
    'Kraftlose Hände, Umklammern der eigenen Arme',
    'Bleierne Schwere in der Brust, Kloß im Hals, Atem stockt',
    'Tonlos, leise, Satz bricht mitten im Wort ab',
  ],
  liebe: [
    'Erweichte Augenpartie, unwillkürliches Lächeln, geweitete Pupillen',
    'Unbewusstes Zuneigen, sanftes Berühren der Fingerspitzen',
    'Kribbeln im Bauchraum, plötzlicher wohliger Wärmeschub',
    'Warmer, tieferer Klang, sanftes Atmen',
  ],
  scham: [
    'Blick weicht rasch aus, gerötete Wangen und Ohren',
    'Hand verdeckt den Mund oder reibt verlegen den Nacken',
    'Brennendes Gesicht, Wunsch, im Boden zu versinken',
    'Verstummend, leise Ausflüchte, stockend',
  ],
  stolz: [
    'Direkter, unerschütterlicher Augenkontakt, leicht gehobenes Kinn',
    'Breite raumgreifende Gesten, aufrechter Stand',
    'Gewölbte Brust, tiefe ruhige Bauchatmung',
    'Klar, sonor, fest und ohne Hast',
  ],
  nervositaet: [
    'Häufiges Blinzeln, Blick wandert nervös im Raum umher',
    'Fuß wippt unruhig, Finger trommeln auf Tischplatte',
    'Trockener Mund, flaues Gefühl im Magen',
    'Zu schnelles Sprechen, Räuspern, Tonlage rutscht nach oben',
  ],
};

function cueItem(cue: string, index: number) {
  // The work's id is read at the click, not when the catalogue is drawn, so the cue is meant for
  // the work open at that moment. The blanks keep it from running into the words beside it.
  const insert = () => appendToWork(` ${cue} `, activeWorkId(), 'KÖRPERSPRACHE');
  return el(
    'div',
    { class: 'body-cue-item' },
    el('span', { class: 'body-cue-head' }, categories[index]),
    el('span', { class: 'body-cue-text' }, cue),
    findingAction('⬇ In Text', insert, { class: 'btn-insert-cue', 'data-cue': encodeURIComponent(cue) }),
  );
}

/** Fills the catalogue with the cues of the chosen emotion. */
export function renderBodyLanguage() {
  const catalogue = byId('bodyLanguageCatalog');
  // A missing select box and an empty value both lead to "wut".
  const emotion = byId<HTMLSelectElement>('bodyEmotionSelect')?.value || 'wut';
  // An emotion without an entry empties the catalogue instead of throwing. `map` hands `cueItem`
  // the index that picks the heading.
  if (catalogue) fill(catalogue, ...(cues[emotion] ?? []).map(cueItem));
}
