// One book through every room of the real window, by mouse and keys alone. Only models, microphone and file dialog are stand-ins.
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from '@playwright/test';
import { strFromU8, unzipSync } from 'fflate';
import { Desktop } from '../support/desktop';
import { fileAsMicrophone, speakInto } from '../support/microphone';
import { ModelServer } from '../support/model-server';
import { startHub } from '../support/speech-models';
import { equipForSpeech, provideSpeechRuntime } from '../support/speech-runtime';
import { expect, reachModelServer, test } from '../support/studio';

const title = 'Das Licht am Siel';
const author = 'Frauke Tammen';
const typed = 'Ilse stellte die Funzel ins Fenster. Sie wusste, das niemand kam.';
const parked = 'Der Pegel stand bei drei Metern.';
const generated = 'An diesem Abend aber klopfte jemand.';
const dictated = 'Die Möwe flog über den Deich.';
const comment = 'Sagt man das an der Küste?';

let first: Desktop;
let second: Desktop;
let models: ModelServer;
let hub: Awaited<ReturnType<typeof startHub>>;
let page: Page;

test.beforeAll(async () => {
  test.setTimeout(600_000);
  await provideSpeechRuntime();
  [first, second, models, hub] = await Promise.all([Desktop.open(), Desktop.open(), new ModelServer().start(), startHub(dictated)]);
});

test.afterAll(() => Promise.all([first.close(), second.close(), models.stop(), hub.close()]));

const sheet = () => page.locator('#pagesStack .page-editor');
const shelf = (name: string) => path.join(first.folder, 'heim', name);

/** Starts the program and waits for the work that greets a new author. */
async function enter(desktop: Desktop) {
  const program = desktop.startProgram();
  page = await desktop.page();
  page.setDefaultTimeout(60_000);
  await expect(sheet()).toContainText('Willkommen');
  return program;
}

/** Waits for a notice or a question that says this, and agrees. */
async function agree(text: string) {
  await page.locator('#nativeBox, #universalAlertModal:visible').filter({ hasText: text }).getByRole('button').last().click();
}

async function answer(text: string) {
  await expect(page.locator('#uPromptInput')).toBeFocused();
  await page.keyboard.type(`${text}\n`);
}

async function fromFileMenu(entry: string) {
  await page.click('#fileMenuBtn');
  await page.click(entry);
}

const followRoadmap = (step: string) => page.click(`[data-jump=${step}]:visible`);

/** Selects a paragraph of one line. */
async function select(text: string) {
  await sheet().getByText(text).click();
  await page.keyboard.press('End');
  await page.keyboard.press('Shift+Home');
}

/** The file that the author gets by these steps. */
async function saved(name: string, steps: () => Promise<unknown>): Promise<Buffer> {
  first.willChoose(shelf(name));
  await steps();
  await expect.poll(() => existsSync(shelf(name))).toBe(true);
  return readFileSync(shelf(name));
}

const read = (program: string, words: string[], input: Uint8Array) => execFileSync(program, words, { input, maxBuffer: 1e9 });

function expectWholeBook(text: string) {
  // An initial stands apart from its word, and a line may end anywhere.
  const letters = (text: string) => text.replace(/<[^>]*>|[\s\-‐­]/g, '');
  for (const part of [title, author, typed.slice(1), generated.slice(1), dictated]) expect(letters(text)).toContain(letters(part));
  for (const part of [parked, comment]) expect(letters(text)).not.toContain(letters(part));
}

