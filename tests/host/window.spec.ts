import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import type { Page } from '@playwright/test';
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

/** A window that has just opened may not take keys yet. */
const takesKeys = (page: Page) =>
  until(() => {
    desktop.pressInWindow('a');
    return page.evaluate<boolean>('keys.includes("a")');
  });

test('the close button saves first, and nothing but a confirmed save or the author’s word closes the window', async () => {
  const program = desktop.startProgram();
  const page = await desktop.page();

  await page.evaluate('save = () => false');
  desktop.clickClose();
  await desktop.press('Manuskript nicht gesichert', 'Return');
  // The host hears of the answer a moment after the question has gone.
  await until(() => {
    desktop.clickClose();
    return page.evaluate<boolean>('saves === 2');
  });
  await desktop.press('Manuskript nicht gesichert', 'Escape');
  expect(await page.evaluate('saves')).toBe(2);

  await page.evaluate('save = () => new Promise(done => (finish = done))');
  desktop.clickClose();
  await page.waitForFunction('saves === 3');
  await page.evaluate('addEventListener("beforeunload", () => (window.askedAgain = true))');
  desktop.clickClose(); // impatient
  await page.waitForFunction('window.askedAgain');
  // The host answers in the order in which it was asked.
  expect(await page.evaluate('desktopSystem.getHardwareInfo().then(() => saves)')).toBe(3);
  await page.evaluate('finish(true)').catch(() => {});
  expect(await program.ended).toBe(0);
});

