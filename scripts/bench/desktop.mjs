// Figures that need the host: the desktop program itself, with data of its own and a browser that shows no window.
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { chromium } from '@playwright/test';
import { chromiumPath } from '../chromium.mjs';
import { root } from '../setup.mjs';
import { benchFolder, choosePath, closeLater, inStudio, median, openNovel, viewport, whenLive } from './places.mjs';
import { openBareEditor, prepareSheet, switchToolsOn, timePerKey } from './typing.mjs';

/** Types and saves in a book of a million characters on one sheet, each for as long as it takes the second copy to write that book. */
export async function measureSecondCopy() {
  const bareKey = await inStudio(async studio => {
    await openNovel(studio);
    const bare = await openBareEditor(studio);
    const times = [await timePerKey(bare), await timePerKey(bare), await timePerKey(bare)];
    await studio.context().browser().close();
    return median(times);
  });
  const { page, data } = await startProgram();
  await switchToolsOn(page);
  await openNovel(page, { whole: true });
  await prepareSheet(page);

  const copiedAt = () => Math.max(...['a', 'b'].map(slot => changedAt(path.join(data, `zweite-kopie/verzeichnis-${slot}.json`))));
  /** Changes the book and lets a round begin soon, as every deletion does. The answer tells whether that round is still to end. */
  const beginRound = async () => {
    await page.evaluate(changeAndSave);
    const before = copiedAt();
    await page.evaluate(() => window.dbDelete('messung.text'));
    return () => copiedAt() === before;
  };

  const key = await timePerKey(page, await beginRound());
  const longest = [];
  for (let round = 0; round < 3; round++) {
    const isCopying = await beginRound();
    const blocks = [];
    while (isCopying()) blocks.push(await page.evaluate(changeAndSave));
    longest.push(Math.max(...blocks));
  }
  return [
    { name: 'Tastendruck während der zweiten Kopie gegen den bloßen Editor', value: key / bareKey, limit: 1, unit: '×' },
    { name: 'Fenster steht: ganzes Buch speichern während der zweiten Kopie', value: median(longest), limit: 50, unit: 'ms' },
  ];
}

const changedAt = file => statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0;

/** In the page: gives the longest block during a save and the half second after it. */
async function changeAndSave() {
  const { longestBlock } = await import('/bench.js');
  const pause = time => new Promise(resolve => setTimeout(resolve, time));
  const { view } = window.EditorBridge.getEditor();
  view.dispatch(view.state.tr.insertText('neu '));
  // The save alone is measured, not the drawing of the change.
  await new Promise(requestAnimationFrame);
  await pause(200);
  return longestBlock(async () => {
    if (!(await window.saveLocal())) throw new Error('Nicht gespeichert.');
    await pause(500);
  });
}

/**
 * In the place of the speech runtime, which is a large download: like it, this blocks its thread while it computes. Its sound is
 * short, because carrying that to the page comes after the computing.
 */
const busyRuntime = `exports.env = {};
exports.pipeline = async () => async () => {
  for (const end = Date.now() + 1000; Date.now() < end; );
  return { audio: new Float32Array(160) };
};`;

/** Asks the host for a file again and again while its voice computes. */
export async function measureHostAnswers() {
  const { page, data, program } = await startProgram();
  const runtime = path.join(data, 'speech-runtime');
  const lock = readFileSync(path.join(program, 'speech-runtime/package-lock.json'));
  mkdirSync(path.join(runtime, 'node_modules/@huggingface/transformers'), { recursive: true });
  writeFileSync(path.join(runtime, 'node_modules/@huggingface/transformers/index.js'), busyRuntime);
  writeFileSync(path.join(runtime, 'installed'), `${process.platform} ${process.arch} ${createHash('sha256').update(lock).digest('hex')}`);
  const longest = [];
  for (let round = 0; round < 5; round++) longest.push(await page.evaluate(slowestAnswer));
  return [{ name: 'Langsamste Antwort des Hosts, während ein Modell rechnet', value: median(longest), limit: 50, unit: 'ms' }];
}

async function slowestAnswer() {
  let voiced;
  let slowest = 0;
  window.desktopAudio.synthesizeText('Der Nebel kam.').then(
    answer => (voiced = answer),
    error => (voiced = { error: error.message }),
  );
  while (!voiced) {
    const start = performance.now();
    await window.desktopAPI.readStartseite();
    slowest = Math.max(slowest, performance.now() - start);
  }
  if (!voiced.ok) throw new Error(voiced.error);
  return slowest;
}

async function startProgram() {
  if (process.platform === 'win32') throw new Error('Diese Messung läuft nur unter Linux und macOS.');
  const folder = mkdtempSync(path.join(tmpdir(), 'tintenkate-messung-'));
  closeLater(() => rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));
  const program = path.join(folder, 'programm');
  const data = path.join(folder, process.platform === 'darwin' ? 'Library/Application Support/Die Tintenkate' : 'die-tintenkate');
  for (const source of [path.join(root, 'dist'), benchFolder]) cpSync(source, program, { recursive: true });
  // The host speaks with its browser through a pipe; the bench needs a way in of its own.
  const browser = path.join(folder, 'browser');
  writeFileSync(browser, '#!/bin/sh\nexec "$REAL_BROWSER" --headless --mute-audio --remote-debugging-port=0 "$@"\n', { mode: 0o755 });
  const env = { ...process.env, HOME: folder, XDG_CONFIG_HOME: folder, TINTENKATE_CHROMIUM: browser, REAL_BROWSER: chromiumPath() };
  const host = spawn(process.execPath, [path.join(program, 'host.mjs')], { env, stdio: 'ignore' });
  const ended = once(host, 'exit');
  closeLater(async () => {
    host.kill();
    await Promise.race([ended, pause(20_000, null, { ref: false })]);
    host.kill('SIGKILL');
  });

  const portFile = path.join(data, 'browser/DevToolsActivePort');
  const address = () => `http://127.0.0.1:${readFileSync(portFile, 'utf8').split('\n')[0]}`;
  // Joining before the host has finished would disturb it; its last deed is the frame that watches for the close button.
  while (!existsSync(portFile) || !(await (await fetch(`${address()}/json/list`)).text()).includes('schliessen.invalid')) {
    if (host.exitCode !== null || host.signalCode) throw new Error('Das Programm ist nicht gestartet.');
    await pause(100);
  }
  const [context] = (await chromium.connectOverCDP(address())).contexts();
  const page = context.pages().find(page => page.url() === 'http://localhost/');
  page.on('dialog', () => {}); // the host answers them
  await page.setViewportSize(viewport);
  await whenLive(page);
  await page.evaluate(choosePath);
  // It may have asked already.
  await page.keyboard.press('Escape');
  return { page, data, program };
}
