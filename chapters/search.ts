import type { EditorView, SheetNode } from '../core/editor/published';
import { Debounce } from '../lib/async/clock';
import { yieldToBrowser } from '../lib/async/pause';
import { RequestGuard } from '../lib/async/request-guard';
import { counted, germanNumber } from '../lib/text';
import { byId, el, fill, setText } from '../lib/ui/dom';
import { Drawer } from '../lib/ui/drawer';
import { askToFill } from '../lib/ui/missing';
import type { PlanHit, PlanKind } from '../planning/published';
import { isInChapterMode, onChapterModeChange } from './chapter-engine';
import { type Found, type FoundHit, findHits, MOST_HITS, MOST_VISITED } from './find-hits';
import { followPlace } from './follow-place';
import { findPlainHits, showPlainHit } from './plain-hits';
import { type Snippet, searchPattern, snippet } from './search-text';
import { showPosition } from './show-position';
import { onTextPause } from './text-pause';

const LISTED = 160;
/** So many hits fill the drawer at least; the others follow in later frames, or a long list would hold up the author's next letter. */
const AT_ONCE = 30;
const planKinds: PlanKind[] = ['chars', 'world', 'research', 'cards', 'events'];
const manuscriptButtons = ['btnFindPrev', 'btnFindNext', 'btnReplaceManuscript', 'btnReplaceAll'];

/** The last finished search and what it was made for. */
interface Search extends Found {
  question: string;
  /** What was found in the planning, which is listed but neither stepped through nor replaced; null when it could not be read. */
  plans: PlanHit[] | null;
}

let drawer: Drawer;
let scope = 'all';
let search: Search | null = null;
/** The shown hit, or -1. */
let current = -1;
/** Where the author is among the hits of a question. It moves with the text and stays when the hit itself is gone. */
let place: { question: string; doc: SheetNode; from: number } | null = null;

const guard = new RequestGuard();
const searchSoon = new Debounce(() => void runSearch());

const field = (id: string) => byId<HTMLInputElement>(id);
export const searchTerm = () => field('findInput')?.value ?? '';
/** Two blanks in a row are looked for like a word, to be made one; a single blank isn't. */
export const isTerm = (term: string) => term.length > 1 || !!term.trim();
/** The term or its replacement in a sentence. */
export const named = (text: string) => (text && !text.trim() ? `${text.length} Leerzeichen` : `„${text}“`);
export const sheetView = (): EditorView | null => window.EditorBridge?.getEditor()?.view ?? null;

const searchesManuscript = () => scope === 'all' || scope === 'manuscript';

/** Everything that decides about the hits, as one text to compare. */
const question = () => JSON.stringify([searchTerm(), scope, field('searchCaseSensitive')?.checked, field('searchWholeWord')?.checked]);

/** The drawer that searches manuscript and planning while the author goes on typing. */
export function installSearch() {
  const element = byId('findReplaceModal')!;
  const begin = () => {
    place = null;
  };
  drawer = new Drawer(element, { bodyClass: 'search-open', onOpen: begin, onClose: endSearch });
  window.openFindReplace = openFindReplace;
  addEventListener('tintenkate:work-changed', () => {
    begin();
    search = null;
    if (drawer.isOpen) schedule(0);
  });
  onTextPause(() => drawer.isOpen && isTerm(searchTerm()) && searchesManuscript() && !isUpToDate(search) && schedule(0));
  // With one section on the sheet, the count and „Alle ersetzen“ would pass that section off as the work.
  onChapterModeChange(isOn => isOn && drawer.close());
  field('findInput')?.addEventListener('input', () => schedule(230));
  field('findInput')?.addEventListener('keydown', event => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    step(event.shiftKey ? -1 : 1);
  });
  for (const id of ['searchCaseSensitive', 'searchWholeWord']) byId(id)?.addEventListener('change', () => schedule(0));
  for (const pill of document.querySelectorAll<HTMLElement>('.scope-pill')) pill.addEventListener('click', () => chooseScope(pill));
  byId('btnFindNext')?.addEventListener('click', () => step(1));
  byId('btnFindPrev')?.addEventListener('click', () => step(-1));
  byId('searchResultsList')?.addEventListener('click', event => {
    const item = (event.target as Element).closest<HTMLElement>('.search-result-item');
    if (item?.dataset.planIdx) openPlanHit(Number(item.dataset.planIdx));
    else if (item) openHit(Number(item.dataset.resIdx));
  });
}

