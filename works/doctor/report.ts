import { textOr } from '../../lib/store/key-value';
import { counted, germanDecimal, germanNumber, inWords } from '../../lib/text';
import { type Child, el } from '../../lib/ui/dom';
import type { ActionName } from './actions';
import type { Leftover, StorageReport, StoredWorkRow } from './analysis';
import type { DuplicateRun } from './duplicates';
import { nameOfKey } from './keys';

const mega = 1024 * 1024;
const inMegabytes = (chars: number) => `${germanDecimal(chars / mega)} MB`;
const sizeOf = (chars: number) => (chars < 100_000 ? `${Math.round(chars / 1024)} KB` : inMegabytes(chars));

export const box = (isWarning: boolean, ...content: Child[]) =>
  el('section', { class: `ktd-box tk-card${isWarning ? ' warn' : ''}` }, ...content);
const aside = (...content: Child[]) => el('p', { class: 'ktd-aside' }, ...content);
const buttons = (...content: Child[]) => el('div', { class: 'tk-row-actions' }, ...content);

function button(action: ActionName, text: string, { id = '', disabled = false, main = false } = {}) {
  const kind = main ? ` main${disabled ? '' : ' tk-primary'}` : '';
  return el('button', { type: 'button', class: `ktd-btn${kind}`, 'data-act': action, 'data-id': id, disabled }, text);
}

/** The boxes of the overlay. Whatever comes from the stores stands in them as text. */
export function reportBoxes({ rows, repairBackups, keyValueStore, leftovers }: StorageReport): Child[] {
  return [
    keyValueBox(keyValueStore),
    ...rows.map(workBox),
    !rows.length && box(false, 'Keine gespeicherten Werke gefunden.'),
    leftovers.length > 0 && leftoverBox(leftovers),
    repairBackups > 0 &&
      box(
        false,
        el('h3', {}, 'Alte Reparatur-Sicherungen'),
        el(
          'p',
          {},
          `${counted(repairBackups, 'Sicherung aus einer früheren Reparatur belegt', 'Sicherungen aus früheren Reparaturen belegen')} Platz.`,
        ),
        buttons(button('repairBackups', '🗑️ Reparatur-Sicherungen löschen')),
      ),
  ];
}

function keyValueBox({ totalChars, top }: StorageReport['keyValueStore']) {
  const isTight = totalChars > 4 * mega;
  return box(
    false,
    el('h3', {}, 'Zwischenspeicher'),
    el(
      'p',
      {},
      'belegt ca. ',
      el('span', { class: isTight && 'ktd-bad' }, inMegabytes(totalChars)),
      ' (die Grenze liegt meist bei 5 MB). ',
    ),
    el('progress', { max: 5 * mega, value: totalChars, 'aria-hidden': 'true' }),
    aside(`Größte Einträge: ${top.map(({ key, chars }) => `${nameOfKey(key)} (${sizeOf(chars)})`).join(', ') || '–'}`),
    isTight &&
      el(
        'p',
        { class: 'tk-note' },
        'Platz schaffst du, wenn du Reste entfernst oder ein Werk, das hier viel belegt, sicherst und aus dem Speicher nimmst.',
      ),
  );
}

function workBox(row: StoredWorkRow) {
  const { id, active, dup, snapCount } = row;
  const runs = dup?.runs ?? [];
  const state = active ? '(gerade geöffnet)' : row.orphan && 'verwaist';
  const sizes = [
    `Manuskript ca. ${sizeOf(row.modelBytes || row.pagesBytes)}`,
    `Fassungen: ${snapCount} (ca. ${sizeOf(row.snapBytes)})`,
    row.source === 'pages' && 'Altformat',
    row.keyValueChars >= 10 * 1024 && `im Zwischenspeicher ca. ${sizeOf(row.keyValueChars)}`,
  ];
  const further = row.further.filter(({ bytes }) => bytes >= 100_000).map(({ holds, bytes }) => `${holds} ca. ${sizeOf(bytes)}`);
  return box(
    runs.length > 0,
    el('h3', {}, row.title, state && ' · ', state && el('i', {}, state)),
    row.nickname && el('p', {}, `„${row.nickname}“`),
    el('p', {}, ...finding(dup)),
    aside(sizes.filter(Boolean).join(' · ')),
    further.length > 0 && aside(`Außerdem: ${further.join(' · ')}`),
    runs.length > 0 && runList(runs),
    buttons(
      !row.meta && button('return', '↩ In die Bibliothek zurückholen', { id }),
      button('backup', '💾 Sichern (Datei)', { id }),
      button('clean', '🧹 Dubletten entfernen', { id, main: true, disabled: active || !runs.length }),
      button('archive', '📦 Sichern & aus Speicher nehmen', { id, disabled: active || !dup }),
      button('snaps', '🕓 Fassungen entfernen', { id, disabled: active || !snapCount }),
    ),
    active && aside('Zum Bereinigen oder Entfernen zuerst ein anderes Werk öffnen (Sichern geht immer).'),
  );
}

function finding(dup: StoredWorkRow['dup']): Child[] {
  if (!dup) return ['Kein Manuskript lesbar.'];
  const { removedWords, totalWords, runs } = dup;
  if (!runs.length) return [el('span', { class: 'ktd-ok' }, 'Keine Dubletten gefunden'), ` (${inWords(totalWords)})`];
  const percent = totalWords ? Math.round((removedWords / totalWords) * 100) : 0;
  const places = counted(runs.length, 'Abschnitt', 'Abschnitten');
  const share = `Dubletten: ${germanNumber(removedWords)} von ${counted(totalWords, 'Wort', 'Wörtern')} (${percent} %) in ${places}`;
  return [el('span', { class: 'ktd-bad' }, share), ` → nach Bereinigung ca. ${inWords(totalWords - removedWords)}`];
}

const mostListed = 12;

function disclosure(summary: string, lines: readonly string[]) {
  const more = lines.length > mostListed ? [`… und ${germanNumber(lines.length - mostListed)} weitere`] : [];
  const items = [...lines.slice(0, mostListed), ...more].map(line => el('li', {}, line));
  return el('details', {}, el('summary', {}, summary), el('ul', {}, ...items));
}

function runList(runs: readonly DuplicateRun[]) {
  const lines = runs.map(({ start, length, words, matchStart, preview }) => {
    const [first, last, earlier] = [start + 1, start + length, matchStart + 1].map(germanNumber);
    return `Absatz ${first}–${last} · ${inWords(words)}, schon ab Absatz ${earlier} vorhanden: „${preview}“`;
  });
  return disclosure('Gefundene Wiederholungen ansehen', lines);
}

function leftoverBox(leftovers: readonly Leftover[]) {
  const chars = leftovers.reduce((sum, { key, store }) => sum + (store === 'key-value' ? key.length + textOr(key, '').length : 0), 0);
  const counts = new Map<string, number>();
  for (const { holds } of leftovers) counts.set(holds, (counts.get(holds) ?? 0) + 1);
  const kinds = [...counts].map(([holds, count]) => (count > 1 ? `${holds} (${count})` : holds));
  const count = leftovers.length === 1 ? 'Ein Eintrag gehört' : `${germanNumber(leftovers.length)} Einträge gehören`;
  return box(
    false,
    el('h3', {}, 'Reste'),
    el('p', {}, `${count} zu keinem gespeicherten Werk mehr oder zu etwas, das nicht lesbar war.`),
    chars >= 1024 && aside(`Im Zwischenspeicher ca. ${sizeOf(chars)}`),
    disclosure('Reste ansehen', kinds),
    buttons(button('leftovers', '📦 Reste sichern & entfernen')),
  );
}
