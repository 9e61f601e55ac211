import { textOr, writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { byId } from '../../lib/ui/dom';

/** A switch in zen mode that lays a warm, breathing light over the window. */
export function installCandleLight() {
  const zen = byId('zen')!;
  const button = byId('zenCandleToggle')!;
  const light = (lit: boolean) => {
    zen.classList.toggle('candle-lit', lit);
    button.classList.toggle('active', lit);
    button.setAttribute('aria-pressed', String(lit));
    writeText(studioKeys.zenCandle.name, String(lit));
  };
  // The author writes on without clicking into the sheet again.
  button.addEventListener('mousedown', event => event.preventDefault());
  button.addEventListener('click', () => light(!zen.classList.contains('candle-lit')));
  light(textOr(studioKeys.zenCandle.name, '') === 'true');
}
