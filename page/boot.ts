import { starts as ai } from '../ai/start';
import { starts as analysis } from '../analysis/start';
import { starts as audio } from '../audio/start';
import { starts as chapters } from '../chapters/start';
import { starts as editor } from '../core/editor/start';
import { starts as model } from '../core/model/start';
import { starts as cover } from '../cover/start';
import { starts as frame } from '../frame/start';
import { starts as host, openSecondCopy } from '../host/page/start';
import { starts as io } from '../io/start';
import { openKeyJournal } from '../lib/store/key-journal';
import { starts as planning } from '../planning/start';
import { starts as preview } from '../preview/start';
import { starts as review } from '../review/start';
import { starts as shell } from '../shell/start';
import { starts as typesetting } from '../typesetting/start';
import { keepEarlyKeys, starts as works } from '../works/start';
import { becomeOnlyWindow } from './one-window';
import { settleInBrowser, tellRefusal } from './ordinary-browser';
import { startAll, startOrder } from './start-order';

const rooms = {
  model,
  editor,
  frame,
  works,
  chapters,
  typesetting,
  preview,
  io,
  ai,
  analysis,
  review,
  planning,
  shell,
  cover,
  audio,
  host,
};

/** Saves the sheet, if it holds text. */
async function letGo(): Promise<boolean> {
  await window.TintenkateSession?.whenFree();
  return !window.TintenkateSession?.workId || (await window.saveLocal?.()) === true;
}

/** Throws where the browser forbids its stores. */
function requireStores() {
  void localStorage.length;
}

async function boot() {
  keepEarlyKeys();
  try {
    requireStores();
    await becomeOnlyWindow(letGo);
  } catch (error) {
    console.error('[Tintenkate] Der Browser verweigert seinen Speicher:', error);
    await tellRefusal();
  }
  await settleInBrowser();
  // Every room reads its settings while it starts, so what a crash has taken of them has to be back by then.
  // The journal goes on from where the second copy ends.
  await openKeyJournal(await openSecondCopy());
  startAll(startOrder, Object.assign({}, ...Object.values(rooms)));
  document.documentElement.dataset.started = 'true';
}

void boot();
