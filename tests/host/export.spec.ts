import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { unzipSync } from 'fflate';
import { Desktop, until } from '../support/desktop';
import { expect, test } from '../support/studio';

let desktop: Desktop;
test.afterEach(() => desktop.close());

test('an export is called a success only when its file exists, and a backup comes back with its message', async () => {
  desktop = await Desktop.open();
  const program = desktop.startProgram();
  const page = await desktop.page();
  await page.waitForFunction(() => window.TintenkateSession?.phase === 'live');
  const notice = page.locator('#universalAlertModal');
  const exportTo = async (file: string | null) => {
    desktop.willChoose(file && path.join(desktop.folder, 'heim', file));
    await page.evaluate(() => window.exportEpub!());
  };

  // Would not end while a notice stands.
  await exportTo(null);
  for (const [file, told] of [
    ['fehlt/Buch.epub', 'Die Datei oder der Ordner ist nicht vorhanden.'],
    ['Buch', 'ePub-Export erfolgreich'],
  ] as const) {
    const exported = exportTo(file);
    await expect(notice).toContainText(told);
    await notice.getByRole('button').click();
    await exported;
  }
  expect(Object.keys(unzipSync(readFileSync(path.join(desktop.folder, 'heim/Buch.epub'))))).toContain('mimetype');
  expect(readdirSync(path.join(desktop.folder, 'heim')).filter(name => name.endsWith('.tmp'))).toEqual([]);

  const backup = path.join(desktop.folder, 'heim/Werk.tintenkate');
  desktop.willChoose(backup);
  await page.evaluate(() => window.openBackupSyncDirect!());
  await page.locator('#btnDownloadFullBackup').click();
  await expect(page.locator('#nativeBox')).toContainText('erfolgreich gesichert!');
  await page.keyboard.press('Enter');
  await page.locator('#backupFileInput').setInputFiles(backup);
  await page.locator('[data-backuptab=restore]').click();
  await page.locator('#btnConfirmRestoreOverwrite').click();
  // A key that was meant for something else says no.
  await expect(page.locator('#nativeBox')).toContainText('überschreiben?');
  await page.keyboard.press('Enter');
  await page.locator('#btnConfirmRestoreNew').click();
  await expect(page.locator('#nativeBox')).toContainText('(Wiederhergestellt)“ wurde vollständig wiederhergestellt!');
  await desktop.page();
  expect(await desktop.closeProgram(program)).toBe(0);
});

/** Makes a file in a worker and writes it, as the exports do. */
const html = `<!doctype html><title>Die Tintenkate</title><script>
  new Worker('arbeit.js').onmessage = async ({ data }) => desktopAPI.writeFile(await desktopAPI.showSaveDialog(), data);
</script>`;

// Nothing may join the browser here: a test that does wakes workers that would sleep for the author.
test('the workers of the page run in the desktop window, and reach nothing foreign', async () => {
  desktop = await Desktop.open(html);
  const work = `addEventListener('securitypolicyviolation', event => postMessage(event.blockedURI));
    fetch('http://fremd.invalid/').catch(() => {})`;
  writeFileSync(path.join(desktop.folder, 'programm/arbeit.js'), work);
  const file = path.join(desktop.folder, 'Buch.txt');
  desktop.willChoose(file);
  desktop.startProgram();
  await until(() => existsSync(file));
  expect(readFileSync(file, 'utf8')).toBe('http://fremd.invalid/');
});
