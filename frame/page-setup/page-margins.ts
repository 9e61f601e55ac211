import { keepingPlace } from '../../core/editor/published';
import { jsonOr, storeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { byId } from '../../lib/ui/dom';
import { closePopover, openPopover } from '../../lib/ui/popover';
import type { PageMargins } from '../published';

const key = studioKeys.margins.name;
const fields = { top: 'marginTop', right: 'marginRight', bottom: 'marginBottom', left: 'marginLeft' } as const;
const sides = Object.keys(fields) as (keyof PageMargins)[];

const presets: Record<string, PageMargins> = {
  normal: { top: 18, right: 16, bottom: 18, left: 18 },
  narrow: { top: 12, right: 12, bottom: 12, left: 12 },
  wide: { top: 22, right: 25, bottom: 22, left: 25 },
  book: { top: 18, right: 16, bottom: 18, left: 22 },
};

/** Those that all works share. */
let current: PageMargins = { ...presets.normal! };

/** Keeps the book's margins and their menu; the margins of the last session hold from the start. */
export function installPageMargins() {
  window.getPageMargins = getPageMargins;
  window.applyPageMargins = applyPageMargins;
  applyPageMargins(jsonOr(key, {}), false);
  wireMenu();
}

/** A copy of the margins in force. Where pages face each other, left and right are those of a right-hand page. */
export function getPageMargins(): PageMargins {
  return { ...current, ...window.TintenkateBookLayout?.facingSides() };
}

/**
 * Changes the given sides everywhere: sheet, page view, menu, and the store unless `save` is false. Throws when the store
 * refuses; the new margins hold all the same.
 */
export function applyPageMargins(margins: Partial<PageMargins>, save = true) {
  current = withMargins(current, margins);
  let refusal: unknown;
  if (save) {
    try {
      window.TintenkateBookLayout?.saveFacingSides(withMargins({} as PageMargins, margins));
      storeText(key, JSON.stringify(current));
    } catch (error) {
      refusal = error;
    }
  }
  const inForce = getPageMargins();
  keepingPlace(() => {
    for (const stack of [byId('pagesStack'), byId('pagePreviewStack')]) {
      for (const side of sides) stack?.style.setProperty(`--page-margin-${side}`, `${inForce[side]}mm`);
    }
    window.updateContinuousWritingSheetLayout?.();
  });
  window.updateContinuousPageGuides?.();
  for (const side of sides) {
    const input = byId<HTMLInputElement>(fields[side]);
    if (input) input.value = String(inForce[side]);
  }
  if (refusal) throw refusal;
}

/** The record with the given sides put over it. What is no length leaves its side as it was. */
export function withMargins(base: PageMargins, margins: Partial<Record<keyof PageMargins, unknown>>): PageMargins {
  const result = { ...base };
  for (const side of sides) {
    const value = margins[side];
    if (typeof value === 'number' && Number.isFinite(value) && value >= 0) result[side] = value;
  }
  return result;
}

/** What the author typed for one side: 5 to 60 mm; nothing, zero or no number keep the side as it is. */
export function typedMargin(text: string, before: number): number {
  return Math.min(60, Math.max(5, Number(text.replace(',', '.')) || before));
}

function wireMenu() {
  const menu = byId('marginMenu')!;
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || !(event.target instanceof HTMLInputElement)) return;
    event.preventDefault();
    byId('applyCustomMargins')?.click();
  };
  const choose = (margins: PageMargins) => {
    closePopover(menu);
    try {
      applyPageMargins(margins);
    } catch (error) {
      console.warn('[Tintenkate] Seitenränder nicht gespeichert:', error);
      window.customAlert?.('Seitenränder', 'Die Ränder gelten, konnten aber nicht gespeichert werden. Der Speicher ist voll.', '⚠️');
    }
  };

  // Other rooms may add triggers later, so the page is asked at the click.
  document.addEventListener('click', event => {
    const trigger = (event.target as Element).closest<HTMLElement>('.margins-trigger');
    if (trigger && menu.hidden) openPopover(menu, trigger, { onKey });
    else if (trigger) closePopover(menu);
  });
  menu.addEventListener('click', event => {
    const preset = (event.target as Element).closest<HTMLElement>('[data-margin-preset]')?.dataset.marginPreset;
    if (preset && presets[preset]) choose(presets[preset]);
  });
  byId('applyCustomMargins')?.addEventListener('click', () => {
    const typed = getPageMargins();
    for (const side of sides) typed[side] = typedMargin(byId<HTMLInputElement>(fields[side])?.value ?? '', typed[side]);
    choose(typed);
  });
}
