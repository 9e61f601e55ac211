/*
 * Draws the dialog that groups works into universes and searches them, inside one content element
 * that outlives each opening. Every drawing reads the stored data afresh, calls `dropSearch` and
 * replaces all controls, so nothing may hold on to an old element. New or renamed universes and
 * new series are stored through `put`, files through `importData`, and both then draw everything
 * again. An assignment is stored too, but only the count in its summary is renewed, so the table
 * stays as it is. A status message has to follow `render`, which puts a new status line in place.
 */
import { parseFile } from '../../lib/json-file';
import { reasonOf } from '../../lib/text';
import { openCard } from '../../lib/ui/card';
import { byId, type Child, el, fill, setText } from '../../lib/ui/dom';
import { downloadFile } from '../../lib/ui/download';
import { field } from '../controls';
import { storedText } from '../plan';
import type { UniverseData } from '../published';
import { assignmentTable, namedOptions } from './assignments';
import { askName } from './questions';
import { dropSearch, search, showStatus } from './search';
import { changeUniverses, libraryWorks, readUniverses } from './universe-data';
import { type Assignment, assignmentOf, merged, type Universe, validate, worksOf } from './universe-file';

export { search };

const content = el('div', { class: 'uv-content' });

/** Shows the dialog on the first universe. */
export function openUniverse() {
  // The content stands in the page only while the dialog is open. A second call would otherwise
  // empty it under the reader's hands.
  if (content.isConnected) return;
  // Without the elements of the last opening, `render` finds no open `details` to carry over, and
  // both sections begin closed.
  fill(content);
  // Has to come before `openCard`, whose `focus` argument looks up the query field in the content.
  render();
  openCard({
    id: 'universeDialog',
    class: 'uv-card',
    title: '🌌 Universum',
    label: 'Universum',
    closeButton: { id: 'uv-close', 'aria-label': 'Universum schließen' },
    content: [el('p', {}, 'Alle Geschichten verbinden und belegte Textstellen finden.'), content],
    focus: content.querySelector<HTMLElement>('#uv-query'),
    onClose: () => dropSearch(),
  });
}

const labelled = (label: string, control: HTMLElement) => el('label', { class: 'tk-field' }, el('span', {}, label), control);

/**
 * A rejected action ends as a status message. That is also how a failed `put` is reported, since
 * its callers are async and catch nothing themselves.
 */
function button(id: string, label: string, action: () => Promise<unknown>, className = 'tk-quiet'): HTMLElement {
  const onclick = () => action().catch(error => showStatus(`Aktion fehlgeschlagen: ${reasonOf(error)}`));
  return el('button', { type: 'button', id, class: className, onclick }, label);
}

/**
 * An id that is missing or unknown leads to the first universe, so the data must hold at least
 * one; `validate` demands that of a file.
 */
function render(universeId?: string) {
  dropSearch();
  const data = readUniverses();
  const universe = data.universes.find(({ id }) => id === universeId) ?? data.universes[0]!;
  // Focus and open sections are read before `fill` replaces the elements they belong to.
  const focusedId = content.contains(document.activeElement) ? document.activeElement?.id : undefined;
  // The states are handed back by position. On a first drawing the list is empty, and `undefined`
  // leaves a section closed.
  const wereOpen = [...content.querySelectorAll('details')].map(({ open }) => open);
  const series = universe.series.map(({ name, note }) => (storedText(note) ? `${name} (${storedText(note)})` : name));
  const choice = el(
    'select',
    { id: 'uv-universe', onchange: () => render(field('uv-universe').value) },
    ...namedOptions(null, data.universes, universe.id),
  );
  fill(
    content,
    el(
      'div',
      { class: 'uv-row' },
      labelled('Universum', choice),
      button('uv-add-universe', '+ Universum', addUniverse),
      button('uv-rename', 'Umbenennen', () => rename(universe)),
      button('uv-add-series', '+ Reihe', () => addSeries(universe)),
    ),
    el('small', { class: 'uv-series' }, series.join(' · ')),
    searchForm(universe),
    el(
      'p',
      { id: 'uv-status', class: 'tk-status', 'aria-live': 'polite' },
      'Ordne deine Werke unten zu. Die Suche berücksichtigt auch den aktuellen Editorstand.',
    ),
    el('div', { id: 'uv-results' }),
    el('details', { open: wereOpen[0] }, ...assignmentSection(data, universe)),
    el('details', { open: wereOpen[1] }, ...fileSection()),
  );
  // The focused control is gone by now, but its successor has the same id: after another universe
  // is chosen, the focus is on the new select.
  if (focusedId) byId(focusedId)?.focus();
}

