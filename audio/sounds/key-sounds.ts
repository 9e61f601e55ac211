/*
 * Sounds a typewriter tone for key presses in the page editor. The chosen model is held in one
 * module variable, which the key listener reads at each press. The published setter changes and
 * stores it, attaches or detaches the listener and marks the menu; installing runs the same setter
 * once with the stored choice.
 */
import { whenIdle } from '../../lib/async/pause';
import { publish } from '../../lib/publish';
import { textOr, writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { byId, setText } from '../../lib/ui/dom';
import type { TypewriterSound } from '../published';
import { between, getAudioContext, playTones } from './synthesis';
import { keyTones, typewriters } from './typewriters';

let active: TypewriterSound = 'off';

function playTypewriterSound({ key }: KeyboardEvent) {
  if (document.activeElement?.classList.contains('page-editor')) playTones(keyTones(active, key, between(0.95, 1.05)));
}

function setTypewriterSoundModel(model: string) {
  // Own keys alone count, so a stored "toString" falls back to off, and that fallback is stored in
  // turn.
  active = Object.hasOwn(typewriters, model) ? (model as TypewriterSound) : 'off';
  const isOn = active !== 'off';
  writeText(studioKeys.typeSound.name, active);
  if (isOn) {
    // Choosing twice adds no second listener, because the function is the same one each time.
    document.addEventListener('keydown', playTypewriterSound);
    // Opening the sound device takes longer than a keystroke may.
    whenIdle(getAudioContext, 3000);
  } else document.removeEventListener('keydown', playTypewriterSound);
  setText('typeSoundActivePill', typewriters[active].pill);
  byId('typeSoundActivePill')?.classList.toggle('active', isOn);
  for (const option of document.querySelectorAll<HTMLElement>('.type-sound-opt')) {
    option.classList.toggle('active-sound', option.dataset.sound === active);
    option.setAttribute('role', 'menuitemradio');
    option.setAttribute('aria-checked', String(option.dataset.sound === active));
  }
}

/** Lets the keys sound like the typewriter that the author has chosen, while the sheet has the focus. */
export function installKeySounds() {
  publish({ setTypewriterSoundModel });
  setTypewriterSoundModel(textOr(studioKeys.typeSound.name, 'off'));
}