function openFindReplace() {
  window.closeAllMenus?.();
  drawer.open();
  field('findInput')?.focus();
  field('findInput')?.select();
  // By chapters the author is first to type what she looks for: her letters would go to the question about the whole book.
  if (!isInChapterMode()) schedule(30);
}

let isAsking = false;

/** Only the whole book can be searched, so all of it has to be on the sheet. Without it there is no search. */
async function openWholeBook() {
  if (isAsking) return;
  isAsking = true;
  const isOpen = await window.TintenkateChapterMode!.leave();
  isAsking = false;
  if (!isOpen) return drawer.close();
  field('findInput')?.focus();
  schedule(0);
}

/** The caret stays behind the last hit, so that the next key replaces nothing. What the author has selected herself stays selected. */
function endSearch() {
  guard.cancel();
  searchSoon.cancel();
  CSS.highlights?.delete('search-hit');
  const view = sheetView();
  const hit = search?.visited[current];
  if (view && hit && view.state.selection.from === hit.from && view.state.selection.to === hit.to) {
    const { doc, selection, tr } = view.state;
    view.dispatch(tr.setSelection(window.EditorKit!.TextSelection.near(doc.resolve(selection.to), -1)));
  }
  view?.focus();
}

function schedule(delay: number) {
  guard.cancel();
  searchSoon.start(delay);
}

function chooseScope(pill: HTMLElement) {
  scope = pill.dataset.scope || 'all';
  for (const other of document.querySelectorAll('.scope-pill')) other.classList.toggle('active', other === pill);
  for (const id of manuscriptButtons) byId(id)!.hidden = !searchesManuscript();
  byId('searchPlansNote')!.hidden = searchesManuscript();
  schedule(0);
}

/** Searches anew and shows what was found; null when a newer search took over or there is nothing to search for. */
export async function runSearch(): Promise<Search | null> {
  searchSoon.cancel();
  const isWanted = guard.begin();
  const term = searchTerm();
  const asked = question();
  // The list of an unchanged question stays until the new one is there.
  const isRepeated = search?.question === asked;
  if (!isRepeated) {
    search = null;
    place = null;
    current = -1;
    CSS.highlights?.delete('search-hit');
  }
  if (!isTerm(term)) {
    show('0 Treffer', 'Suchbegriff eingeben – auch große Manuskripte werden schrittweise durchsucht.');
    return null;
  }
  if (isInChapterMode()) {
    void openWholeBook();
    return null;
  }
  if (!isRepeated) show('Suche läuft …', 'Suche läuft … Du kannst weitertippen.');
  const pattern = searchPattern(term, {
    caseSensitive: !!field('searchCaseSensitive')?.checked,
    wholeWord: !!field('searchWholeWord')?.checked,
  })!;
  const [found, plans] = await Promise.all([find(pattern, isWanted), findInPlans(pattern)]);
  if (!found || !isWanted()) return null;
  search = { ...found, plans, question: asked };
  drawResults(search, term, isRepeated);
  findPlace(search);
  return search;
}

/** Finds the shown hit again in what a repeated search has found. */
function findPlace({ doc, visited }: Search) {
  current = -1;
  if (!place || !doc) return;
  const from = followPlace(place.from, place.doc, doc);
  place = { ...place, doc, from: from ?? place.from };
  current = from === null ? -1 : visited.findIndex(hit => hit.from === from);
  CSS.highlights?.delete('search-hit');
  const view = sheetView();
  if (current < 0 || view?.state.doc !== doc) return;
  highlight(view, visited[current]!);
  markCurrent();
}

/** The author goes on from this position of the sheet's present text, whichever search ends next. */
export function goOnFrom(from: number) {
  const doc = sheetView()?.state.doc;
  if (doc) place = { question: question(), doc, from };
}

