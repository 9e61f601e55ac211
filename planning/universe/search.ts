import { RequestGuard } from '../../lib/async/request-guard';
import { counted, germanNumber, reasonOf } from '../../lib/text';
import { byId, el, fill, setText } from '../../lib/ui/dom';
import { closeModal } from '../../lib/ui/modal';
import { field, part, typed } from '../controls';
import { storedText } from '../plan';
import type { UniverseData } from '../published';
import { type Found, findAgain, findIn } from './passages';
import { showNotice } from './questions';
import { libraryWorks, readUniverses } from './universe-data';
import { assignmentOf, worksOf } from './universe-file';
import { indexWork, openBlocks, storeIndexes } from './work-index';

interface Hit extends Found {
  workId: string;
  title: string;
}

const mostHits = 500;
const searches = new RequestGuard();

export const showStatus = (text: string) => setText('uv-status', text);

/** Ends a running search and takes the hits away, because they no longer answer what the dialog asks. */
export function dropSearch(status?: string) {
  searches.cancel();
  byId('uv-results')?.replaceChildren();
  if (status) showStatus(status);
}

/** Searches the works of the shown universe with what stands in the open dialog; `force` reads every text anew. */
export async function search(force = false) {
  if (!byId('universeDialog')) return;
  dropSearch();
  const isWanted = searches.begin();
  const query = typed('uv-query');
  if (!query && !force) return;
  const data = readUniverses();
  const works = worksOf(data, libraryWorks(), field('uv-universe').value, field('uv-filter').value);
  const hits: Hit[] = [];
  let count = 0;
  let missing = 0;
  try {
    for (const [index, work] of works.entries()) {
      showStatus(`Durchsuche ${index + 1}/${works.length}: ${work.title}`);
      // The window has its turn while the store is being read.
      const entries = await indexWork(work, force);
      if (!isWanted()) return;
      if (!entries) missing++;
      for (const found of entries && query ? findIn(entries, query) : []) {
        if (count++ < mostHits) hits.push({ ...found, workId: work.id, title: work.title });
      }
    }
  } catch (error) {
    if (isWanted()) showStatus(`Suche fehlgeschlagen: ${reasonOf(error)}`);
    return;
  } finally {
    void storeIndexes();
  }
  const sentences = query
    ? [
        `${germanNumber(count)} Treffer in ${counted(works.length, 'Werk', 'Werken')}.`,
        count > mostHits && `Die ersten ${mostHits} werden angezeigt; bitte Suche eingrenzen.`,
        missing && `${counted(missing, 'Werk', 'Werke')} ohne gespeicherten Text – bitte erneut importieren.`,
      ]
    : [
        `Index für ${counted(works.length - missing, 'Werk', 'Werke')} erneuert.`,
        missing && `${counted(missing, 'Werk', 'Werke')} ohne gespeicherten Text.`,
      ];
  showStatus(sentences.filter(Boolean).join(' '));
  fill(part('uv-results'), ...hits.map((hit, index) => hitButton(hit, index, placeOf(hit, data))));
}

function placeOf({ workId, title }: Hit, data: UniverseData): string {
  const { universeId, seriesId, position, year } = assignmentOf(data, workId);
  const series = data.universes.find(({ id }) => id === universeId)?.series.find(({ id }) => id === seriesId);
  const volume = [series?.name ?? 'Ohne Reihe', storedText(position)].filter(Boolean).join(' ');
  return [title, volume, storedText(year) && `Jahr ${year}`].filter(Boolean).join(' · ');
}

function hitButton(hit: Hit, index: number, place: string): HTMLElement {
  const { text, at, length, chapter } = hit;
  const end = at + length;
  const found = el('mark', { class: 'search-highlight' }, text.slice(at, end));
  const button = el(
    'button',
    { type: 'button', class: 'uv-hit', 'data-uv-hit': index, onclick: () => openHit(hit, button) },
    el('b', {}, place),
    el('small', {}, chapter),
    el('span', {}, at > 65 && '…', text.slice(Math.max(0, at - 65), at), found, text.slice(end, end + 100), text.length > end + 100 && '…'),
  );
  return button;
}

async function openHit(hit: Hit, button: HTMLButtonElement) {
  button.disabled = true;
  try {
    if (await window.openWorkById?.(hit.workId, false, () => void jump(hit))) return;
    showStatus(`„${hit.title}“ ließ sich nicht öffnen.`);
  } catch (error) {
    showStatus(`Aktion fehlgeschlagen: ${reasonOf(error)}`);
  }
  button.disabled = false;
}

async function jump(hit: Hit) {
  closeModal(part('universeDialog'));
  const found = findAgain(openBlocks(hit.workId) ?? [], hit);
  if (found && (await window.showPassage?.({ blockId: found.blockId, from: found.at, to: found.at + found.length }))) return;
  showNotice('Fundstelle verändert', 'Die Fundstelle hat sich verändert. Bitte erneut im Universum suchen.');
}
