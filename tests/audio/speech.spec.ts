// Voice and dictation through the real runtime, with tiny models from a hub on loopback.
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from '@playwright/test';
import { unzipSync } from 'fflate';
import { Desktop, until } from '../support/desktop';
import { openWork } from '../support/library';
import { fileAsMicrophone, speakInto } from '../support/microphone';
import { startHub } from '../support/speech-models';
import { equipForSpeech, provideSpeechRuntime } from '../support/speech-runtime';
import { expect, letTimePass, test } from '../support/studio';

let desktop: Desktop;
let hub: Awaited<ReturnType<typeof startHub>>;

test.describe.configure({ mode: 'default', timeout: 180_000 });

test.beforeAll(async () => {
  test.setTimeout(600_000);
  await provideSpeechRuntime();
});

test.beforeEach(async () => {
  [desktop, hub] = await Promise.all([Desktop.open(), startHub('Die Möwe flog über den Deich.')]);
  equipForSpeech(desktop, hub);
});

test.afterEach(() => Promise.all([desktop.close(), hub.close()]));

async function openAudioPanel(html: string) {
  const program = desktop.startProgram();
  const page = await desktop.page();
  await page.waitForFunction(() => window.TintenkateSession?.mayCapture());
  await openWork(page, 'buch', html);
  await page.click('#audioNavBtn');
  return { program, page };
}

async function closeNotice(page: Page, text: string | RegExp) {
  await expect(page.locator('#uAlertMessage:visible')).toContainText(text);
  await page.click('#uAlertOkBtn');
}

/** The process ids of the host's dictation workers. */
const dictationWorkers = (host: number) =>
  desktop.run('pgrep', '-P', String(host), '-f', 'dictation-worker').split('\n').filter(Boolean).map(Number);

test('spoken sentences reach the manuscript, also after no network, a refused microphone and a killed worker', async () => {
  const speech = path.join(desktop.folder, 'sprache.wav');
  speakInto(speech, 'Die Möwe flog über den Deich.', 'Dann wurde es Abend über dem Meer.');
  desktop.useBrowserSwitches(...fileAsMicrophone(speech));
  const { program, page } = await openAudioPanel('<h1>Am Deich</h1><p>Anfang.</p>');
  const status = page.locator('#ktDictationStatus');
  const dictated = page.locator('#pagesStack p', { hasText: 'Die Möwe flog über den Deich.' });
  const agreeToDownload = async () => {
    await expect(page.locator('#nativeBox')).toContainText('(Genau (small, ca. 250 MB))');
    await page.locator('#nativeBox').getByRole('button', { name: 'OK' }).click();
  };
  await expect(status).toContainText('Modell noch nicht geladen');

  hub.reachable = false;
  await page.click('#audioDictateBtn');
  await agreeToDownload();
  await closeNotice(page, 'Für den einmaligen Download wird Internet benötigt. (Der Download ist fehlgeschlagen.');

  hub.reachable = true;
  const browser = await page.context().browser()!.newBrowserCDPSession();
  const microphone = (setting: 'denied' | 'granted') =>
    browser.send('Browser.setPermission', { origin: 'http://localhost', permission: { name: 'microphone' }, setting });
  await microphone('denied');
  await page.click('#audioDictateBtn');
  await agreeToDownload();
  await closeNotice(page, 'Mikrofonzugriff verweigert.');
  await expect(page.locator('#audioDictateStatusPill')).toHaveText('Aus');

  // A stopped worker holds the first sentence until it is killed. Its successor finds the model without a network.
  await microphone('granted');
  hub.reachable = false;
  await page.keyboard.press('Control+d');
  await expect(status).toHaveText('🎙️ Ich höre zu …');
  const [worker] = dictationWorkers(program.child.pid!);
  process.kill(worker!, 'SIGSTOP');
  await expect(status).toHaveText('✍️ Erkenne Sprache …');
  await page.click('#audioDictateBtn');
  await expect(status).toHaveText('✍️ Erkenne letzten Satz …');
  await letTimePass(page, 1100); // the microphone has handed over its last block
  expect(await page.evaluate(() => window.desktopSystem!.getHardwareInfo())).toHaveProperty('ram');
  process.kill(worker!, 'SIGKILL');
  await until(() => program.output().includes('Der Spracherkennungs-Prozess wurde unerwartet beendet (Code null, Signal SIGKILL).'));
  await expect(status).toContainText('❌ Der Spracherkennungs-Prozess wurde unerwartet beendet');

  const before = await dictated.count();
  await page.click('#audioDictateBtn');
  await expect.poll(() => dictated.count()).toBeGreaterThanOrEqual(before + 2);
  await page.click('#audioDictateBtn');
  await expect(status).toHaveText('✓ Modell lokal vorhanden – bereit für Offline-Diktat.');

  const [successor] = dictationWorkers(program.child.pid!);
  expect(await desktop.closeProgram(program)).toBe(0);
  await until(() => !existsSync(`/proc/${successor}/fd/0`));
});

