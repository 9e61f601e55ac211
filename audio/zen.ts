import { keepingPlace } from '../core/editor/published';
import { Debounce } from '../lib/async/clock';
import { oncePerFrame } from '../lib/async/once-per-frame';
import { textOr, writeText } from '../lib/store/key-value';
import { studioKeys } from '../lib/store/stored-keys';
import { germanNumber, inWords } from '../lib/text';
import { byId, hide, setText, show } from '../lib/ui/dom';
import { toggleFullscreen } from '../lib/ui/fullscreen';
import { countDocument, countWords } from '../shell/published';
import { focusSheet, showWritingView, writingEditor } from './views';
import { stageBackground, zenMood } from './zen-moods';

const SMALLEST = 60;
const LARGEST = 200;

let zoom = 100;

const panel = () => byId('zen')!;
const isOpen = () => panel().classList.contains('active');

/** Zen mode: the same sheet and the same editor with nothing around them. */
export function installZen() {
  window.tintenkateCloseZenMode = closeZenMode;
  zoom = Number.parseInt(textOr(studioKeys.zenZoom.name, ''), 10) || 100;
  const onClick = (id: string, action: () => void) => byId(id)?.addEventListener('click', action);
  onClick('topbarZenBtn', openZenMode);
  onClick('zenBtn', openZenMode);
  onClick('closeZen', closeZenMode);
  onClick('zenZoomOutBtn', () => changeZoom(-10));
  onClick('zenZoomInBtn', () => changeZoom(10));
  onClick('zenFullscreenToggleBtn', () => toggleFullscreen().catch(() => {}));
  for (const swatch of swatches()) swatch.addEventListener('click', () => applyMood(swatch.dataset.zenbg));
  document.addEventListener('fullscreenchange', showFullscreen);
  const countSoon = oncePerFrame(updateCounter);
  const countLater = new Debounce(updateCounter);
  byId('pagesStack')?.addEventListener('input', () => {
    if (!isOpen()) return;
    if (window.isLongManuscript?.()) countLater.start(800);
    else countSoon();
  });
}

function openZenMode() {
  const zen = panel();
  showWritingView({ focus: false });
  applyMood(textOr(studioKeys.zenMood.name, ''));
  keepingPlace(() => {
    document.body.classList.add('zen-live-mode');
    show(zen);
    zen.classList.add('active');
    applyZoom();
  });
  showFullscreen();
  updateCounter();
  focusSheet();
  tellSizes();
}

async function closeZenMode(): Promise<false | undefined> {
  if (!isOpen()) return undefined;
  if (!(await save())) {
    window.saveErrorNotice?.('Zen-Modus bleibt offen: Manuskript konnte nicht sicher gespeichert werden.');
    return false;
  }
  // Two requests may have waited for the same save.
  if (!isOpen()) return undefined;
  if (document.fullscreenElement) document.exitFullscreen().catch(() => {});
  keepingPlace(() => {
    document.body.classList.remove('zen-live-mode');
    panel().classList.remove('active');
    hide(panel());
  });
  showWritingView();
  tellSizes();
  return undefined;
}

async function save(): Promise<boolean> {
  // A book that could not be opened has left nothing on the sheet that could be lost.
  if (!window.TintenkateSession?.workId) return true;
  try {
    return (await window.saveLocal?.()) === true;
  } catch (error) {
    console.error('[Tintenkate] Zen-Speichern fehlgeschlagen:', error);
    return false;
  }
}

const tellSizes = () => window.dispatchEvent(new Event('resize'));

const swatches = () => document.querySelectorAll<HTMLElement>('.zen-bg-swatch');

function applyMood(name: string | null | undefined) {
  const zen = panel();
  const mood = zenMood(name);
  zen.dataset.bg = mood;
  for (const element of [document.body, document.documentElement]) {
    element.dataset.zenBg = mood;
    element.style.setProperty('--zen-stage-bg', stageBackground(mood));
  }
  for (const swatch of swatches()) swatch.classList.toggle('active', swatch.dataset.zenbg === mood);
  writeText(studioKeys.zenMood.name, mood);
}

function changeZoom(by: number) {
  zoom = Math.min(LARGEST, Math.max(SMALLEST, zoom + by));
  writeText(studioKeys.zenZoom.name, String(zoom));
  keepingPlace(applyZoom);
}

function applyZoom() {
  document.documentElement.style.setProperty('--zen-paper-zoom', (zoom / 100).toFixed(2));
  setText('zenZoomLabel', `${zoom}%`);
}

function updateCounter() {
  const doc = window.EditorBridge?.getEditor()?.state.doc;
  const text = doc ? null : writingEditor()?.textContent;
  if (text === undefined) return;
  const { words, chars } = doc ? countDocument(doc) : { words: countWords(text), chars: text!.length };
  setText('zenStats', `${inWords(words)} · ${germanNumber(chars)} Zeichen`);
}

function showFullscreen() {
  const on = !!document.fullscreenElement;
  const button = byId('zenFullscreenToggleBtn')!;
  button.textContent = on ? '🗗' : '⛶';
  button.title = on ? 'Vollbild beenden' : 'Vollbild aktivieren';
  button.classList.toggle('active', on);
}
