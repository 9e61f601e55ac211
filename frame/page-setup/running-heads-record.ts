import { workKeys } from '../../lib/store/stored-keys';
import { isObject, overDefaults, WorkRecordStore } from '../../lib/store/work-record';
import type { HeaderFooterSettings, PageNumberFormat } from '../published';

export const headerFooterDefaults: Readonly<HeaderFooterSettings> = {
  headerEnabled: false,
  headerText: '',
  footerEnabled: false,
  footerText: '',
  pageNumEnabled: true,
  pageNumPosition: 'bottom-center',
  pageNumFormat: 'num',
};

const records = new WorkRecordStore<HeaderFooterSettings>({
  key: workKeys.runningHeads.key,
  isShape: isObject,
  normalise: stored => overDefaults(headerFooterDefaults, stored),
});

/** The active work's settings over the defaults; the defaults when they can't be read. */
export const loadHeaderFooterSettings = () => records.of().read();

/** Replaces the active work's settings as a whole. Throws when the store refuses. */
export function saveHeaderFooterSettings(settings: HeaderFooterSettings) {
  if (!records.of().write(settings)) throw new Error('Kopf- und Fußzeile konnten nicht gespeichert werden.');
}

/**
 * Puts the values in place of {names} of any letter case. A name without a value stays as typed; an empty value takes the dash or dot
 * that set it apart along.
 */
export function fillPlaceholders(text: string, values: Readonly<Record<string, string | number>>): string {
  const fill = (text: string) =>
    text.replace(/\{(\p{L}+)\}/gu, (typed, name: string) => {
      const key = name.toLowerCase();
      return Object.hasOwn(values, key) ? String(values[key]) : typed;
    });
  const empty = Object.keys(values).filter(name => values[name] === '');
  if (!empty.length) return fill(text);
  const name = `\\{(?:${empty.join('|')})\\}`;
  const mark = '\\s*[·•|/:,–—-]\\s*';
  return fill(text.replace(new RegExp(`${mark}${name}|${name}${mark}`, 'gi'), ''));
}

/** "3", "Seite 3" or "3 von 12". */
export function formatPageNumber(format: PageNumberFormat | undefined, page: number | string, total: number | string): string {
  if (format === 'seite') return `Seite ${page}`;
  return format === 'von' ? `${page} von ${total}` : String(page);
}
