import { activeWorkId, jsonOr, readJson, setAside } from '../lib/key-value';
import type { HeaderFooterSettings } from './published';

export const headerFooterDefaults: Readonly<HeaderFooterSettings> = {
  headerEnabled: false,
  headerText: '',
  footerEnabled: false,
  footerText: '',
  pageNumEnabled: true,
  pageNumPosition: 'bottom-center',
  pageNumFormat: 'num',
};

const key = () => `tintenkate.headerFooter.${activeWorkId()}`;

/** The active work's settings over the defaults; the defaults when they can't be read. */
export function loadHeaderFooterSettings(): HeaderFooterSettings {
  return { ...headerFooterDefaults, ...jsonOr<Partial<HeaderFooterSettings>>(key(), {}) };
}

/** Replaces the active work's settings as a whole. Throws when the store refuses. */
export function saveHeaderFooterSettings(settings: HeaderFooterSettings) {
  const before = readJson(key());
  if (before.state === 'failed') setAside(key(), before.text);
  localStorage.setItem(key(), JSON.stringify(settings));
}
