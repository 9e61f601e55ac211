/*
 * Walks the desktop program through the setup of a local model, from the first refused question to
 * an answer, and then checks that the server ends and returns with the window. A model server of
 * the test's own is packed into the archive that a local download site offers, so the model server
 * has to run before the site can be built. The program is pointed at both through its build
 * settings and environment, which are therefore filled in before it starts.
 */
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { Desktop } from '../support/desktop';
import { ModelServer } from '../support/model-server';
import { freePort, ollamaArchive, ollamaProgram, startOllamaSite } from '../support/ollama-site';
import { expect, reachModelServer, test } from '../support/studio';

test('one button leads from a machine without a server to a model that answers, and the server lives as long as the window', async () => {
  // The two fixed folders are searched even if PATH leaves them out. A hit skips the test before a
  // server, site or port has been taken.
  const folders = ['/usr/bin', '/usr/local/bin', ...process.env.PATH!.split(':')];
  test.skip(
    folders.some(folder => existsSync(path.join(folder, 'ollama'))),
    'This machine has a real Ollama, which the studio would find.',
  );
  test.slow();
  const models = await new ModelServer([]).start();
  const site = await startOllamaSite(ollamaArchive(ollamaProgram(models)));
  const port = await freePort();
  const served = { url: `http://127.0.0.1:${port}` };
  // Any HTTP answer counts as serving, even an error status, because fetch rejects only when no
  // response comes back.
  const isServing = () => fetch(`${served.url}/api/tags`).then(Boolean, () => false);
  const desktop = await Desktop.open();
  // The cleanup takes the last line of this file as the process id of the latest server. It reads
  // the file only while something still answers on the port, so a run that failed earlier doesn't
  // stumble over a missing one.
  const servers = path.join(desktop.folder, 'servers');
  Object.assign(desktop.variables, { NODE_EXTRA_CA_CERTS: site.certificate, SERVERS: servers });
  desktop.buildWith({ OLLAMA_SITE_URL: site.url, OLLAMA_PORT: port, TK_GEMINI_URL: '' });
  try {
    let program = desktop.startProgram();
    const page = await desktop.page();
    await reachModelServer(page.context(), served);
    await page.waitForFunction(() => window.TintenkateSession?.phase === 'live');
    const ask = () => page.evaluate(() => window.callAiTask!('novel', 'Frage').catch(error => error.message));
    expect(await ask()).toMatch(/keinen Online-Dienst.*„System“/);

    await page.click('#systemNavBtn');
    await expect(page.locator('#ramTotalText')).toHaveText(/^\d+,\d GB$/);
    let goOn!: (value?: unknown) => void;
    // Holds the download at 50 % until goOn is called, so that the figure can be read in the
    // dialog and again in the background. goOn is assigned only when the model server calls this
    // function, hence the wait for 50 % first.
    models.pullFault = () => ({ after: 4, until: new Promise(resolve => (goOn = resolve)) });
    await page.click('#installOllamaBtn');
    await desktop.answer('Lokales Standardmodell einrichten', 'Tab', 'Return');
    await expect(page.locator('#aiSetupModal')).toContainText(/Lade qwen3\.5:9b\.\.\.\s*50 %/);
    await page.getByRole('button', { name: 'Im Hintergrund fortsetzen' }).click();
    await expect(page.locator('#ollamaProgressText')).toHaveText('50 %');
    goOn();
    await desktop.answer('Zweites lokales Modell', 'Escape');
    await expect(page.locator('#systemLog')).toContainText('nutzen jetzt qwen3.5:9b');
    await expect(page.locator('#aiSetupModal')).toBeHidden();
    await page.click('#btnTestSpecificModel');
    await expect(page.locator('#modelTestResultText')).toHaveText('✓ Erfolgreich! OLLAMA und qwen3.5:9b sind erreichbar.');
    expect([await ask(), [...models.models]]).toEqual(['OK', ['qwen3.5:9b']]);

    await expect(page.locator('#autoStartOllama')).toBeChecked();
    desktop.clickClose();
    await program.ended;
    // The port must be silent before the second start, or the old server could be taken for the
    // new one.
    await expect.poll(isServing).toBe(false);
    program = desktop.startProgram();
    await desktop.page();
    await expect.poll(isServing).toBe(true);
    desktop.clickClose();
    await program.ended;
    await expect.poll(isServing).toBe(false);
  } finally {
    // A host that the test has to end by force leaves its server behind.
    if (await isServing()) process.kill(Number(readFileSync(servers, 'utf8').trim().split('\n').at(-1)));
    await Promise.all([desktop.close(), site.stop(), models.stop()]);
  }
});
