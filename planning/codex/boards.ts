import { studioKeys } from '../../lib/store/stored-keys';
import { onClick, part, tell } from '../controls';
import { Dock } from '../dock';
import type { CodexData } from '../published';
import { onWorkLeft } from '../shown-work';
import { Board, type Card } from './board';
import { codex } from './codex-data';
import { characterForm, worldForm } from './entries';
import { connect, handleRelationClick } from './relations';

let boards: Board[] = [];
let isConnectingMode = false;
let connectModeFirstObj: Card | null = null;

/** Draws the board in the panel and the one in the dock. */
export function renderAllBoards(data: CodexData = codex.read()) {
  for (const board of boards) board.draw(data, connectModeFirstObj?.id);
}

function setConnectMode(isOn: boolean, first: Card | null = null) {
  isConnectingMode = isOn;
  connectModeFirstObj = first;
  const choosing = first ? `🔗 1: ${first.name} (Wähle 2. Objekt / Abbrechen)` : '✕ Verbinden abbrechen (Wähle 1. Objekt)';
  for (const button of [part('connectCharsBtn'), part('pinnedConnectCharsBtn')]) {
    button.textContent = isOn ? choosing : '🔗 2 Objekte auf dem Brett verbinden';
    button.classList.toggle('tk-danger', isOn);
  }
  for (const { surface } of boards) surface.classList.toggle('is-connecting', isOn);
  renderAllBoards();
}

function toggleConnectMode() {
  const { chars, worldEntities } = codex.read();
  if (isConnectingMode || chars.length + worldEntities.length >= 2) setConnectMode(!isConnectingMode);
  else void tell('Objekte fehlen', 'Lege zuerst mindestens 2 Objekte an, um sie zu verbinden.', 'ℹ️', 'DENKBRETT');
}

async function handleConnectClick(card: Card) {
  if (!connectModeFirstObj) return setConnectMode(true, card);
  if (connectModeFirstObj.id === card.id)
    return tell('Ungültig', 'Ein Objekt kann nicht mit sich selbst verbunden werden.', '⚠️', 'DENKBRETT');
  await connect(connectModeFirstObj, card);
  setConnectMode(false);
}

function clickCard(card: Card) {
  if (isConnectingMode) void handleConnectClick(card);
  else (card.kind === 'char' ? characterForm : worldForm).open(card.id);
}

function moveCard({ id, kind }: Card, to: Pick<Card, 'x' | 'y'>) {
  return codex.change(({ chars, worldEntities }) => {
    const object = (kind === 'char' ? chars : worldEntities).find(each => each.id === id);
    if (object) Object.assign(object, to);
  });
}

export function installBoards() {
  boards = ['denkbrettBoard', 'pinnedDenkbrettBoard'].map(
    id => new Board(part(id), { clickCard, moveCard, clickLine: relation => void (isConnectingMode || handleRelationClick(relation)) }),
  );
  const dock = new Dock(part('pinnedDenkbrettDock'), {
    key: studioKeys.boardDock.name,
    top: 180,
    highest: 140,
  });
  const toggleDock = () => dock.toggle(renderAllBoards);
  onClick({
    connectCharsBtn: toggleConnectMode,
    pinnedConnectCharsBtn: toggleConnectMode,
    pinDenkbrettBtn: toggleDock,
    unpinDenkbrettBtn: toggleDock,
  });
  // Whatever hid a board, it has a size again when it is back.
  const sizes = new ResizeObserver(() => renderAllBoards());
  for (const { surface } of boards) sizes.observe(surface);
  codex.onChange(({ chars, worldEntities }) => {
    const firstId = connectModeFirstObj?.id;
    if (firstId && ![...chars, ...worldEntities].some(({ id }) => id === firstId)) setConnectMode(true);
  });
  onWorkLeft(() => {
    for (const board of boards) board.clear();
    setConnectMode(false);
  });
}
