// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import markup from '../markup/ai-setup-dialog.html?raw';
import type { DesktopSetup } from '../published';
import { installSetupWindow } from './setup-window';

it('a failure stands for four seconds, and doesn’t take the window of the next attempt along', () => {
  vi.useFakeTimers();
  document.body.innerHTML = markup;
  const push: Record<string, (payload?: unknown) => void> = {};
  const listeners = ['onStatus', 'onProgress', 'onFinished', 'onError'].map(name => [name, (hear: () => void) => (push[name] = hear)]);
  window.desktopSetup = Object.fromEntries(listeners) as DesktopSetup;
  installSetupWindow();
  const dialog = document.getElementById('aiSetupModal')!;

  push.onStatus!({ msg: 'Lade …' });
  push.onProgress!({ pct: 80, status: 'Archiv' });
  push.onError!({ error: 'Kein Netz.' });
  vi.advanceTimersByTime(3999);
  expect([dialog.hidden, dialog.textContent]).toEqual([false, expect.stringMatching(/Hinweis: Kein Netz\.\s*Archiv80 %/)]);
  push.onStatus!({ msg: 'Lade erneut …' });
  vi.advanceTimersByTime(10_000);
  expect([dialog.hidden, document.getElementById('aiSetupPercent')!.textContent]).toEqual([false, '0 %']);
  push.onError!({ error: 'Kein Netz.' });
  vi.advanceTimersByTime(4000);
  expect(dialog.hidden).toBe(true);
  push.onStatus!({ msg: 'Lade erneut …' });
  push.onFinished!();
  expect(dialog.hidden).toBe(true);
});
