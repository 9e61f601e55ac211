import { el, fill, setText } from '../../lib/ui/dom';
import { openModal } from '../../lib/ui/modal';
import { type Choice, tabs } from '../../lib/ui/tabs';
import { field, part, signButton, typed } from '../controls';
import { LiveForm } from '../live-form';
import type { CodexData } from '../published';
import { type CodexObject, codex } from './codex-data';
import { type FormField, type FormTab, setTextAt, textAt } from './form-fields';
import { deleteOneRelation, touches } from './relations';
import { namesById } from './world-context';

interface FormKind<T> {
  /** Begins the classes and data attributes of its tabs, panels and fields. */
  prefix: 'char' | 'world';
  dialog: string;
  title: string;
  tabs: FormTab[];
  entries: (codex: CodexData) => T[];
  /** Writes what the head shows beside the name. */
  head: (entry: T) => void;
  /** What the fields show where that is not what is stored. */
  shown?: (entry: T) => Partial<T>;
  relationList: string;
  noRelations: string;
}

/** The form of a character or a world entry. The fields are written only when it is filled. */
export class EntryForm<T extends CodexObject> extends LiveForm<CodexData, T> {
  readonly #fields: FormField[];
  readonly #tabs: Choice<string>;

  constructor(private readonly kind: FormKind<T>) {
    const { prefix, entries } = kind;
    const dialog = part(kind.dialog);
    super(dialog, codex, entries);
    const list = dialog.querySelector<HTMLElement>('.tk-tabs')!;
    const tab = ({ name, label }: FormTab) => el('button', { type: 'button', class: `${prefix}-tab`, [`data-${prefix}tab`]: name }, label);
    fill(list, ...kind.tabs.map(tab));
    list.after(...kind.tabs.filter(({ fields }) => fields.length).map(each => panelOf(each, prefix)));
    this.#fields = kind.tabs.flatMap(({ fields }) => fields);
    this.#tabs = tabs(list, { attribute: `data-${prefix}tab`, panel: name => dialog.querySelector(`[data-${prefix}panel="${name}"]`) });
  }

  /** Fills the form and shows a tab, the first unless given; nothing for an id that no entry has. */
  open(id: string, tab = 'basis') {
    if (!this.kind.entries(codex.read()).some(entry => entry.id === id)) return;
    this.id = id;
    this.refill();
    this.#tabs.choose(tab);
    const focus = field((this.kind.tabs.find(({ name }) => name === tab)?.fields[0] ?? this.#fields[0]!).id);
    if (this.dialog.hidden) openModal(this.dialog, { focus });
    else focus.focus();
  }

  /** Shows the entry as it is stored now. */
  refill() {
    const entry = this.entry;
    if (!entry) return;
    setText(this.kind.title, entry.name);
    this.kind.head(entry);
    const shown = { ...entry, ...this.kind.shown?.(entry) };
    for (const { id, path, whenEmpty } of this.#fields) {
      const text = textAt(shown, path);
      field(id).value = text === whenEmpty ? '' : text;
    }
    this.#drawRelations(entry.id);
  }

  protected override take(entry: T) {
    for (const { id, path, whenEmpty = '' } of this.#fields) setTextAt(entry, path, typed(id) || whenEmpty);
    setText(this.kind.title, entry.name);
  }

  #drawRelations(id: string) {
    const data = codex.read();
    const names = namesById(data);
    const rows = data.relations.filter(touches(id)).map(relation => {
      const { from, to, label } = relation;
      const remove = () => {
        deleteOneRelation(relation);
        this.open(id);
      };
      return el(
        'div',
        { class: 'tk-row' },
        el('span', { class: 'tk-grow' }, '🔗 ', el('b', {}, names.get(from === id ? to : from) ?? 'Unbekannt'), label && ` (${label})`),
        signButton('🗑', 'Löschen', { class: 'btn-card-micro btn-del-rel-mini', 'data-from': from, 'data-to': to, onclick: remove }),
      );
    });
    fill(part(this.kind.relationList), ...(rows.length ? rows : [el('p', { class: 'tk-empty' }, this.kind.noRelations)]));
  }
}

function panelOf({ name, note, fields }: FormTab, prefix: string): HTMLElement {
  return el(
    'div',
    { class: `${prefix}-tab-panel`, [`data-${prefix}panel`]: name },
    note && el('p', { class: 'tk-note' }, el('b', {}, note[0]), ` ${note[1]}`),
    el('div', { class: 'tk-fields' }, ...fields.map(each => labelled(each, prefix))),
  );
}

function labelled({ id, label, example, rows, choices }: FormField, prefix: string): HTMLElement {
  const attributes = { id, class: `${prefix}-live-field`, placeholder: example && `z. B. ${example}` };
  const control = choices
    ? el('select', attributes, ...choices.map(([value, text]) => new Option(text, value)))
    : el(rows ? 'textarea' : 'input', { ...attributes, rows, type: !rows && 'text', autocomplete: 'off' });
  return el('label', { class: rows ? 'tk-field tk-full' : 'tk-field' }, el('span', {}, label), control);
}
