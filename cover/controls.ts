import { busy } from '../lib/ui/busy';
import { byId } from '../lib/ui/dom';

/** A control of the studio's own markup. */
export const control = <T extends HTMLElement = HTMLInputElement>(id: string) => byId<T>(id)!;

export function onClick(id: string, action: () => unknown) {
  control(id).addEventListener('click', action);
}

/** The button waits while its deed runs, so a double click does it once. It keeps the focus, and a failure is told. */
export function onDeed(id: string, deed: () => Promise<unknown>, fail: (error: unknown) => void) {
  const button = control<HTMLButtonElement>(id);
  onClick(id, async () => {
    await busy(button, null, deed).catch(fail);
    if (document.activeElement === document.body) button.focus({ preventScroll: true });
  });
}

/** Marks a button that switches something on and off. */
export function setPressed(id: string, isOn: boolean) {
  control(id).classList.toggle('active', isOn);
  control(id).setAttribute('aria-pressed', String(isOn));
}

/** 1.2.2026 */
export const shortDate = (time: number) => (Number.isFinite(time) ? new Date(time).toLocaleDateString('de-DE') : '');
