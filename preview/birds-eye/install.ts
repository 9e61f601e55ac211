import { publish } from '../../lib/publish';
import { byId } from '../../lib/ui/dom';
import { closeModal } from '../../lib/ui/modal';
import { birdEyePerf } from './counters';

/** Offers the book six pages at a time. The view is loaded when it is first opened. */
export function installBirdsEye() {
  const open = async () => (await import('./overview')).openOverview();
  publish({
    openTintenkateBirdEye: open,
    openBirdEyeV3: open,
    closeBirdEyeV3: () => closeModal(byId('birdEyeStandalone')),
    Tintenkate6SeitenLeistung: () => ({ ...birdEyePerf }),
  });
}