function searchForm(universe: Universe): HTMLElement {
  const onsubmit = (event: Event) => {
    // Otherwise the browser would submit the form and load the page anew.
    event.preventDefault();
    void search();
  };
  const query = el('input', {
    id: 'uv-query',
    type: 'search',
    placeholder: 'Figur, Ort, Ereignis oder Text…',
    required: true,
    maxlength: 300,
    autocomplete: 'off',
    oninput: () => dropSearch('Suchtext geändert. Bitte Suche starten.'),
  });
  const filter = el(
    'select',
    { id: 'uv-filter', onchange: () => dropSearch('Filter geändert. Bitte Suche starten.') },
    ...namedOptions('Alle Reihen', universe.series),
  );
  return el(
    'form',
    { id: 'uv-search', onsubmit },
    labelled('Im Universum suchen', query),
    labelled('Reihe', filter),
    el('button', { type: 'submit', class: 'tk-primary' }, 'Suchen'),
    button('uv-rebuild', 'Index erneuern', () => search(true)),
  );
}

function assignmentSection(data: UniverseData, universe: Universe): Child[] {
  // Reads the store on each call, because `data` is from the time of drawing and would give the
  // old count after an assignment.
  const summary = () => `Werke zuordnen (${worksOf(readUniverses(), libraryWorks(), universe.id).length} in diesem Universum)`;
  // Lays the change over the work's present place: `{ year: 3 }` on `{ universeId: 'u', position:
  // '2' }` keeps universe and volume. An import, by contrast, replaces a work's place as a whole.
  const assign = (workId: string, change: Assignment) => {
    try {
      changeUniverses(now => ({ ...now, assignments: { ...now.assignments, [workId]: { ...assignmentOf(now, workId), ...change } } }));
    } catch (error) {
      // Drawing again puts the controls back to what is really stored.
      return showUnchanged(error);
    }
    setText('uv-assigned', summary());
    dropSearch('Zuordnung gespeichert. Bitte Suche erneut starten.');
  };
  const hint =
    'Fertige Manuskripte einmal über „Werk importieren“ in die Bibliothek aufnehmen. Dann bleiben sie hier durchsuchbar. ' +
    'Band und Handlungsjahr sind optional; ein negatives Jahr kann die Zeit vor der Hauptreihe bezeichnen.';
  return [el('summary', { id: 'uv-assigned' }, summary()), el('small', {}, hint), assignmentTable(data, assign)];
}

function fileSection(): Child[] {
  const hint =
    'Diese Sicherung enthält Universen, Reihen und Zuordnungen. Manuskripte weiterhin als Tintenkate-Projekte sichern. ' +
    'Der Suchindex wird aus den Manuskripten neu aufgebaut.';
  const exportData = () => downloadFile('Tintenkate-Universum.json', JSON.stringify(readUniverses(), null, 2), 'application/json');
  // Hidden, and opened by the import button. Each import, refused or not, ends in a drawing with a
  // new picker, so the same file can be chosen twice in a row.
  const picker = el('input', {
    id: 'uv-import',
    type: 'file',
    accept: '.json',
    hidden: true,
    // A choice that leaves no file gives `undefined`, which `importData` ignores.
    onchange: () => importData(picker.files?.[0]),
  });
  return [
    el('summary', {}, 'Universumsdaten sichern / wiederherstellen'),
    el('small', {}, hint),
    el(
      'div',
      { class: 'uv-row' },
      button('uv-export', 'Zuordnungen exportieren', exportData, ''),
      button('uv-choose-file', 'Zuordnungen importieren', async () => picker.click(), ''),
      picker,
    ),
  ];
}

/**
 * Catches its own errors, as the picker calls it without the `catch` that `button` adds.
 */
async function importData(file: File | undefined) {
  if (!file) return;
  try {
    // Parsing and checking come before the store is touched, so a refused file changes nothing.
    const incoming = validate(parseFile(await file.text()));
    changeUniverses(data => merged(data, incoming));
  } catch (error) {
    return showUnchanged(error);
  }
  render();
  showStatus('Universumsdaten importiert. Manuskripte werden bei der nächsten Suche neu geprüft.');
}

function showUnchanged(error: unknown) {
  render();
  showStatus(`Änderung nicht gespeichert: ${reasonOf(error)}`);
}

/** Stores a universe in the place of the one with its id, or as a new one, and shows it. */
function put(universe: Universe) {
  // Wrapped as a small file, so that `merged` finds the place by id. The empty assignments leave
  // the stored ones alone. Series are merged by id as well, so one that is left out here is not
  // removed.
  changeUniverses(data => merged(data, { version: 1, universes: [universe], assignments: {} }));
  render(universe.id);
}

async function addUniverse() {
  // An empty answer stores nothing, here and in the two functions below.
  const name = await askName('Universum anlegen', 'Wie heißt dein Universum?');
  if (name) put({ id: crypto.randomUUID(), name, series: [] });
}

async function rename(universe: Universe) {
  const name = await askName('Universum umbenennen', 'Wie heißt dein Universum?', universe.name);
  if (name) put({ ...universe, name });
}

async function addSeries(universe: Universe) {
  const name = await askName('Reihe anlegen', 'Wie heißt die neue Reihe?');
  // The new id matches no stored series, so `merged` puts this one at the end. Names may repeat;
  // only ids must differ.
  if (name) put({ ...universe, series: [...universe.series, { id: crypto.randomUUID(), name }] });
}
