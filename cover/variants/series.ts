import { activeWorkId } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { isObject } from '../../lib/store/work-record';
import { el, fill } from '../../lib/ui/dom';
import { applyStateSnapshot, requireCover } from '../active-cover';
import { control } from '../controls';
import { ask, tell } from '../notices';
import { runPrintCheck } from '../print/check';
import { keptList } from './lists';
import { type CoverSeriesStyle, inSeriesStyle, isNamed, makeSeriesStyle, withStyleSaved } from './series-style';

const styles = keptList(
  () => studioKeys.coverSeriesStyles.name,
  (value): value is CoverSeriesStyle =>
    isObject(value) && typeof value.id === 'string' && typeof value.name === 'string' && isObject(value.style),
);

const choice = control<HTMLSelectElement>('cpSeriesSelect');
const nameField = control('cpSeriesName');
const seriesOfBook = () => control('coverSeries').value.trim();

function showSeries(list: CoverSeriesStyle[], chosen = choice.value) {
  const options = list.map(({ id, name }) => el('option', { value: id }, name));
  fill(choice, el('option', { value: '' }, 'Bitte auswählen'), ...options);
  choice.value = (list.find(({ id }) => id === chosen) ?? list.find(isNamed(seriesOfBook())))?.id ?? '';
  nameField.value ||= seriesOfBook();
}

async function chosenStyle(): Promise<CoverSeriesStyle | undefined> {
  const chosen = choice.value;
  return (await styles.read()).find(({ id }) => id === chosen);
}

export const loadSeries = async () => showSeries(await styles.read());

export async function saveSeries() {
  const name = nameField.value.trim() || seriesOfBook();
  if (!name) return tell('Reihenstil', 'Bitte zuerst einen Reihennamen eingeben.');
  const style = makeSeriesStyle(await requireCover());
  const question = `„${name}“ ist schon vorhanden. Design durch den aktuellen Coverstand ersetzen?`;
  if ((await styles.read()).some(isNamed(name)) && !(await ask('Reihenstil aktualisieren', question, 'Aktualisieren'))) return;
  const saved = await styles.change(list => withStyleSaved(list, name, style, Date.now()));
  showSeries(saved, saved.find(isNamed(name))?.id);
  await tell('Reihenstil gespeichert', `„${name}“ kann jetzt bei allen Werken deiner Tintenkate eingesetzt werden.`);
}

const tellNoneChosen = () => tell('Reihenstil', 'Bitte einen gespeicherten Reihenstil auswählen.');

export async function applySeries() {
  const workId = activeWorkId();
  const entry = await chosenStyle();
  if (!entry) return tellNoneChosen();
  const question = `Schrift, Farben, Ebenen und Layout aus „${entry.name}“ anwenden? Buchtitel, ISBN, Klappentext und Bandnummer bleiben erhalten.`;
  if (!(await ask('Reihenstil übernehmen', question, 'Reihenstil übernehmen'))) return;
  const cover = await requireCover();
  if (workId !== activeWorkId()) throw new Error('Aktives Werk wurde gewechselt.');
  await applyStateSnapshot(inSeriesStyle(cover, entry, control('cpSeriesWithImage').checked));
  await runPrintCheck();
  await tell(
    'Reihenstil angewendet',
    'Das aktuelle Buch verwendet nun das Reihenlayout. Buchtitel, ISBN und Bandnummer wurden nicht überschrieben.',
  );
}

export async function deleteSeries() {
  const entry = await chosenStyle();
  if (!entry) return tellNoneChosen();
  const question = `„${entry.name}“ aus der Vorlagensammlung entfernen? Bestehende Cover werden nicht geändert.`;
  if (await ask('Reihenstil löschen', question, 'Löschen'))
    showSeries(await styles.change(list => list.filter(({ id }) => id !== entry.id)));
}