/** The hit behind the place where the author is; the first one when there is no such place or no hit behind it. */
function hitAhead({ visited }: Search): number {
  return Math.max(0, place ? visited.findIndex(({ from }) => from >= place!.from) : 0);
}

/** The hit that the author sees and may replace; the first one before any was shown. Null when it is gone from the text. */
export function hitToReplace({ visited }: Search): FoundHit | null {
  return visited[place ? current : 0] ?? null;
}

/** Shows the hit that follows the one that is gone. */
export const showHitAhead = (found: Search) => showHit(hitAhead(found), false);

async function find(pattern: RegExp, isWanted: () => boolean): Promise<Found | null> {
  if (!searchesManuscript()) return { doc: null, places: [], visited: [], chapters: 0, truncated: false };
  const view = sheetView();
  return view ? findHits(view.state.doc, pattern, isWanted) : findPlainHits(pattern);
}

async function findInPlans(pattern: RegExp): Promise<PlanHit[] | null> {
  const kinds = planKinds.filter(kind => scope === 'all' || scope === kind);
  try {
    return (kinds.length && (await window.searchPlans?.(pattern, kinds, MOST_HITS))) || [];
  } catch (error) {
    console.error('[Suche] Planung nicht durchsucht:', error);
    return null;
  }
}

const hint = (...text: string[]) => el('p', { class: 'tk-empty' }, ...text);

function show(count: string, message: string) {
  setText('findCountLabel', count);
  fill(byId('searchResultsList')!, hint(message));
}

function drawResults(found: Search, term: string, isRepeated: boolean) {
  const { places, chapters, truncated, plans } = found;
  const total = germanNumber(places.length);
  const inManuscript = truncated
    ? `Mindestens ${total} Treffer – bitte Suchbegriff eingrenzen`
    : !places.length
      ? '0 Treffer im Manuskript'
      : `${total} Treffer in ${counted(chapters, 'Kapitel', 'Kapiteln')}`;
  const count = searchesManuscript() ? inManuscript : countOf(plans ?? []);
  if (!places.length && plans?.length === 0) return show(count, `Keine Treffer für ${named(term)} gefunden.`);
  setText('findCountLabel', count);
  const rows = [...manuscriptItems(found), ...planItems(plans)].filter(row => row !== false);
  if (isRepeated) replaceChanged(byId('searchResultsList')!, rows);
  else void fillStepwise(byId('searchResultsList')!, rows);
}

/** An author who writes beside the list pays only for the hits that she has changed. */
function replaceChanged(list: HTMLElement, rows: readonly HTMLElement[]) {
  const before = [...list.children];
  for (const row of before.slice(rows.length)) row.remove();
  for (const [index, row] of rows.entries()) {
    const present = before[index];
    if (!present) list.append(row);
    else if (!present.isEqualNode(row)) present.replaceWith(row);
  }
}

async function fillStepwise(list: HTMLElement, rows: readonly HTMLElement[]) {
  for (const row of rows.slice(AT_ONCE)) row.hidden = true;
  fill(list, ...rows);
  for (let from = AT_ONCE; from < rows.length; from += AT_ONCE) {
    await yieldToBrowser();
    for (const row of rows.slice(from, from + AT_ONCE)) row.hidden = false;
  }
  // The author may have gone to a hit that could not be scrolled to yet.
  if (current >= AT_ONCE) markCurrent();
}

const countOf = ({ length }: PlanHit[]) => `${length === MOST_HITS ? 'Mindestens ' : ''}${germanNumber(length)} Treffer`;

function manuscriptItems({ places, visited, truncated }: Search) {
  const listed = visited.slice(0, LISTED);
  const more = places.length - listed.length;
  return [
    ...listed.map(({ chapter, snippet }, index) => resultItem('data-res-idx', index, `📖 ${chapter}`, snippet)),
    more > 0 &&
      hint(
        `${truncated ? 'Mindestens ' : ''}${germanNumber(more)} weitere Treffer. `,
        `Die Navigation zeigt die ersten ${MOST_VISITED} Treffer. Für weitere Fundstellen bitte Suchbegriff präzisieren.`,
      ),
  ];
}

