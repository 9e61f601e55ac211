import { Debounce } from '../lib/async/clock';
import { whenIdle } from '../lib/async/pause';

const PAUSE = 1000;
const LONGEST_IDLE_WAIT = 2000;

/** Calls back in the pause after the sheet's text has changed, whether by typing or by a command. */
export function onTextPause(action: () => void) {
  let cancelIdle = () => {};
  const pause = new Debounce(() => {
    cancelIdle = whenIdle(action, LONGEST_IDLE_WAIT);
  });
  document.addEventListener('input', ({ target }) => {
    if (!(target instanceof Element) || !target.closest('#pagesStack')) return;
    cancelIdle();
    pause.start(PAUSE);
  });
}
