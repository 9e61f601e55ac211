import { oncePerFrame } from '../../lib/async/once-per-frame';
import { wireHelp } from '../../lib/ui/modal';
import { tabs } from '../../lib/ui/tabs';
import { part } from '../controls';
import { onWorkShown } from '../shown-work';
import { installBoards, renderAllBoards } from './boards';
import { codex } from './codex-data';
import { installCodexTools, updateVerhoerDropdown } from './codex-tools';
import { installEntries } from './entries';
import { installWorldList, renderWorldEntitiesList } from './world-list';

let offeredCharacters = '';

function draw() {
  const data = codex.read();
  renderAllBoards(data);
  renderWorldEntitiesList(data);
  // Moving a card must not take away whom the author is questioning.
  const characters = JSON.stringify(data.chars.map(({ id, name }) => [id, name]));
  if (characters !== offeredCharacters) updateVerhoerDropdown(data);
  offeredCharacters = characters;
}

function loadCodexData() {
  offeredCharacters = '';
  draw();
}

/** Brings the codex panel to life. */
export function install() {
  installEntries();
  installBoards();
  installWorldList();
  installCodexTools();
  wireHelp('openCodexHelpBtn', 'codexHelpModal');
  tabs(part('codexSidePanel').querySelector<HTMLElement>('.tk-tabs')!, {
    attribute: 'data-codexmode',
    panel: mode => part(mode === 'board' ? 'denkbrettContainer' : 'worldEncycContainer'),
  });
  codex.onChange(oncePerFrame(draw));
  onWorkShown(loadCodexData);
  loadCodexData();
}