function planItems(hits: PlanHit[] | null) {
  if (!hits) return [hint('Deine Planung ließ sich gerade nicht durchsuchen.')];
  return [
    searchesManuscript() && hits.length > 0 && el('h3', { class: 'tk-kicker search-plans-head' }, `${countOf(hits)} in deiner Planung`),
    ...hits
      .slice(0, LISTED)
      .map(({ entry, text, at, length }, index) => resultItem('data-plan-idx', index, entry, snippet(text, at, length))),
    hits.length > LISTED && hint(`Die ersten ${LISTED} werden angezeigt. Für weitere Fundstellen bitte Suchbegriff präzisieren.`),
  ];
}

function resultItem(attribute: string, index: number, place: string, { before, match, after }: Snippet) {
  return el(
    'button',
    { type: 'button', class: 'search-result-item tk-hit', [attribute]: index },
    el('span', { class: 'tk-meta' }, el('b', {}, place), el('span', {}, `Treffer ${index + 1}`)),
    el('span', { class: 'tk-quote' }, before, el('mark', { class: 'search-highlight' }, match), after),
  );
}

/** The hits for what stands in the fields now, searched anew when field or text have changed. Without a term it asks for one. */
export async function currentSearch(): Promise<Search | null> {
  if (isTerm(searchTerm())) return isUpToDate(search) ? search : runSearch();
  askToFill(field('findInput')!, 'Bitte gib einen Suchbegriff ein.');
  return null;
}

function isUpToDate(candidate: Search | null): candidate is Search {
  return !!candidate && candidate.question === question() && candidate.doc === (sheetView()?.state.doc ?? null);
}

async function step(direction: 1 | -1) {
  const found = await currentSearch();
  const count = found?.visited.length;
  if (!count) return;
  const next = current < 0 ? hitAhead(found) - (direction < 0 ? 1 : 0) : current + direction;
  // The keyboard stays in the drawer: the next Enter shall search on, not replace the hit in the text.
  showHit((next + count) % count, false);
}

function openPlanHit(index: number) {
  drawer.close();
  void search?.plans?.[index]?.open();
}

/** Opens a hit of the list, also when the text has changed since it was drawn. One that is gone leaves the fresh list open. */
async function openHit(index: number) {
  const hit = search?.visited[index];
  if (!hit) return;
  if (!isUpToDate(search)) {
    notePlace(search!, hit);
    if (!(await runSearch()) || current < 0) return;
    index = current;
  }
  drawer.close();
  showHit(index, true);
}

function notePlace({ question, doc }: Search, { from }: FoundHit) {
  place = doc && { question, doc, from };
}

/** Selects a hit in the text. When the text has changed since, it searches again instead. */
function showHit(index: number, focus: boolean) {
  const hit = search?.visited[index];
  if (!hit) return;
  const view = sheetView();
  if (!isUpToDate(search) || (!view && !showPlainHit(hit, hit.snippet.match))) return schedule(0);
  current = index;
  notePlace(search, hit);
  if (view) {
    showPosition(view, hit.from, { to: hit.to, block: 'center', focus });
    if (!focus) highlight(view, hit);
  }
  markCurrent();
}

/** Marks the shown hit in the list. */
function markCurrent() {
  for (const item of document.querySelectorAll<HTMLElement>('.search-result-item')) {
    const isCurrent = Number(item.dataset.resIdx) === current;
    item.classList.toggle('is-current', isCurrent);
    if (isCurrent) item.scrollIntoView({ block: 'nearest' });
  }
}

/** A selection is drawn only where the keyboard is, so the hit gets a colour of its own, without touching the text. */
function highlight(view: EditorView, { from, to }: FoundHit) {
  const range = document.createRange();
  const start = view.domAtPos(from, 1);
  const end = view.domAtPos(to, -1);
  range.setStart(start.node, start.offset);
  range.setEnd(end.node, end.offset);
  CSS.highlights?.set('search-hit', new Highlight(range));
}
