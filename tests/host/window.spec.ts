import { existsSync, readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { Desktop, until } from '../support/desktop';
import { expect, test } from '../support/studio';

const html = `<!doctype html><html lang="de"><title>Die Tintenkate</title>
<p><a id="inside" href="https://fremd.example/">Link</a> <a id="outside" target="_blank" href="https://fremd.example/?a=1&b=$(touch%20x)">Link</a></p>
<iframe srcdoc="eingebettet"></iframe>
<script>
  window.keys = [];
  addEventListener('keydown', event => keys.push(event.key));
  window.finished = 0;
  desktopSetup.onFinished(() => finished++);
  window.saves = 0;
  window.save = () => true;
  tintenkateLifecycle.onPrepareClose(() => (saves++, save()));
</script></html>`;

let desktop: Desktop;
test.beforeEach(async () => {
  desktop = await Desktop.open(html);
});
test.afterEach(() => desktop.close());

const pause = (duration: number) => new Promise(resolve => setTimeout(resolve, duration));

test('the close button saves first, and nothing but a confirmed save or the author’s word closes the window', async () => {
  const program = desktop.startProgram();
  const page = await desktop.page();

  await page.evaluate('save = () => false');
  desktop.clickClose();
  await desktop.press('Manuskript nicht gesichert', 'Return');
  desktop.clickClose();
  await desktop.press('Manuskript nicht gesichert', 'Escape');
  expect(await page.evaluate('saves')).toBe(2);

  await page.evaluate('save = () => new Promise(done => (finish = done))');
  desktop.clickClose();
  await page.waitForFunction('saves === 3');
  desktop.clickClose(); // impatient
  await pause(300);
  expect(await page.evaluate('saves')).toBe(3);
  await page.evaluate('finish(true)').catch(() => {});
  expect(await program.ended).toBe(0);
});

test('a page that hangs can be closed, but only by the author’s express choice', async () => {
  const program = desktop.startProgram();
  const page = await desktop.page();
  page.evaluate('for (;;);').catch(() => {});
  await pause(300);
  desktop.clickClose();
  await pause(28_000);
  await desktop.press('Manuskript nicht gesichert', 'Tab', 'Return');
  expect(await program.ended).toBe(0);
});

test('without native dialogs the question still comes, and the file dialog says what is missing', async () => {
  for (const name of ['zenity', 'kdialog']) desktop.replaceProgram(name, 'exit 127');
  const program = desktop.startProgram();
  const page = await desktop.page();
  await page.evaluate('save = () => false');
  await expect(page.evaluate('desktopAPI.showSaveDialog()')).rejects.toThrow('bitte „zenity“ oder „kdialog“ installieren');
  desktop.clickClose();
  await desktop.press('Manuskript nicht gesichert', 'Return');
  desktop.clickClose();
  await desktop.press('Manuskript nicht gesichert', 'Tab', 'Return');
  expect(await program.ended).toBe(0);
});

test('nothing leads away from the studio: no key, no link, no file dropped on the window', async () => {
  const opened = path.join(desktop.folder, 'opened');
  desktop.replaceProgram('xdg-open', `printf '%s' "$*" > '${opened}.part' && mv '${opened}.part' '${opened}'`);
  const program = desktop.startProgram();
  const page = await desktop.page();
  await page.evaluate('here = true');
  await page.waitForFunction('finished === 1');

  // A window that has just opened may not take keys yet.
  await until(async () => {
    desktop.pressInWindow('a');
    await pause(100);
    return page.evaluate<boolean>('keys.includes("a")');
  });
  desktop.pressInWindow('F5', 'ctrl+shift+r', 'ctrl+n', 'ctrl+t', 'x');
  await page.waitForFunction('keys.at(-1) === "x" && keys.includes("F5")');
  await page.evaluate('inside.click()');
  const browserItself = await page.context().newCDPSession(page); // what a dropped file sets going
  browserItself.send('Page.navigate', { url: 'file:///etc/hostname' }).catch(() => {});
  await pause(500);
  expect(await page.evaluate('[here, saves, location.href]')).toEqual([true, 0, 'http://localhost/']);

  await page.evaluate('outside.click()');
  await until(() => existsSync(opened));
  expect(readFileSync(opened, 'utf8')).toBe('https://fremd.example/?a=1&b=$(touch%20x)');
  expect(desktop.windows()).toHaveLength(1);

  // Its own reload is the page's right, and the guard stands again afterwards.
  await page.evaluate('location.reload()').catch(() => {});
  await page.waitForFunction('!window.here && document.readyState === "complete"');
  expect(await page.evaluate('finished')).toBe(0); // that news comes once in a run
  desktop.clickClose();
  expect(await program.ended).toBe(0);
});

test('a local language model is reached without a question, and the print dialog stays open', async () => {
  desktop.startProgram();
  const page = await desktop.page();
  const model = createServer((_, response) => response.setHeader('Access-Control-Allow-Origin', 'http://localhost').end('bereit'));
  await new Promise<void>(resolve => model.listen(0, '127.0.0.1', resolve));
  const { port } = model.address() as AddressInfo;
  expect(await page.evaluate(`fetch('http://127.0.0.1:${port}/').then(answer => answer.text())`)).toBe('bereit');
  model.close();

  await page.evaluate('void setTimeout(() => print())');
  await until(async () => (await desktop.targets()).includes('chrome://print/'));
  await pause(500);
  expect(await desktop.targets()).toContain('chrome://print/');
});

test('after a download and a letter to somebody the close button works as before', async () => {
  desktop.replaceProgram('xdg-open', 'exit 0');
  const program = desktop.startProgram();
  const page = await desktop.page();
  await page.evaluate(`{
    const link = document.createElement('a');
    document.body.append(link);
    link.href = URL.createObjectURL(new Blob(['Text']));
    link.download = 'Kapitel.txt';
    link.click();
    link.removeAttribute('download');
    link.href = 'mailto:lektorat@example.org';
    link.click();
    link.href = '#unten';
    link.click();
  }`);
  await pause(500);
  desktop.clickClose();
  expect(await program.ended).toBe(0);
});

test('a page that crashes comes back by itself', async () => {
  const program = desktop.startProgram();
  const page = await desktop.page();
  const browserItself = await page.context().newCDPSession(page);
  browserItself.send('Page.crash').catch(() => {});
  await page.waitForEvent('crash');
  await page.context().browser()!.close();
  const next = await desktop.page();
  expect(await next.evaluate('saves')).toBe(0);
  desktop.clickClose();
  expect(await program.ended).toBe(0);
});

test('only the program’s own main frame is served', async () => {
  desktop.startProgram();
  const page = await desktop.page();
  const ask = (member: string, ...args: unknown[]) =>
    `Promise.resolve(${member}(${args.map(arg => JSON.stringify(arg)).join()})).then(value => ({ value }), error => ({ error: error.message }))`;
  const embedded = page.frames().find(frame => frame !== page.mainFrame() && frame.url() === 'about:srcdoc')!;
  expect(await embedded.evaluate(ask('desktopSystem.getHardwareInfo'))).toEqual({ error: 'Nicht autorisiertes Fenster' });
  expect(await embedded.evaluate(ask('desktopAPI.refocusWindow'))).toEqual({ value: false });

  expect(await page.evaluate(ask('desktopAPI.refocusWindow'))).toEqual({ value: true });
  expect(await page.evaluate(ask('desktopSystem.getHardwareInfo'))).toMatchObject({
    value: { ram: { total: expect.any(Number) }, disk: { free: expect.any(Number) } },
  });
  expect(await page.evaluate(ask('desktopAPI.readFile', '/etc/hostname'))).toMatchObject({
    error: expect.stringContaining('Dateizugriff verweigert'),
  });
  expect(await page.evaluate(ask('tintenkateGemini.models'))).toMatchObject({ error: expect.stringContaining('keinen Online-Dienst') });
  expect(
    await page.evaluate('Object.getOwnPropertyNames(window).filter(name => /^(desktop|tintenkate)|Tintenkate/.test(name)).sort()'),
  ).toEqual([
    'desktopAI',
    'desktopAPI',
    'desktopAudio',
    'desktopDictation',
    'desktopOllama',
    'desktopSetup',
    'desktopSystem',
    'tintenkateCopy',
    'tintenkateFonts',
    'tintenkateGemini',
    'tintenkateLifecycle',
  ]);
});

test('a second start brings the one window forward', async () => {
  const program = desktop.startProgram();
  const page = await desktop.page();
  const [studio = ''] = desktop.windows();
  const isMinimised = () => desktop.run('xprop', '-id', studio, 'WM_STATE').includes('Iconic');
  desktop.run('xdotool', 'windowminimize', studio);
  await until(isMinimised);

  expect(await desktop.startProgram().ended).toBe(0);
  await until(() => !isMinimised());
  await until(() => desktop.run('xdotool', 'getactivewindow', 'getwindowname').trim() === 'Die Tintenkate');
  expect(desktop.windows()).toHaveLength(1);

  // After a crash nothing of the first one stands in the way of the next.
  program.child.kill('SIGKILL');
  await until(() => !desktop.windows().length);
  await page.context().browser()?.close();
  const next = desktop.startProgram();
  await desktop.page();
  desktop.clickClose();
  expect(await next.ended).toBe(0);
});
