import { publish } from '../../lib/publish';
import { byId, el } from '../../lib/ui/dom';
import { closeModal, openModal } from '../../lib/ui/modal';
import { setTick, tickWhenWritten } from '../../lib/ui/written';
import { getWorkTitleAndAuthor } from '../../works/published';
import type { HeaderFooterSettings } from '../published';
import { fillPlaceholders, formatPageNumber, loadHeaderFooterSettings, saveHeaderFooterSettings } from './running-heads-record';

/** Running heads, feet and page numbers of the active work, and their dialog. */
export function installRunningHeads() {
  publish({ loadHeaderFooterSettings, saveHeaderFooterSettings, applyHeaderFooterSettings, getWorkTitleAndAuthor });
  for (const id of ['headerBtn', 'footerBtn', 'pageNumberBtn']) byId(id)?.addEventListener('click', () => openDialog(id));
  byId('btnApplyHeaderFooterModal')?.addEventListener('click', applyDialog);
  // Whoever writes a head wants to see it.
  for (const name of ['header', 'footer'] as const) tickWhenWritten(field(`${name}Text`), field(`${name}Enabled`));
  // Every opening of a book or chapter builds the page boxes anew.
  const stack = byId('pagesStack');
  if (stack) new MutationObserver(applyHeaderFooterSettings).observe(stack, { childList: true });
}

/** Draws heads, feet and page numbers on every page box of the writing sheet. */
export function applyHeaderFooterSettings() {
  const settings = loadHeaderFooterSettings();
  const { title, author: inLibrary } = getWorkTitleAndAuthor();
  const author = window.TintenkateBookMatter?.author() ?? inLibrary;
  const papers = window.papers?.() ?? [];
  papers.forEach((paper, index) => {
    const page = index + 1;
    const values = { titel: title, autor: author, seite: page, gesamt: papers.length };
    draw(paper, 'book-header', settings.headerEnabled, fillPlaceholders(settings.headerText, values));
    draw(paper, 'book-footer', settings.footerEnabled, fillPlaceholders(settings.footerText, values));
    const number = draw(paper, 'book-page-number', settings.pageNumEnabled, formatPageNumber(settings.pageNumFormat, page, papers.length));
    if (settings.pageNumEnabled) number.className = `book-page-number ${settings.pageNumPosition}`;
  });
}

function draw(paper: HTMLElement, name: string, shown: boolean, text: string): HTMLElement {
  let element = [...paper.children].find((child): child is HTMLElement => child.classList.contains(name));
  if (!element) {
    element = el('div', { class: name });
    paper.append(element);
  }
  element.hidden = !shown;
  if (shown) element.textContent = text;
  return element;
}

const fields = {
  headerEnabled: 'hfHeaderEnabled',
  headerText: 'hfHeaderText',
  footerEnabled: 'hfFooterEnabled',
  footerText: 'hfFooterText',
  pageNumEnabled: 'hfPageNumEnabled',
  pageNumPosition: 'hfPageNumPosition',
  pageNumFormat: 'hfPageNumFormat',
} as const satisfies Record<keyof HeaderFooterSettings, string>;
const names = Object.keys(fields) as (keyof typeof fields)[];
const field = (name: keyof typeof fields) => byId<HTMLInputElement>(fields[name])!;

const firstField: Record<string, string> = { headerBtn: 'hfHeaderText', footerBtn: 'hfFooterText', pageNumberBtn: 'hfPageNumPosition' };

function openDialog(button: string) {
  const settings = loadHeaderFooterSettings();
  for (const name of names) {
    const value = settings[name];
    if (typeof value === 'boolean') setTick(field(name), value);
    else field(name).value = value;
  }
  openModal(byId('headerFooterModal')!, { focus: byId(firstField[button]!), isForm: true });
}

function applyDialog() {
  const entryIn = ({ type, checked, value }: HTMLInputElement) => (type === 'checkbox' ? checked : value);
  const settings = Object.fromEntries(names.map(name => [name, entryIn(field(name))])) as unknown as HeaderFooterSettings;
  try {
    saveHeaderFooterSettings(settings);
  } catch (error) {
    console.warn('[Tintenkate] Kopf- und Fußzeile nicht gespeichert:', error);
    window.customAlert?.(
      'Kopf-, Fußzeile & Seitenzahl',
      'Der Speicher ist voll. Es wurde nichts geändert, deine Eingaben stehen noch im Dialog.',
      '⚠️',
    );
    return;
  }
  applyHeaderFooterSettings();
  if (document.body.classList.contains('page-preview-mode')) {
    window.applyPreviewHeaderFooterSettings?.(document.querySelectorAll('#pagePreviewStack .preview-paper').length);
  }
  closeModal(byId('headerFooterModal'));
}
