import { execFile } from 'node:child_process';
import { cpSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { until } from '../support/desktop';
import { expect, failOnPageErrors, leavePathOpen, reachModelServer, test } from '../support/studio';

test('the launcher spares a stranger on its port, replaces its own service, and opens a studio that gives no key away and misses no part in silence', async ({
  page,
}) => {
  const folder = mkdtempSync(path.join(tmpdir(), 'Dienst ä-'));
  const inFolder = (name: string) => path.join(folder, name);
  cpSync(path.resolve(import.meta.dirname, '../../dist'), inFolder('programm'), { recursive: true });
  const put = (name: string, script: string) => writeFileSync(inFolder(name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  put('xdg-open', `printf %s "$1" > '${inFolder('geöffnet')}'`);
  put('nohup', `[ "$1" = node ] && echo $$ > '${inFolder('pid')}'; exec "$@"`);
  const serviceId = () => Number(readFileSync(inFolder('pid'), 'utf8'));

  const stranger = createServer((_, response) => response.end('fremd'));
  await new Promise<void>(resolve => stranger.listen(0, '127.0.0.1', resolve));
  const { port } = stranger.address() as AddressInfo;
  const address = `http://127.0.0.1:${port}/`;
  const env = { ...process.env, PATH: `${folder}:${process.env.PATH}`, TMPDIR: folder, TINTENKATE_PORT: String(port) };
  const launch = () =>
    new Promise(resolve =>
      execFile(inFolder('programm/Start_Tintenkate.sh'), { env }, (error, _, said) => resolve([error?.code ?? 0, said])),
    );

  try {
    expect(await launch()).toEqual([1, expect.stringContaining(`Der Anschluss ${port} ist belegt.`)]);
    expect(await (await fetch(address)).text()).toBe('fremd');
    await new Promise(resolve => stranger.close(resolve).closeAllConnections());

    expect(await launch()).toEqual([0, '']);
    const first = serviceId();
    expect(await launch()).toEqual([0, '']);
    expect(serviceId()).not.toBe(first);
    await until(() => existsSync(inFolder('geöffnet')) && readFileSync(inFolder('geöffnet'), 'utf8') === address);

    await failOnPageErrors(page.context());
    await leavePathOpen(page.context());
    await reachModelServer(page.context());
    // Under both names the same library, and once the author is told where it lies.
    await page.goto(address.replace('127.0.0.1', 'localhost'));
    const notice = page.locator('#tintenkateBrowserNotice');
    await expect(notice).toContainText('Deine Bücher liegen nur in diesem Browser.');
    expect(page.url()).toBe(address);
    await notice.locator('button').click();
    const isOpen = () => page.waitForFunction(() => window.TintenkateSession?.phase === 'live');
    await isOpen();
    await page.reload();
    await isOpen();
    await expect(notice).toHaveCount(0);
    const answers = await page.evaluate(async () => {
      const saved = await fetch('/system/save-keys', { method: 'POST', body: JSON.stringify({ gemini: 'geheim' }) });
      const tried = await Promise.all(['/system/settings', '/system/status', '/local-service/settings.json'].map(name => fetch(name)));
      return Promise.all([saved, ...tried].map(async answer => [answer.status, (await answer.text()).includes('geheim')]));
    });
    expect(answers).toEqual([200, 200, 200, 403].map(status => [status, false]));
    expect(readFileSync(inFolder('programm/local-service/settings.json'), 'utf8')).toContain('geheim');

    // What needs a part of the program says so when that can't be had any more.
    process.kill(serviceId());
    await until(() => !existsSync(`/proc/${serviceId()}`));
    await page.click('#fileMenuBtn');
    await page.click('#menuExportDocx');
    await expect(page.locator('#uAlertMessage')).toContainText('lade dann die Seite neu');
    await page.click('#uAlertOkBtn');
    await page.click('#dramaNavBtn');
    await expect(notice).toContainText('lade dann die Seite neu');
  } finally {
    stranger.close();
    if (existsSync(`/proc/${serviceId()}`)) process.kill(serviceId());
    rmSync(folder, { recursive: true });
  }
});
