// @vitest-environment jsdom
import { expect, it } from 'vitest';
import markup from '../markup/ai-setup-dialog.html?raw';
import type { DesktopSetup } from '../published';
import { installSetupWindow } from './setup-window';

it('a failure stands until it was read, also when the author had put the window away', async () => {
  document.body.innerHTML = markup;
  const push: Record<string, (payload?: unknown) => unknown> = {};
  // Each fake listener only stores the callback it is handed, under its own name, so the test can
  // play the host by calling `push.onStatus` and the others.
  const listeners = ['onStatus', 'onProgress', 'onFinished', 'onError'].map(name => [name, (hear: () => void) => (push[name] = hear)]);
  window.desktopSetup = Object.fromEntries(listeners) as DesktopSetup;
  installSetupWindow();
  const dialog = document.getElementById('aiSetupModal')!;

  push.onStatus!({ msg: 'Lade …' });
  push.onProgress!({ pct: 80, status: 'Archiv' });
  dialog.querySelector('button')!.click();
  expect(dialog.hidden).toBe(true);
  // Awaited because the handler opens the dialog again only after the writing pause has resolved.
  await push.onError!({ error: 'Kein Netz.' });
  const shown = [...dialog.querySelectorAll('h2,p,footer')].filter(part => !part.closest('[hidden]')).map(part => part.textContent);
  expect(shown).toEqual(['Einrichtung fehlgeschlagen', 'Hinweis: Kein Netz.']);
  // The failure ended the run, so this status begins a new one and puts the percentage back from
  // 80 to 0.
  push.onStatus!({ msg: 'Lade erneut …' });
  expect([dialog.hidden, document.getElementById('aiSetupPercent')!.textContent]).toEqual([false, '0 %']);
  push.onFinished!();
  expect(dialog.hidden).toBe(true);
});