test('a book goes from the idea to the shelf, and from its backup to another machine with all that belongs to it', async () => {
  test.setTimeout(480_000);
  const speech = path.join(first.folder, 'sprache.wav');
  speakInto(speech, dictated);
  first.useBrowserSwitches(...fileAsMicrophone(speech));
  equipForSpeech(first, hub);
  const program = await enter(first);
  await reachModelServer(page.context(), models);

  await test.step('choose a path and a model, and begin the book', async () => {
    await page.click('#systemNavBtn');
    await expect(page.getByText('Aufgaben ohne erreichbares Modell nutzen jetzt')).toBeVisible();
    await page.click('#worksNavBtn');
    await page.click('#wrLauncherBtn');
    await page.click('[data-path=new]');
    await page.click('#wrCloseRoadmap');
    await page.click('#createNewWorkBtn');
    await page.fill('#newWorkTitleInput', title);
    await page.keyboard.press('Enter');
    await expect(sheet()).toContainText(title);
    await expect(sheet()).toBeFocused();
    await page.keyboard.type(`${typed}\n${parked}`);
  });

  await test.step('plan', async () => {
    await followRoadmap('codex');
    await page.click('#addCharacterBtn');
    await answer('Ilse Harmsen');
    await page.fill('#editCharJob', 'Sielwärterin');
    await page.click('#closeCharModalBtn');
    await followRoadmap('drama');
    await page.click('#addStorycardBtn');
    await page.fill('#scInputTitle', 'Die Fremde');
    await page.click('#confirmStorycardBtn');
    await expect(page.locator('#storycardsList').getByText('Die Fremde')).toBeInViewport();
  });

  await test.step('ask the assistants', async () => {
    await followRoadmap('novel');
    await page.fill('#novelIdea', 'Eine Fremde steht vor der Tür.');
    models.answer(`--- Kapitel 1 ---\n\n${generated}`, 'Lass die Fremde länger warten.');
    await page.click('#generateChapterBtn');
    await page.click('#btnInsertNovelPreview');
    await agree('Kapitel angehängt');
    await followRoadmap('coach');
    await page.click('#coachLektorBtn');
    await expect(page.locator('#coachPanelCard')).toContainText('Lass die Fremde länger warten.');
    expect(models.chats.at(-1)!.prompt).toContain(generated);
  });

  await test.step('dictate', async () => {
    await page.click('#audioNavBtn');
    await page.click('#audioDictateBtn');
    await agree('Jetzt herunterladen?');
    await expect(sheet()).toContainText(dictated);
    await page.keyboard.press('Control+d');
    await expect(page.locator('#ktDictationStatus')).toContainText('bereit für Offline-Diktat');
  });

  await test.step('comment and park', async () => {
    await select(dictated);
    await page.click('#btnFloatingAddComment');
    await answer(comment);
    await expect(page.locator('.comment-card-item')).toContainText(comment);
    await select(parked);
    await page.click('#btnFloatingParkText');
    await expect(sheet()).not.toContainText(parked);
    await page.click('#kofferraumDrawerCloseBtn');
  });

  await test.step('save a version, revise, and go back', async () => {
    await page.click('#snapshotBtn');
    await answer('Vor dem Lektorat');
    await agree('erfolgreich gesichert');
    await page.click('#lektorNavBtn');
    models.answer(JSON.stringify({ changes: [{ original: 'wusste, das', correction: 'wusste, dass', type: 'fehler' }] }));
    await page.click('#checkDudenBtn');
    await agree('KI-Korrektur starten?');
    await page.getByText('Nur Fehler auswählen').click();
    await page.click('#applyDudenSelectedBtn');
    await agree('ins Manuskript übernehmen?');
    await agree('übernommen');
    await page.click('#closeDramaModalBtn');
    await expect(sheet()).toContainText('wusste, dass niemand');

    await fromFileMenu('#menuOpenVersions');
    await expect(page.locator('#diffContentBox :is(del,ins)')).toHaveText(['das', 'dass']);
    await page.click('#btnRestoreFullVersion');
    await agree('zurücksetzen?');
    await agree('erfolgreich auf den Stand');
    await expect(sheet()).toContainText(typed);
    await expect(sheet()).toBeFocused();
  });

  await test.step('set the book and make its cover', async () => {
    await page.click('[data-ribbon-tab=insert]');
    await page.click('#openTiteleiModalBtn');
    await page.fill('#titeleiAuthorInput', author);
    await page.click('#btnInsertTiteleiConfirm');
    await agree('Titelei und Impressum wurden eingefügt');
    await page.click('[data-ribbon-tab=layout]');
    await page.click('[data-tpl=kdp]');
    await agree('erfolgreich angewendet');

    await page.click('#coverNavBtn');
    await page.click('[data-template-filter=Roman]');
    await page.click('[data-template=roman-image]');
    const texts = { Author: author, Subtitle: 'Roman einer Nacht', Blurb: 'Ein Licht.', Isbn: '9783161484100' };
    for (const [field, text] of Object.entries(texts)) await page.fill(`#cover${field}`, text);
    const cover = await saved('Umschlag.pdf', async () => {
      await page.click('#coverPdfBtn');
      await expect(page.locator('#uConfirmMessage')).toContainText('Verlag: Der Beispieltext wird mitgedruckt.');
      await page.click('#uConfirmBtn');
    });
    const picture = read('pdftoppm', ['-r', '200', '-gray', '-'], cover);
    expect(read('zbarimg', ['-q', '--raw', '--nodbus', 'pgm:-'], picture).toString().trim()).toBe(texts.Isbn);
    await page.click('#coverBackBtn');
  });

  await test.step('export PDF, e-book, Word document and audiobook', async () => {
    const pdf = await saved('Buch.pdf', async () => {
      await fromFileMenu('#menuExportPdf');
      await page.getByRole('button', { name: 'PDF erstellen' }).click();
      await agree('PDF-Export erfolgreich');
    });
    const printed = read('pdftotext', ['-enc', 'UTF-8', '-', '-'], pdf).toString();
    expectWholeBook(printed);
    expect(printed.split('\f')[0]!.trim(), 'the half title bears no page number').toBe(title);
    expect(read('pdfinfo', ['-'], pdf).toString()).toMatch(/^Page size: +43\d(\.\d+)? x 64\d/m);

    const epub = unzipSync(await saved('Buch.epub', () => fromFileMenu('#menuExportEpub')));
    await agree('Cover eingebettet');
    const pages = Object.entries(epub).filter(([name]) => name.endsWith('.xhtml'));
    expectWholeBook(pages.map(([, file]) => strFromU8(file)).join(''));

    const word = unzipSync(await saved('Buch.docx', () => fromFileMenu('#menuExportDocx')));
    expectWholeBook(strFromU8(word['word/document.xml']!));

    await page.click('#audioNavBtn');
    const tracks = unzipSync(await saved('Hörbuch.zip', () => page.click('#exportOfflineAudiobookBtn')));
    await agree('Hörbuch fertig');
    expect(Object.keys(tracks).at(-1)).toContain('Kapitel 1');
    for (const wav of Object.values(tracks)) expect(read('sox', ['-t', 'wav', '-', '-t', 's16', '-'], wav).length).toBeGreaterThan(16_000);
  });

  const book = await sheet().innerText();
  const words = await page.locator('#docWords').innerText();
  await test.step('back up', async () => {
    await fromFileMenu('#menuBackup');
    await saved('Werk.tintenkate', () => page.click('#btnDownloadFullBackup'));
    await agree('erfolgreich gesichert');
    expect(await first.closeProgram(program)).toBe(0);
  });

  await test.step('restore on a fresh profile and find everything', async () => {
    await enter(second);
    await fromFileMenu('#menuRestore');
    const [chooser] = await Promise.all([page.waitForEvent('filechooser'), page.click('#backupRestoreDropzone')]);
    await chooser.setFiles(shelf('Werk.tintenkate'));
    await page.click('#btnConfirmRestoreNew');
    await agree('vollständig wiederhergestellt');
    await expect(sheet()).toHaveText(book, { useInnerText: true });
    await expect(sheet().locator('.manuscript-comment-mark')).toHaveText(dictated);
    await expect(page.locator('#docWords')).toHaveText(words);
    await expect(page.locator('#todayWordsCount')).toHaveText('+0');
    await expect(page.locator('#layoutPageSize')).toHaveValue('6x9');
    const library = page.locator('#worksSidePanel');
    expect(await library.evaluate(panel => panel.scrollWidth - panel.clientWidth), 'the longer title fits the library').toBe(0);

    const places = [
      ['#commentsToggleBtn', '.comment-card-item', comment],
      ['#kofferraumToggleBtn', '#kofferraumListContainer', parked],
      ['#dramaNavBtn', '#storycardsList', 'Die Fremde'],
      ['#codexNavBtn', '#denkbrettBoard', 'Ilse Harmsen'],
      ['#coverNavBtn', '#coverMockup', 'Roman einer Nacht'],
    ] as const;
    for (const [way, place, text] of places) {
      await page.click(way);
      await expect(page.locator(place)).toContainText(text);
    }
    await fromFileMenu('#menuOpenVersions');
    await expect(page.locator('.snapshot-card-item')).toContainText(['Sicherheit vor Wiederherstellung', 'Vor dem Lektorat']);
  });
});