test('a book in chapter mode becomes an archive that sox can play, also after a damaged download and a place that can’t be written', async () => {
  const { program, page } = await openAudioPanel(
    '<p>„…“</p><h1>Über 1913?</h1><p>Er ging.</p><div class="scene-divider">Zier</div><h1>Ende</h1><p>„Ja.“</p>',
  );
  expect(await page.evaluate(() => window.TintenkateChapterMode!.enter(1))).toBe(true);
  const exportBook = () => page.click('#exportOfflineAudiobookBtn');

  hub.reachable = false;
  await exportBook();
  await closeNotice(page, 'Kapitel 1: Der Download ist fehlgeschlagen.');

  hub.reachable = true;
  const model = path.join(desktop.data, 'speech-model-cache/Xenova/mms-tts-deu');
  mkdirSync(path.join(model, 'onnx'), { recursive: true });
  writeFileSync(path.join(model, 'onnx/model.onnx'), 'Hier steht kein Modell.');
  writeFileSync(path.join(model, 'onnx/model.onnx.tmp.1.abc'), 'Ein halber Download');
  await exportBook();
  await closeNotice(page, 'Eine Datei des Sprachmodells war beschädigt.');

  const folder = path.join(desktop.folder, 'Hörbücher');
  const file = path.join(folder, 'Buch.zip');
  desktop.replaceProgram('zenity', `[ "$1" = --version ] || printf '%s\\n' '${file}'`);
  await exportBook();
  await expect(page.locator('#uConfirmMessage:visible')).toContainText('noch nicht gespeichert');
  mkdirSync(folder);
  await page.click('#uConfirmCancelBtn');
  await expect(page.locator('#uAlertTitle:visible')).toHaveText('Hörbuch fertig');
  await expect(page.locator('#manuscriptLoadingOverlayV56')).toBeVisible();
  await closeNotice(page, '2 WAV-Dateien wurden erstellt');
  await expect(page.locator('#manuscriptLoadingOverlayV56')).toBeHidden();
  expect(readdirSync(path.join(model, 'onnx'))).toEqual(['model.onnx']);

  // The tiny voice hums 160 samples for every letter, and as many around each.
  const samplesOf = (spoken: string) => (2 * spoken.length + 1) * 160;
  const silence = 16_000 * (1.5 + 0.8);
  const played = Object.entries(unzipSync(readFileSync(file))).map(([name, wav]) => {
    const raw = execFileSync('sox', ['-t', 'wav', '-', '-t', 's16', '-r', '16000', '-c', '1', '-'], { input: wav });
    return [name, raw.length / 2];
  });
  expect(played).toEqual([
    ['01_Über 1913_.wav', samplesOf('über neunzehnhundertdreizehn') + samplesOf('er ging') + silence],
    ['02_Ende.wav', samplesOf('ende') + samplesOf('ja') + silence],
  ]);
  expect(await desktop.closeProgram(program)).toBe(0);
});
