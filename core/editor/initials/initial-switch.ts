import { activeWorkId, readText, writeText } from '../../../lib/store/key-value';
import { studioKeys, workKeys } from '../../../lib/store/stored-keys';
import { byId, el } from '../../../lib/ui/dom';
import { nativeAlert } from '../../../lib/ui/native-box';
import type { ChapterInitialSwitch } from '../published';

const id = 'tkAutoChapterInitialsSwitch';
const storeKey = () => workKeys.initials.key(activeWorkId());

const looks = {
  on: {
    text: '✓ Auto-Initiale: Ein',
    label: 'Automatische Schmuckinitialen in neuen Kapiteln ausschalten',
    title: 'Für dieses Buch AN. Klicken: Neue Kapitel ohne automatische Schmuckinitiale. Manuelle Initialen bleiben möglich.',
  },
  off: {
    text: '○ Auto-Initiale: Aus',
    label: 'Automatische Schmuckinitialen in neuen Kapiteln einschalten',
    title: 'Für dieses Buch AUS. Klicken: Neue Kapitel wieder automatisch mit Schmuckinitiale gestalten.',
  },
};

/** Every book begins with automatic initials; a store that cannot be read switches them off. */
function automaticEnabled(): boolean {
  const setting = readText(storeKey());
  return setting.state === 'missing' || (setting.state === 'found' && setting.value !== 'off');
}

function setAutomaticEnabled(on: boolean): boolean {
  const value = on ? 'on' : 'off';
  const written = writeText(storeKey(), value);
  const kept = readText(storeKey());
  const stored = written && kept.state === 'found' && kept.value === value;
  if (!stored) {
    console.warn('[Tintenkate] Automatische Initialen: Einstellung nicht gespeichert');
    void nativeAlert('Die Einstellung konnte nicht gespeichert werden. Bitte den Speicherplatz überprüfen.');
  }
  refresh();
  return stored;
}

let drawnFor = '';

function refresh() {
  const button = byId(id);
  if (!button) return;
  const on = automaticEnabled();
  const { text, label, title } = looks[on ? 'on' : 'off'];
  drawnFor = activeWorkId();
  button.textContent = text;
  button.title = title;
  // Whoever steers by voice says what stands on the button.
  button.setAttribute('aria-label', `${text} – ${label}`);
  button.setAttribute('aria-pressed', String(on));
}

function createButton(): HTMLElement {
  return el('button', {
    id,
    type: 'button',
    onclick: (event: Event) => {
      event.preventDefault();
      event.stopPropagation();
      setAutomaticEnabled(!automaticEnabled());
    },
    onfocus: refresh,
    onpointerenter: () => {
      if (drawnFor !== activeWorkId()) refresh();
    },
  });
}

const dateBox = () => byId('insertDateBtn')?.closest('.ribbon-box');

/** Puts the switch below the special characters, and puts it back there when the ribbon was built anew. */
function place() {
  const symbols = dateBox()?.querySelector('.box-body .symbol-row-clean');
  if (!symbols) return;
  const button = byId(id) ?? createButton();
  if (symbols.nextElementSibling !== button) symbols.after(button);
  refresh();
}

export function installInitialSwitch() {
  if (window.TintenkateKapitelinitialen) return;
  const initials: ChapterInitialSwitch = {
    version: 1,
    automaticEnabled,
    setAutomaticEnabled,
    refresh,
    status: () => ({ workId: activeWorkId(), automaticEnabled: automaticEnabled(), buttonPresent: !!byId(id) }),
  };
  window.TintenkateKapitelinitialen = Object.freeze(initials);
  window.TintenkateAutoInitialenPosition = () => {
    const button = byId(id);
    return {
      gefunden: !!button,
      beiDatumUndZeichen: !!button && !!dateBox()?.contains(button),
      text: button?.textContent?.trim() ?? null,
    };
  };

  place();
  addEventListener('tintenkate:work-changed', place);
  addEventListener('storage', ({ key }) => {
    if (key === studioKeys.activeWork.name || key?.startsWith(workKeys.initials.name)) refresh();
  });
  document.querySelector('[data-ribbon-tab="insert"]')?.addEventListener('click', place);
}
