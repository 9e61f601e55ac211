import type { Page } from '@playwright/test';
import { addWork, openWork, typeAtEnd } from '../support/library';
import { expect, openStudio, test } from '../support/studio';

const sheet = (page: Page) => page.locator('#pagesStack .page-editor');
const titles = (page: Page) => page.evaluate(() => window.loadAllWorks!().map(work => work.title));

test('the first start opens the welcome work with its picture, its cover and its planning', async ({ studio }) => {
  await expect(sheet(studio).locator('h1')).toHaveText('Willkommen in der Tintenkate');
  expect(
    await sheet(studio)
      .locator('img')
      .evaluate((image: HTMLImageElement) => image.naturalWidth),
  ).toBeGreaterThan(300);
  const work = await studio.evaluate(() => window.loadAllWorks!()[0]!);
  expect(work).toMatchObject({ title: 'Willkommen', pageSize: '6x9', goal: 80000, status: 'done' });
  expect(await studio.evaluate(async cover => (await fetch(cover!)).status, work.coverImage)).toBe(200);
  const codex = await studio.evaluate(id => JSON.parse(localStorage.getItem(`tintenkate.codex.${id}`)!), work.id);
  expect([codex.chars[0].name, codex.worldEntities[0].name]).toEqual(['Marlene Harms', 'Das Haus am Siel']);
});

test('a new author’s first words stand in sight below the title, and never run into our greeting', async ({ studio }) => {
  const { id } = await studio.evaluate(() => window.loadAllWorks!()[0]!);
  const write = async () => {
    await studio.keyboard.type('Es war einmal.');
    await expect(sheet(studio).locator('> :nth-child(-n + 3)')).toHaveText([
      'Willkommen in der Tintenkate',
      'Es war einmal.',
      /^Schön, dass/,
    ]);
    await expect(sheet(studio).getByText('Es war einmal.')).toBeInViewport({ ratio: 1 });
  };
  await write();
  await studio.keyboard.press('Control+z');
  await openWork(studio, 'deich', '<h1>Am Deich</h1><p>Es war</p>');
  await studio.evaluate(id => window.openWorkById!(id), id);
  await write();
});

test('an untouched welcome work follows the program’s file; what an author has begun in it stays', async ({ studio }) => {
  const { id } = await studio.evaluate(() => window.loadAllWorks!()[0]!);
  const content = await studio.evaluate(async () => (await fetch('./startseite.json')).json());
  const shipped = (text: string) => ({ ...content, data: { ...content.data, pages: [`<h1>${text}</h1>`] } });
  await studio.route('**/startseite.json', route => route.fulfill({ json: shipped('Neue Fassung') }));
  await openStudio(studio);
  await expect(sheet(studio)).toHaveText('Neue Fassung');

  await typeAtEnd(studio, ' und mein Roman');
  expect(await studio.evaluate(() => window.saveLocal?.())).toBe(true);
  await studio.route('**/startseite.json', route => route.fulfill({ json: shipped('Noch neuer') }));
  await openStudio(studio);
  await expect(sheet(studio)).toHaveText('Neue Fassung und mein Roman');

  // Even with the library gone the manuscript is the author's.
  await studio.evaluate(() => localStorage.removeItem('tintenkate.works'));
  await openStudio(studio);
  await expect(sheet(studio)).toHaveText('Neue Fassung und mein Roman');
  expect(await studio.evaluate(() => window.getActiveWorkId!())).toBe(id);
});

test('what an author keeps beside the untouched welcome text outlives the next start, but not the work’s deletion', async ({ studio }) => {
  const beside = () =>
    studio.evaluate(async () => {
      const { id, status } = window.loadAllWorks!()[0]!;
      return {
        status,
        format: document.querySelector<HTMLSelectElement>('#pageSize')!.value,
        research: ((await window.dbGet!(`tintenkate.research.${id}`)) as unknown[]).length,
        dedication: window.TintenkateBookMatter!.load().dedicationText,
        people: window.getCodex!().chars.map(({ name }) => name),
      };
    });
  await studio.evaluate(async () => {
    const id = window.getActiveWorkId!();
    await window.addResearchNote!({ type: 'note', title: 'Siel', text: 'Bei Ebbe offen.' }, id);
    window.TintenkateBookMatter!.save({ dedicationText: 'Für Ilse' });
    document.querySelector<HTMLSelectElement>('#pageSize')!.value = 'reclam';
  });
  await studio.click('.work-library-hero .library-status-badge');
  const own = { status: 'draft', format: 'reclam', research: 1, dedication: 'Für Ilse', people: ['Marlene Harms'] };
  await openStudio(studio);
  expect(await beside()).toEqual(own);

  await studio.evaluate(() => {
    localStorage.setItem(`tintenkate.codex.${window.getActiveWorkId!()}`, JSON.stringify({ chars: [{ id: 'i', name: 'Ilse' }] }));
    addEventListener('pagehide', () => localStorage.removeItem('tintenkate.works'));
  });
  await openStudio(studio);
  expect(await beside()).toMatchObject({ research: 1, people: ['Ilse'] });

  await studio.click('.work-library-hero summary');
  await studio.getByRole('button', { name: 'Löschen', exact: true }).click();
  await studio.getByRole('button', { name: '🗑️ Unwiderruflich löschen' }).click();
  await expect.poll(() => beside().catch(() => null)).toEqual({ ...own, status: 'done', format: '6x9', research: 0, dedication: '' });
});

