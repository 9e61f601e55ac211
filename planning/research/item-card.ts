import { reasonOf } from '../../lib/text';
import { type Child, el } from '../../lib/ui/dom';
import { downloadFile } from '../../lib/ui/download';
import { openModal } from '../../lib/ui/modal';
import { appendToBook, part, pressable, signButton, tell } from '../controls';
import { harmlessType, isWebAddress, type ShownItem, textToInsert } from './items';

const addresses: string[] = [];

function addressOf(blob: Blob, type: string): string {
  addresses.push(URL.createObjectURL(new Blob([blob], { type })));
  return addresses.at(-1)!;
}

/** Releases the object URLs of all cards made so far. */
export function releaseAddresses() {
  for (const address of addresses.splice(0)) URL.revokeObjectURL(address);
}

function foldedText(text: string): Child {
  if (!text) return null;
  const box = el('div', { class: 'recherche-item-text', 'aria-expanded': 'false', title: 'Klicken zum Auf-/Zuklappen' }, text);
  return pressable(box, () => {
    box.ariaExpanded = String(box.ariaExpanded !== 'true');
  });
}

function preview(title: string, blob: Blob, type: string): HTMLElement {
  return pressable(el('img', { class: 'recherche-item-thumb', alt: title, src: addressOf(blob, type), draggable: 'false' }), () => {
    // An address of its own, which outlives a drawing of the list.
    const picture = part<HTMLImageElement>('rechercheLightboxImg');
    const address = URL.createObjectURL(new Blob([blob], { type }));
    picture.src = address;
    openModal(part('rechercheLightbox'), {
      focus: part('rechercheLightbox'),
      onClose() {
        picture.removeAttribute('src');
        URL.revokeObjectURL(address);
      },
    });
  });
}

function fileRow(name: string, blob: Blob, type: string | null): HTMLElement {
  const open = async () => {
    // The desktop window bears this name; that of the address would be a number.
    if (type) return void window.open(addressOf(blob, type), `📄 ${name}`, 'noopener');
    await downloadFile(name, blob).catch(error => tell('Nicht gespeichert', reasonOf(error), '⚠️'));
  };
  return el('button', { type: 'button', class: 'recherche-item-file tk-plain', title: name, onclick: open }, `📄 ${name} öffnen`);
}

function bodyOf(item: ShownItem): Child[] {
  const { type, title, text, url, author, year, name, blob } = item;
  if (type === 'link' && isWebAddress(url)) {
    return [
      el('a', { class: 'recherche-item-link-btn', href: url, title: url, target: '_blank', rel: 'noopener noreferrer' }, `🌐 ${url}`),
    ];
  }
  if (type === 'source') {
    const meta = [author, year].filter(Boolean).join(' · ');
    return [!!meta && el('div', { class: 'recherche-source-meta' }, meta), foldedText(text)];
  }
  if (type !== 'image' && type !== 'file') return [foldedText(text || url)];
  if (!blob) return [el('div', { class: 'recherche-source-meta' }, 'Der Inhalt dieser Datei fehlt.')];
  const shownAs = harmlessType({ name, mime: item.mime || blob.type });
  return [type === 'image' && shownAs?.startsWith('image/') ? preview(title, blob, shownAs) : fileRow(name || title, blob, shownAs)];
}

/** The card of one item in the drawer. */
export function itemCard(item: ShownItem, remove: () => unknown): HTMLElement {
  const insert = () => appendToBook(textToInsert(item));
  return el(
    'article',
    { class: 'recherche-item', 'data-type': item.type, 'data-id': item.id, tabindex: -1 },
    el(
      'header',
      {},
      el('b', {}, `${item.icon} ${item.title || 'Eintrag'}`),
      el(
        'button',
        { type: 'button', class: 'tk-quiet btn-rec-insert', title: 'Diesen Inhalt ins Manuskript einfügen', onclick: insert },
        '⬇ In Text',
      ),
      signButton('✕', 'Löschen', { onclick: remove }),
    ),
    ...bodyOf(item),
  );
}
