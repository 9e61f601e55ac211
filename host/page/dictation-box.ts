/*
 * Rebuilds the dictation box for offline recognition and returns the handle through which its
 * state is changed and read. The chosen model lives in the key-value store, while the error state
 * lives in the status line's class, which say() sets and showsError() reads.
 */
import { textOr, writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { byId, el, fill, isShown } from '../../lib/ui/dom';
import { sayOnSign, showDictating } from './dictation-output';

const models = { small: 'Genau (small, ca. 250 MB)', base: 'Schnell (base, ca. 80 MB)' };

/**
 * Anything but 'base' counts as 'small', including a missing or unknown value.
 */
export const storedModel = () => (textOr(studioKeys.dictationModel.name, '') === 'base' ? 'base' : 'small');

/** Turns the dictation box into that of offline dictation: another hint, the choice of the model, a status line. */
export function buildPanelUi(modelChosen: () => void) {
  const select = el(
    'select',
    { id: 'ktDictationModelSelect', class: 'novel-select' },
    ...Object.entries(models).map(([value, label]) => el('option', { value, selected: value === storedModel() }, label)),
  );
  // Stored before the callback runs, so storedModel() gives the new choice there.
  select.addEventListener('change', () => {
    writeText(studioKeys.dictationModel.name, select.value);
    modelChosen();
  });
  const line = el('div', { id: 'ktDictationStatus', class: 'tk-status', role: 'status', hidden: true });

  // Without this button nothing is inserted, but the returned functions still work on the detached
  // elements.
  const button = byId('audioDictateBtn');
  button?.before(el('label', { class: 'tk-field' }, el('span', {}, 'Modell:'), select));
  button?.after(line);
  button?.setAttribute('title', 'Lokale Spracherkennung (Whisper) – funktioniert ohne Internet');
  const hint = button?.parentElement?.querySelector('.drama-subtext');
  if (hint)
    fill(
      hint,
      'Sprich deinen Text – er wird ',
      el('b', {}, 'lokal auf deinem Rechner'),
      ' erkannt (kein Internet nötig) und nach jedem Satz am Ende deines Manuskripts eingefügt, im Kapitelmodus am Ende des geöffneten Abschnitts. Nur beim allerersten Mal wird das Sprachmodell einmalig heruntergeladen.',
    );

  return {
    setUi(on: boolean) {
      showDictating(on, '🎙️ Aufnahme starten · Offline');
      // The model can't be changed while dictation is on.
      select.disabled = on;
    },
    /** A text that begins with "❌" is an error; an empty one hides the line. */
    say(text: string) {
      sayOnSign(text);
      line.textContent = text;
      line.hidden = !text;
      line.classList.toggle('is-bad', text.startsWith('❌'));
    },
    showsError: () => line.classList.contains('is-bad'),
    isInSight: () => isShown(line),
  };
}
