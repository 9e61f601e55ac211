import { publish } from '../../lib/publish';
import { byId, type Child, el, fill, setText } from '../../lib/ui/dom';
import { askToFill } from '../../lib/ui/missing';
import { openModal } from '../../lib/ui/modal';
import { type Choice, tabs } from '../../lib/ui/tabs';
import { germanOrder, normalizeIgnoredWordV53 } from './ignore-lists';

type Tab = 'dict' | 'ignored';

const TITLE = '📖 Persönliches Wörterbuch';

const lists = [
  { id: 'v54Dict', search: 'v54FindDict', kind: 'spelling', scope: 'global', act: 'dict', label: '🗑 Entfernen' },
  { id: 'v54Rep', search: 'v54FindIgnored', kind: 'repetition', scope: 'work', act: 'rep', label: '↩ Wieder anzeigen' },
  { id: 'v54RepEverywhere', search: 'v54FindIgnored', kind: 'repetition', scope: 'global', act: 'rep-global', label: '↩ Wieder anzeigen' },
  { id: 'v54Spell', search: 'v54FindIgnored', kind: 'spelling', scope: 'work', act: 'spell', label: '↩ Wieder anzeigen' },
] as const;

type List = (typeof lists)[number];

let dialog: { backdrop: HTMLElement; pages: Choice<Tab> } | undefined;

const field = (id: string) => byId<HTMLInputElement>(id)!;

function row({ search, kind, scope, act, label }: List, word: string): HTMLElement {
  const onclick = () => {
    window.TintenkateIgnoredWords?.unignore(kind, word, scope);
    render();
    field(search).focus({ preventScroll: true });
  };
  return el(
    'div',
    { class: 'v54-row tk-row' },
    el('span', { class: 'v54-word tk-grow' }, word),
    el('button', { type: 'button', class: 'tk-quiet tk-small', 'data-act': act, 'data-word': word, onclick }, label),
  );
}

function render() {
  if (!dialog) return;
  for (const list of lists) {
    const words = (window.TintenkateIgnoredWords?.list(list.kind, list.scope) ?? []).sort(germanOrder);
    if (list.act === 'dict') setText('v54Count', `(${words.length})`);
    const search = normalizeIgnoredWordV53(field(list.search).value);
    const rows = words.filter(word => word.includes(search)).map(word => row(list, word));
    fill(byId(list.id)!, ...rows, !rows.length && el('div', { class: 'v54-empty' }, 'Keine Wörter vorhanden.'));
  }
}

function addWord(event: Event) {
  event.preventDefault();
  const input = field('v54New');
  const word = input.value.trim();
  if (!word) return askToFill(input, 'Bitte gib ein Wort ein.');
  const service = window.TintenkateIgnoredWords;
  service?.ignore('spelling', word, 'global');
  // A word that the store has refused stays in the field.
  if (service?.list('spelling', 'global').includes(normalizeIgnoredWordV53(word))) input.value = '';
  render();
  input.focus();
}

function textField(id: string, placeholder: string, more = {}) {
  return el('input', { id, type: 'text', placeholder, 'aria-label': placeholder, autocomplete: 'off', spellcheck: 'false', ...more });
}

const searchField = (id: string, placeholder: string) => textField(id, placeholder, { type: 'search', oninput: render });
const titledList = (id: string, ...title: Child[]) => [el('h3', {}, ...title), el('div', { id, class: 'tk-list' })];

function build() {
  const sections: Record<Tab, HTMLElement> = {
    dict: el(
      'section',
      { 'data-page': 'dict' },
      el('p', {}, 'Diese Wörter gelten in allen Werken als korrekt und werden von der Rechtschreibprüfung nicht mehr markiert.'),
      el(
        'form',
        { class: 'tk-search', onsubmit: addWord },
        textField('v54New', 'Neues Wort …'),
        el('button', { id: 'v54Add', type: 'submit', class: 'tk-primary' }, '+ Hinzufügen'),
      ),
      searchField('v54FindDict', 'Wörter durchsuchen …'),
      ...titledList('v54Dict', 'Meine Wörter ', el('span', { id: 'v54Count' })),
    ),
    ignored: el(
      'section',
      { 'data-page': 'ignored' },
      el('p', {}, 'Hier kannst du Wörter wieder aktivieren, die du im aktuellen Werk oder überall ausgeblendet hast.'),
      searchField('v54FindIgnored', 'Ignorierte Wörter durchsuchen …'),
      ...titledList('v54Rep', 'Wortwiederholungen – aktuelles Werk'),
      ...titledList('v54RepEverywhere', 'Wortwiederholungen – alle Werke'),
      ...titledList('v54Spell', 'Rechtschreibung – aktuelles Werk'),
    ),
  };
  const tab = (name: Tab, label: string) => el('button', { type: 'button', class: 'v54-tab', 'data-tab': name }, label);
  const tabList = el('div', { class: 'tk-tabs' }, tab('dict', TITLE), tab('ignored', '🙈 Ignorierte Wörter'));
  const cross = el('button', { type: 'button', class: 'v54-x tk-icon tk-times', title: 'Schließen', 'data-close': true }, '×');
  const card = el(
    'div',
    { class: 'char-modal-card', role: 'dialog', 'aria-modal': 'true', 'aria-label': 'Persönliches Wörterbuch' },
    el('div', { class: 'tk-head' }, el('h2', {}, TITLE), cross),
    tabList,
    ...Object.values(sections),
    el('div', { class: 'modal-actions' }, el('button', { type: 'button', class: 'v54-close', 'data-close': true }, 'Schließen')),
  );
  return {
    backdrop: document.body.appendChild(el('div', { id: 'v54WordManager', class: 'char-modal-backdrop', hidden: true }, card)),
    pages: tabs<Tab>(tabList, { attribute: 'data-tab', panel: name => sections[name], onChoose: render }),
  };
}

function open(tab: Tab = 'dict') {
  dialog ??= build();
  dialog.pages.choose(tab);
  openModal(dialog.backdrop, { focus: field(tab === 'dict' ? 'v54New' : 'v54FindIgnored') });
}

/** Offers the dialog for the personal dictionary and the words that the active work ignores. It is built when first opened. */
export function installDictionary() {
  publish({ TintenkateDictionaryManager: { open, render } });
}
