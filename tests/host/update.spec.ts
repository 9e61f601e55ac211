import { appendFileSync, cpSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { Desktop, until } from '../support/desktop';
import { startMaker } from '../support/releases';
import { expect, test } from '../support/studio';

const dist = path.resolve(import.meta.dirname, '../../dist');

let desktop: Desktop;
let maker: Awaited<ReturnType<typeof startMaker>>;
let installation: string;
let newest: { feed: string; archive: string };
let program: ReturnType<Desktop['startProgram']> | undefined;

const start = () => (program = desktop.startProgram({ starter: path.join(installation, 'start.mjs') }));

// The check comes seconds after the page has loaded, and unpacking takes its time too.
const appears = (text: string, read: () => string) => expect.poll(read, { timeout: 90_000, intervals: [200] }).toContain(text);
const logs = (line: string) => appears(line, program!.output);
const showsBox = (title: string) => appears(title, () => desktop.run('wmctrl', '-l'));
const filesIn = (folder: string) => readdirSync(folder, { recursive: true }).sort();

test.beforeEach(async () => {
  test.slow();
  desktop = await Desktop.open();
  maker = await startMaker(desktop.folder);
  installation = await maker.install(dist, '1.0.0');
  const next = path.join(desktop.folder, 'neu');
  cpSync(dist, next, { recursive: true });
  appendFileSync(path.join(next, 'index.html'), '<meta name="ausgabe" content="neu">');
  newest = await maker.publish(next, '1.1.0');
});

test.afterEach(async () => {
  program?.child.kill(); // the starter passes it on
  await desktop.close();
  await maker.stop();
});

test('a release updates itself and comes up with the sentence that was typed last', async () => {
  const { ended } = start();
  let page = await desktop.page();
  await page.waitForFunction(() => window.TintenkateSession?.phase === 'live');
  const title = await page.title();
  await showsBox('Update verfügbar');
  await desktop.answer('Update verfügbar', 'Tab', 'Return');
  // The second question waits until she pauses.
  await page.locator('.page-editor').click();
  await page.keyboard.type('Der letzte Satz der alten Ausgabe.', { delay: 100 });
  expect(desktop.windows()).toHaveLength(1);
  await showsBox('Update bereit');
  await expect(page).toHaveTitle(title);
  await desktop.answer('Update bereit', 'Tab', 'Return');

  await logs('[Updater] Die installierte Version ist aktuell.');
  page = await desktop.page();
  await expect(page.locator('meta[name=ausgabe]')).toHaveAttribute('content', 'neu');
  await expect(page.locator('.page-editor')).toContainText('Der letzte Satz der alten Ausgabe.');
  expect(filesIn(path.join(installation, 'versions/1.1.0'))).toEqual(expect.arrayContaining(filesIn(dist)));
  desktop.clickClose();
  expect(await ended).toBe(0);
});

test('a changed feed is passed over in silence, a changed archive is refused aloud', async () => {
  const feed = readFileSync(newest.feed, 'utf8');
  writeFileSync(newest.feed, feed.replace('1.1.0', '1.2.0'));
  const { ended } = start();
  const page = await desktop.page();
  await logs('[Updater] Updateprüfung fehlgeschlagen: Die Update-Liste trägt keine gültige Signatur.');
  expect(desktop.windows()).toHaveLength(1);

  writeFileSync(newest.feed, feed);
  writeFileSync(newest.archive, readFileSync(newest.archive).fill('x', 10, 12));
  await page.evaluate(() => void setTimeout(() => location.reload()));
  await showsBox('Update verfügbar');
  await desktop.answer('Update verfügbar', 'Tab', 'Return');
  await showsBox('Update fehlgeschlagen');
  expect(readdirSync(path.join(installation, 'versions'))).toEqual(['1.0.0']);
  // The box doesn't outlive the program.
  desktop.clickClose();
  expect(await ended).toBe(0);
  await until(() => !desktop.windows().length);
});