test('an author’s own book called “Willkommen” is opened like any other', async ({ studio }) => {
  await addWork(studio, { id: 'work_eigenes', title: ' WILLKOMMEN ', pages: ['<p>Mein Anfang.</p>'] });
  await studio.evaluate(() => window.openWorkById!('work_eigenes'));
  await openStudio(studio);
  await expect(sheet(studio)).toHaveText('Mein Anfang.');
  expect(await titles(studio)).toEqual([' WILLKOMMEN ', 'Willkommen']);
});

test('an unreadable library is put aside, and a missing file of the program still gives a first work', async ({ studio }) => {
  await studio.route('**/startseite.json', route => route.fulfill({ status: 404 }));
  // Not before the page is left: it would store its open work anew.
  await studio.addInitScript(() => {
    localStorage.setItem('tintenkate.works', '[{"id":"work_1","title":"Deichgr');
    localStorage.removeItem('tintenkate.activeWorkId');
  });
  await openStudio(studio);
  await expect(sheet(studio)).toHaveText('--- Willkommen in der Tintenkate! 👋 ---Schön, dass du da bist.');
  await expect(studio.locator('#universalAlertModal')).toContainText('Die Liste deiner Werke war nicht lesbar');
  const aside = await studio.evaluate(() => Object.entries(localStorage).find(([key]) => key.startsWith('tintenkate.works.unlesbar.')));
  expect(aside?.[1]).toBe('[{"id":"work_1","title":"Deichgr');
});

test('when the active work has no entry the last changed one opens', async ({ studio }) => {
  await addWork(studio, { id: 'work_1', title: 'älter', updatedAt: Date.now() + 1000 });
  await addWork(studio, { id: 'work_2', title: 'neuer', updatedAt: Date.now() + 2000 });
  await studio.evaluate(() => window.setActiveWorkId!('fort'));
  await openStudio(studio);
  await expect(sheet(studio)).toHaveText('neuer');
});

test('what is typed while a book opens stands in it, where the author was last', async ({ studio }) => {
  await openWork(studio, 'deich', '<h1>Am Deich</h1><p>Es war</p><p>Ende.</p>');
  const text = () => studio.evaluate(() => window.EditorBridge!.getEditor()?.getText());
  /** Waits until the caret's place is noted. */
  const noted = (offset: number) =>
    expect
      .poll(() => studio.evaluate(() => localStorage.getItem('tintenkate.lastPosition.deich')))
      .toContain(`"characterOffset":${offset},`);
  await sheet(studio).locator('p').first().click();
  await studio.keyboard.press('End');
  // At once, before any timer has noted the place.
  await openWork(studio, 'watt', '<h1>Im Watt</h1><p>Sie ging.</p>');

  await sheet(studio).press('End');
  await studio.locator('[data-work-id=deich]').getByRole('button', { name: 'Öffnen' }).click();
  await studio.keyboard.type(' Nacht');
  await expect.poll(text).toBe('Am Deich\n\nEs war Nacht\n\nEnde.');
  await noted(20);
  expect(await studio.evaluate(() => window.saveLocal!())).toBe(true);
  // The sheet may have the focus before its caret is in place, also when the book was so long in coming that nobody seems to tell of it.
  await studio.evaluate(() => {
    const wait = setTimeout;
    window.setTimeout = ((act: () => void, time: number) => wait(act, time === 1000 ? 0 : time)) as typeof setTimeout;
  });
  await openWork(studio, 'ebbe', '<h2>Ebbe</h2><p><br></p>');
  await studio.evaluate(() => window.EditorBridge!.getEditor()!.view.focus());
  await studio.keyboard.type('Flut');
  await expect.poll(text).toBe('Ebbe\n\nFlut');
  await studio.locator('[data-work-id=deich]').getByRole('button', { name: 'Öffnen' }).click();
  await noted(20);
  await expect.poll(text).toContain('Nacht');

  // The page is there before its program.
  let sendProgram = () => {};
  const isTyped = new Promise<void>(resolve => {
    sendProgram = resolve;
  });
  await studio.route('**/assets/index-*.js', route => isTyped.then(() => route.fallback()));
  await studio.goto('http://localhost/', { waitUntil: 'commit' });
  await expect(studio.locator('#pagesStack')).toBeVisible();
  await studio.keyboard.type(', sagte');
  sendProgram();
  await studio.waitForFunction(() => !!window.TintenkateSession);
  await studio.keyboard.type(' er: "Gutn');
  await studio.keyboard.press('Backspace');
  await studio.keyboard.type('en Morgen."');
  await studio.keyboard.press('Enter');
  await studio.keyboard.type('Dann');
  await expect.poll(text).toBe('Am Deich\n\nEs war Nacht, sagte er: „Guten Morgen.“\n\nDann\n\nEnde.');
});