test('a page that hangs can be closed, but only by the author’s express choice', async () => {
  const program = desktop.startProgram({ isImpatient: true });
  const page = await desktop.page();
  const hangs = page.waitForEvent('console');
  page.evaluate('console.log("jetzt"); for (;;);').catch(() => {});
  await hangs;
  desktop.clickClose();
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

test('Escape keeps no page from coming, and a window that is closed in its first moment stays closed', async () => {
  const program = desktop.startProgram();
  await until(() => desktop.windows().length);
  for (let press = 0; press < 40; press++) desktop.run('xdotool', 'key', 'Escape');
  const page = await desktop.page();
  expect(await page.evaluate('document.readyState')).toBe('complete');
  expect(await desktop.closeProgram(program)).toBe(0);

  const next = desktop.startProgram();
  await until(() => desktop.windows().length);
  expect(await desktop.closeProgram(next)).toBe(0);
  expect(desktop.windows()).toEqual([]);
});

test('the browser under the window asks nobody outside', async () => {
  const asked: string[] = [];
  const proxy = createServer();
  for (const event of ['request', 'connect'])
    proxy.on(event, (request, answer) => {
      asked.push(request.url!);
      answer.end();
    });
  await new Promise<void>(resolve => proxy.listen(0, '127.0.0.1', resolve));
  const address = `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`;
  Object.assign(desktop.variables, { http_proxy: address, https_proxy: address });
  const program = desktop.startProgram();
  const page = await desktop.page();
  await expect(page.evaluate(`fetch('http://fremd.example/')`)).rejects.toThrow();
  // A browser that is left to itself has asked several times by now.
  await page.waitForTimeout(3000);
  expect(await desktop.closeProgram(program)).toBe(0);
  proxy.close();
  expect(asked).toEqual([]);
});

test('nothing leads away from the studio: no key, no link, no file dropped on the window', async () => {
  const opened = path.join(desktop.folder, 'opened');
  desktop.replaceProgram('xdg-open', `printf '%s' "$*" > '${opened}.part' && mv '${opened}.part' '${opened}'`);
  const program = desktop.startProgram();
  const page = await desktop.page();
  await page.evaluate('here = true');
  await page.waitForFunction('finished === 1');

  await takesKeys(page);
  desktop.pressInWindow('F5', 'ctrl+shift+r', 'ctrl+n', 'ctrl+t', 'x');
  await page.waitForFunction('keys.at(-1) === "x" && keys.includes("F5")');
  await page.evaluate('inside.click()');
  await page.evaluate('asked = 0, addEventListener("beforeunload", () => asked++)');
  const browserItself = await page.context().newCDPSession(page); // what a dropped file sets going
  await browserItself.send('Page.navigate', { url: 'file:///etc/hostname' }).catch(() => {});
  expect(await page.evaluate('[here, saves, location.href]')).toEqual([true, 0, 'http://localhost/']);

  await page.evaluate('outside.click()');
  await until(() => existsSync(opened));
  expect(readFileSync(opened, 'utf8')).toBe('https://fremd.example/?a=1&b=$(touch%20x)');
  expect(desktop.windows()).toHaveLength(1);
  expect(await page.evaluate('asked')).toBe(1); // what was refused is not tried again

  // Its own reload is the page's right, and the guard stands again afterwards.
  await page.evaluate('location.reload()').catch(() => {});
  await page.waitForFunction('!window.here && document.readyState === "complete"');
  expect(await page.evaluate('finished')).toBe(0); // that news comes once in a run
  expect(await desktop.closeProgram(program)).toBe(0);
});

test('no key and no click brings up the browser, and a window of its own is closed', async () => {
  desktop.startProgram();
  const page = await desktop.page();
  await takesKeys(page);
  // Some dialogs of the studio let no key go further.
  await page.evaluate(`{
    addEventListener('keydown', event => event.stopImmediatePropagation());
    addEventListener('contextmenu', event => keys.push(event.defaultPrevented ? 'taken' : 'menu'));
  }`);
  const [studio = ''] = desktop.windows();
  const view = () => page.evaluate('[devicePixelRatio, innerWidth, innerHeight, document.hasFocus()]');
  const before = await view();
  desktop.run('xdotool', 'mousemove', '--window', studio, '900', '600', 'click', '3');
  // A menu, a search bar or a question of the browser would take the keys that follow.
  const keys = ['F12', 'ctrl+shift+c', 'shift+Escape', 'F3', 'ctrl+g', 'F7', 'ctrl+plus', 'ctrl+shift+Delete', 'x'];
  desktop.pressInWindow(...keys);
  await page.waitForFunction('keys.at(-1) === "x"');
  expect(await page.evaluate('keys')).toEqual(expect.arrayContaining(['menu', 'F12', 'F7', 'Delete']));
  expect([await view(), desktop.windows()]).toEqual([before, [studio]]);

  const browserItself = await page.context().browser()!.newBrowserCDPSession();
  for (const url of ['chrome://settings/clearBrowserData', 'data:image/png;base64,', 'about:blank'])
    await browserItself.send('Target.createTarget', { url });
  await until(async () => (await desktop.targets()).every(url => url.startsWith('http:')) && desktop.windows().length === 1);
});

test('the page’s own windows stay, without the bridge, and no dialog of the browser keeps it from saving', async () => {
  const program = desktop.startProgram();
  const page = await desktop.page();
  for (const address of ['""', 'URL.createObjectURL(new Blob(["Notiz"], { type: "text/plain" }))']) {
    const opened = page.waitForEvent('popup');
    await page.evaluate(`void open(${address})`);
    const child = await opened;
    // The host has come to it once the browser's menu is kept away.
    await child.waitForFunction(() => !dispatchEvent(new MouseEvent('contextmenu', { cancelable: true })));
    expect(await child.evaluate('[typeof desktopAPI, toolbar.visible]')).toEqual(['undefined', false]);
    await child.close();
  }

  expect(await page.evaluate('confirm("Eine Frage des Browsers")')).toBe(false);
  await page.evaluate('void setTimeout(() => print())');
  await until(async () => (await desktop.targets()).some(url => url.startsWith('chrome-untrusted://print/')));
  expect(await desktop.closeProgram(program)).toBe(0);
});

test('what the page stores in its last moment is there at the next start, also when another window would rather stay', async () => {
  const program = desktop.startProgram();
  const page = await desktop.page();
  const opened = page.waitForEvent('popup');
  await page.evaluate('void open("")');
  const child = await opened;
  await child.waitForFunction(() => !dispatchEvent(new MouseEvent('contextmenu', { cancelable: true })));
  await child.evaluate('addEventListener("beforeunload", event => event.preventDefault())');
  await page.evaluate('addEventListener("pagehide", () => (localStorage.last = "Wort"))');
  expect(await desktop.closeProgram(program)).toBe(0);

  const next = desktop.startProgram();
  expect(await (await desktop.page()).evaluate('localStorage.last')).toBe('Wort');
  expect(await desktop.closeProgram(next)).toBe(0);
});

test('a file of the research has its name in the title, and a link in it opens outside while the file stays', async () => {
  const opened = path.join(desktop.folder, 'opened');
  desktop.replaceProgram('xdg-open', `printf '%s' "$*" > '${opened}'`);
  const program = desktop.startProgram();
  const page = await desktop.page();
  const file = 'URL.createObjectURL(new Blob(["<a href=http://127.0.0.1:9/pegel>Pegel</a>"], { type: "text/html" }))';
  const opening = page.context().waitForEvent('page');
  await page.evaluate(`void open(${file}, '📄 Karte', 'noopener')`);
  const child = await opening;
  await until(() => desktop.run('wmctrl', '-l').includes('📄 Karte'));
  await child.evaluate('document.links[0].click()');
  await until(() => existsSync(opened) && readFileSync(opened, 'utf8') === 'http://127.0.0.1:9/pegel');
  expect(desktop.run('wmctrl', '-l')).toContain('📄 Karte');
  await child.close();
  expect(await desktop.closeProgram(program)).toBe(0);
});

test('a local language model is reached without a question', async () => {
  desktop.startProgram();
  const page = await desktop.page();
  const model = createServer((_, response) => response.setHeader('Access-Control-Allow-Origin', 'http://localhost').end('bereit'));
  await new Promise<void>(resolve => model.listen(0, '127.0.0.1', resolve));
  const { port } = model.address() as AddressInfo;
  expect(await page.evaluate(`fetch('http://127.0.0.1:${port}/').then(answer => answer.text())`)).toBe('bereit');
  model.close();
});

test('after a download and a letter to somebody the close button works as before', async () => {
  desktop.replaceProgram('xdg-open', 'exit 0');
  const program = desktop.startProgram();
  const page = await desktop.page();
  const download = page.waitForEvent('download');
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
  await page.waitForURL('**/#unten');
  await (await download).path(); // the browser asks by itself whether a running one may end
  expect(await desktop.closeProgram(program)).toBe(0);
});

test('a page that crashes comes back by itself', async () => {
  const program = desktop.startProgram();
  const page = await desktop.page();
  const browserItself = await page.context().newCDPSession(page);
  const earlierWatch = await desktop.watchFrame();
  browserItself.send('Page.crash').catch(() => {});
  await page.waitForEvent('crash');
  await page.context().browser()!.close();
  // The crashed page's frame may linger, and would let the test join while the host is still at work.
  await until(async () => ![undefined, earlierWatch].includes(await desktop.watchFrame()));
  const next = await desktop.page();
  expect(await next.evaluate('saves')).toBe(0);
  await until(() => desktop.run('wmctrl', '-l').includes('Die Tintenkate'));
  expect(await desktop.closeProgram(program), program.output()).toBe(0);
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
    await page.evaluate(
      'Object.getOwnPropertyNames(window).filter(name => /^(desktop|tintenkate)|Tintenkate/.test(name) && window[name]).sort()',
    ),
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
  expect(await desktop.closeProgram(next)).toBe(0);
});

test('a start right after the window has closed opens it again, also while the browser is still writing', async () => {
  const browser = path.join(desktop.folder, 'browser');
  writeFileSync(browser, `${readFileSync(browser, 'utf8').replace('exec ', '')}sleep 2\n`);
  const program = desktop.startProgram();
  await desktop.page();
  desktop.clickClose();
  await until(() => !desktop.windows().length);
  const next = desktop.startProgram();
  expect(await program.ended).toBe(0);
  await desktop.page();
  expect(await desktop.closeProgram(next)).toBe(0);
});

test('a second click while the window opens does not bring it back once the author has closed it', async () => {
  const browser = path.join(desktop.folder, 'browser');
  writeFileSync(browser, readFileSync(browser, 'utf8').replace('exec ', 'sleep 2\nexec '));
  const program = desktop.startProgram();
  await until(program.output); // it has the data folder now
  expect(await desktop.startProgram().ended).toBe(0);
  expect(desktop.windows()).toEqual([]);
  await until(() => desktop.windows().length);
  expect(await desktop.closeProgram(program)).toBe(0);
});

test('after a crash and a move to another computer the books open, once the author has agreed to a German question', async () => {
  const profile = path.join(desktop.data, 'browser');
  const asked = path.join(desktop.folder, 'fragen');
  mkdirSync(profile, { recursive: true });
  symlinkSync('altes-notebook-999999', path.join(profile, 'SingletonLock'));
  const willAnswer = (code: number) =>
    desktop.replaceProgram('zenity', `[ "$1" = --version ] || { echo "$@" >> '${asked}'; exit ${code}; }`);
  willAnswer(1);
  expect(await desktop.startProgram().ended).toBe(0);
  willAnswer(0);
  const program = desktop.startProgram();
  await expect((await desktop.page()).locator('#inside')).toBeVisible();
  expect(readFileSync(asked, 'utf8').match(/--text=.*/g)).toEqual(Array(2).fill(expect.stringContaining('„altes-notebook“')));
  expect(await desktop.closeProgram(program)).toBe(0);
});
