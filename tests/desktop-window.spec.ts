/*
 * Runs the desktop program around a tiny page and checks when its close button really ends it.
 * Each test opens a fresh desktop, starts the program, clicks the close button and answers the
 * warning by keyboard; an exit code of 0 shows that the window went.
 */
import { expect, test } from '@playwright/test';
import { Desktop, until } from './desktop';

const html = `<!doctype html><html lang="de"><title>Die Tintenkate</title>
<a id="link" href="https://fremd.example/">Link</a>
<script>
  window.saves = 0;
  window.save = () => true;
  tintenkateLifecycle.onPrepareClose(() => (saves++, save()));
</script></html>`;

let desktop: Desktop;
test.beforeEach(async () => {
  desktop = await Desktop.open(html);
});
test.afterEach(() => desktop.close());

test('the close button saves first, and nothing but a confirmed save or the author’s word closes the window', async () => {
  const program = desktop.startProgram();
  const page = await desktop.page();

  await page.evaluate('save = () => false');
  desktop.clickClose();
  await desktop.press('Manuskript nicht gesichert', 'Return');
  expect(await page.evaluate('saves')).toBe(1);

  // The save stays pending until the page calls finish, so the second click falls into a running
  // save and must not start a third.
  await page.evaluate('save = () => new Promise(done => (finish = done))');
  desktop.clickClose();
  await until(() => true);
  await page.waitForFunction('saves === 2');
  desktop.clickClose(); // impatient
  await new Promise(resolve => setTimeout(resolve, 300));
  expect(await page.evaluate('saves')).toBe(2);
  await page.evaluate('finish(true)').catch(() => {});
  expect(await program.ended).toBe(0);
});

test('a page that hangs can be closed, but only by the author’s express choice', async () => {
  const program = desktop.startProgram();
  const page = await desktop.page();
  // Not awaited, since the loop does not return; the catch swallows the rejection when the page
  // goes away.
  page.evaluate('for (;;);').catch(() => {});
  await new Promise(resolve => setTimeout(resolve, 300));
  desktop.clickClose();
  await new Promise(resolve => setTimeout(resolve, 28_000));
  await desktop.press('Manuskript nicht gesichert', 'Tab', 'Return');
  expect(await program.ended).toBe(0);
});
