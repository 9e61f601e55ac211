/*
 * Fills a box with buttons for fixed pairs of title and accent colour. A click writes the pair
 * into the cover's own fields and the title colour into each of the title layers as well, all
 * within one live.change.
 */
import { el, fill, show } from '../../lib/ui/dom';
import { live } from '../active-cover';
import { control, onClick } from '../controls';
import { titleLayers } from '../design/record';

const colourSets = [
  { titleColor: '#fff4dc', accentColor: '#d8ad62', label: 'Warm & elegant' },
  { titleColor: '#ffffff', accentColor: '#c8d7e8', label: 'Hell & klar' },
  { titleColor: '#f4e4c1', accentColor: '#9fc4a4', label: 'Natürlich & ruhig' },
];

function swatch(colour: string) {
  const dot = el('i');
  dot.style.backgroundColor = colour;
  return dot;
}

function buttonOf({ titleColor, accentColor, label }: (typeof colourSets)[number]) {
  const onclick = () =>
    live.change(cover => {
      Object.assign(cover, { titleColor, accentColor });
      for (const name of titleLayers) {
        cover.elements[name].color = titleColor;
        // syncInputs takes _usual as the sign that the program fitted the title's colour itself,
        // which no longer holds once a pair is chosen.
        delete cover.elements[name]._usual;
        // The title goes on following the field for its colour.
        delete cover.elements[name]._customColor;
      }
    });
  return el('button', { type: 'button', onclick }, swatch(titleColor), swatch(accentColor), label);
}

/** Offers the same three pairs of colours for every picture. */
export function installColourAdvisor() {
  onClick('coverColorAdvisorBtn', () => {
    fill(control('coverColorSuggestions'), ...colourSets.map(buttonOf));
    show(control('coverColorSuggestions'));
  });
}
