/*
 * These tests work the library as an author would, with cards, menus, search, covers and dialogs,
 * and compare what is shown with what loadAllWorks returns. Works are mostly put in by addWork,
 * while the open one stands in the hero and not among the cards. Many tests leave unsaved words in
 * the open sheet first, so that a library action which reloads or replaces the text is noticed.
 * Failing or full storage is produced inside the page, by a patched setItem or by really filling
 * localStorage.
 */
import type { Page } from '@playwright/test';
import { addWork, typeAtEnd } from '../support/library';
import { expect, openStudio, test } from '../support/studio';

const sheet = (page: Page) => page.locator('#pagesStack .page-editor');
/**
 * The exact heading keeps a search for "Nebel" from also finding "Seenebel". The locator is
 * evaluated anew at each use, so it stops matching once the work has been renamed.
 */
const card = (page: Page, title: string) =>
  page.locator('.library-work-card', { has: page.getByRole('heading', { name: title, exact: true }) });
const hero = (page: Page) => page.locator('.work-library-hero');
const titles = (page: Page) => page.evaluate(() => window.loadAllWorks!().map(work => work.title));

/**
 * The entry is looked for in whichever popover is open on the page, not inside the given card, so
 * no other menu may be open at that moment.
 */
async function choose(page: Page, book: ReturnType<typeof card>, entry: string) {
  await book.locator('summary').click();
  await page.locator('.library-more-menu [popover]:popover-open').getByRole('button', { name: entry, exact: true }).click();
}

test('one new book is made, however often its author confirms, and its title is text', async ({ studio }) => {
  await typeAtEnd(studio, ' Noch nicht gespeichert.');
  await studio.locator('.projectname').click();
  await studio.locator('#newWorkGenreInput').fill('Krimi');
  await studio.locator('#newWorkTitleInput').fill(' <b>Watt</b> & Meer ');
  await studio.keyboard.press('Enter');
  // The second Enter follows without waiting for the first to take effect. The list of titles
  // below has to contain the new book only once.
  await studio.keyboard.press('Enter');
  await expect(sheet(studio)).toHaveText('--- <b>Watt</b> & Meer ---');
  await expect(sheet(studio)).toBeFocused();
  await studio.keyboard.type('Ebbe.');
  await expect(sheet(studio)).toHaveText('--- <b>Watt</b> & Meer ---Ebbe.');
  await expect(hero(studio).locator('h3')).toHaveText('<b>Watt</b> & Meer');
  // This comparison is exact, unlike toHaveText, which forgives blanks at the ends. It shows that
  // the spaces around the typed title were cut off and the tags kept as plain characters.
  expect(await titles(studio)).toEqual(['<b>Watt</b> & Meer', 'Willkommen']);

  await studio.locator('#createNewWorkBtn').click();
  // The dialog forgets the last title but keeps the last genre.
  await expect(studio.locator('#newWorkTitleInput')).toHaveValue('');
  await expect(studio.locator('#newWorkGenreInput')).toHaveValue('Krimi');
  await studio.keyboard.press('Escape');
  await expect(studio.locator('#newWorkModal')).toBeHidden();
  await card(studio, 'Willkommen').dblclick();
  // Nothing in this test saved these words by hand, so making the new book must have stored them
  // before the sheet changed.
  await expect(sheet(studio)).toContainText('Noch nicht gespeichert.');
});

test('works are found, filtered, renamed and marked, and the open text stays untouched', async ({ studio }) => {
  // 1204 of 2000 words are 60.2 percent, shown as 60 %. The same 1204 plus the few words of the
  // welcome text give the total of 1.2xx or so, of which the pattern fixes only the thousand.
  await addWork(studio, { id: 'work_1', title: 'Moorkind', genre: 'Krimi', status: 'idea', wordCount: 1204, goal: 2000 });
  await addWork(studio, { id: 'work_12', title: 'Nebel', updatedAt: Date.now() - 86_400_000 * 40 });
  await typeAtEnd(studio, ' Ungesichert.');
  await expect(studio.locator('#worksStatsBadge')).toHaveText(/^3 Werke · 1\.\d{3} Wörter$/);
  await expect(card(studio, 'Moorkind')).toContainText('60 %');

  // The word is in the genre and not in the title, and differs in case and by a leading blank, so
  // the search has to cover all three.
  await studio.locator('#worksSearchInput').fill(' KRIMI');
  await expect(studio.locator('#worksListContainer h4')).toHaveText(['Moorkind']);
  await expect(studio.locator('.library-section-heading')).toHaveText('DEINE WERKE1');
  await studio.getByRole('button', { name: '🟡 In Arbeit' }).click();
  // Search and status filter apply together: Moorkind matches the search but is still an idea.
  // With the search emptied, Nebel remains, which was added without a status and counts as "In
  // Arbeit".
  await expect(studio.locator('#worksListContainer')).toContainText('Kein Werk gefunden');
  await studio.locator('#worksSearchInput').fill('');
  await expect(studio.locator('#worksListContainer h4')).toHaveText(['Nebel']);
  await studio.getByRole('button', { name: 'Alle', exact: true }).click();

  const badge = card(studio, 'Moorkind').locator('.library-status-badge');
  // Each click moves the badge on by one status, starting from the idea that Moorkind was added
  // with.
  for (const status of ['In Arbeit', 'Überarbeiten', 'Fertig']) {
    await badge.click();
    await expect(badge).toHaveText(status);
  }

  await choose(studio, card(studio, 'Nebel'), 'Umbenennen');
  await expect(studio.locator('.library-more-menu :popover-open')).toHaveCount(0);
  // Nothing clears the field first, so the typing has to replace the old title; otherwise the
  // result would be "NebelSeenebel". Shift+Enter must not leave a trace in it either.
  await studio.keyboard.type('  Seenebel ');
  await studio.keyboard.press('Shift+Enter');
  await studio.keyboard.press('Enter');
  await expect(studio.locator('#worksListContainer h4')).toHaveText(['Seenebel', 'Moorkind']);
  await expect(sheet(studio)).toContainText('Ungesichert.');
});

test('a deleted work is gone with all that was its own, and nothing of another one is', async ({ studio }) => {
  // One id is the beginning of the other. A deletion that took every key starting with work_1
  // would also take the comments and versions of work_12.
  for (const id of ['work_1', 'work_12']) {
    await addWork(studio, { id, title: `Buch ${id}` });
    await studio.evaluate(id => localStorage.setItem(`tintenkate.comments.${id}`, '[]'), id);
    await studio.evaluate(id => window.dbSet!(`tintenkate.snapshots.${id}.text`, id), id);
  }
  await typeAtEnd(studio, ' Ungesichert.');
  await choose(studio, card(studio, 'Buch work_1'), 'Löschen');
  await expect(studio.locator('#universalConfirmModal')).toContainText('„Buch work_1“ wirklich unwiderruflich');
  await studio.getByRole('button', { name: '🗑️ Unwiderruflich löschen' }).click();
  await expect(card(studio, 'Buch work_1')).toHaveCount(0);
  // This function is handed to evaluate and runs in the page, so it can't use variables of the
  // test. The poll is needed because the stored versions may go later than the card.
  const versionTexts = () => Promise.all(['work_1', 'work_12'].map(id => window.dbGet!(`tintenkate.snapshots.${id}.text`)));
  await expect.poll(() => studio.evaluate(versionTexts)).toEqual([null, 'work_12']);
  // The pattern matches the keys of both works, and the limit of 30 leaves out longer ones; the
  // key of work_12 has 27 characters. Only that one may remain.
  expect(
    await studio.evaluate(() => Object.keys(localStorage).filter(key => /^tintenkate\.comments\.work_1/.test(key) && key.length < 30)),
  ).toEqual(['tintenkate.comments.work_12']);
  await expect(sheet(studio)).toContainText('Ungesichert.');
});

test('deleting the open work opens the next one, deleting the last one gives a fresh start, and no timer brings either back', async ({
  studio,
}) => {
  await addWork(studio, { id: 'work_b', title: 'Nebel', updatedAt: 5 });
  const remove = async () => {
    await choose(studio, hero(studio), 'Löschen');
    await studio.getByRole('button', { name: '🗑️ Unwiderruflich löschen' }).click();
  };
  // The metadata follow two seconds after the last key.
  await studio.clock.install();
  const welcomeId = await studio.evaluate(() => window.getActiveWorkId!());
  await typeAtEnd(studio, ' Eigener Text.');
  // A checkpoint holds it already, and belongs to the work that is deleted now.
  await studio.clock.runFor(1700);
  await expect.poll(() => studio.evaluate(id => window.dbGet!(`tintenkate.recovery.v2.${id}`), welcomeId)).not.toBeNull();
  await remove();
  await expect(sheet(studio)).toHaveText('Nebel');
  await studio.clock.runFor(2500);
  expect(await titles(studio)).toEqual(['Nebel']);

  await remove();
  await expect(sheet(studio)).toContainText('Willkommen in der Tintenkate');
  // The new welcome work must not pick up the checkpoint or the text of the deleted one.
  await expect(sheet(studio)).not.toContainText('Eigener Text.');
  await studio.clock.runFor(2500);
  expect(await titles(studio)).toEqual(['Willkommen']);
  // No click comes before, so the cursor must already be in the fresh sheet, in an empty first
  // paragraph.
  await studio.keyboard.type('Neu begonnen.');
  await expect(sheet(studio).locator('p').first()).toHaveText('Neu begonnen.');
  await studio.evaluate(() => window.saveLocal!());
  await openStudio(studio);
  await expect(sheet(studio)).toContainText('Neu begonnen.');
});

test('a full store refuses every change of the library aloud, and leaves it as it was', async ({ studio }) => {
  await addWork(studio, { id: 'work_b', title: 'Nebel' });
  const before = await titles(studio);
  await studio.evaluate(() => {
    const { setItem } = Storage.prototype;
    // Only the key of the library list is refused; other writes still go through to the kept
    // original. It has to be a function and not an arrow, because setItem needs its storage object
    // as this.
    Storage.prototype.setItem = function (key, value) {
      if (key === 'tintenkate.works') throw new DOMException('Voll', 'QuotaExceededError');
      setItem.call(this, key, value);
    };
  });
  // Closing the alert is part of the check, so that the next action starts without a dialog in
  // front of it.
  const refused = async () => {
    await expect(studio.locator('#universalAlertModal')).toContainText('Deine Bibliothek ist, wie sie war.');
    await studio.keyboard.press('Escape');
    expect(await titles(studio)).toEqual(before);
  };
  await card(studio, 'Nebel').locator('.library-status-badge').click();
  await refused();
  await choose(studio, card(studio, 'Nebel'), 'Löschen');
  await studio.getByRole('button', { name: '🗑️ Unwiderruflich löschen' }).click();
  await refused();
  await studio.locator('#createNewWorkBtn').click();
  await studio.locator('#confirmNewWorkBtn').click();
  await refused();
  // The Escape inside refused closes the alert alone. The dialog for the new book stays open
  // behind it.
  await expect(studio.locator('#newWorkModal')).toBeVisible();
});

test('copies of closed books make room when the store is full, those of the open one stay', async ({ studio }) => {
  await addWork(studio, { id: 'work_b', title: 'Nebel' });
  await studio.evaluate(() => {
    // The sample has 7 characters, so a copy holds about 175,000, and each round of the loop
    // stores two of them. Book 0 stands for the open work, whose copies are written first and so
    // find room.
    const copy = JSON.stringify({ version: 1, savedAt: 1, pages: ['„Wört“ '.repeat(25_000)] });
    const open = window.getActiveWorkId!();
    try {
      // The loop has no end of its own; it stops when setItem throws because the store is full.
      for (let book = 0; ; book++) {
        for (const kind of ['', 'v2.']) localStorage.setItem(`tintenkate.recovery.${kind}${book ? `work_${book}` : open}`, copy);
      }
    } catch {}
    // The gap that was too small for another copy is filled with ever shorter pieces: 100,000,
    // 50,000 and so on down to 1, each length until it no longer fits. The number of entries is
    // part of the key, so every piece gets a new one. After length 1 the halving gives 0 and the
    // loop ends.
    for (let length = 100_000; length >= 1; length = Math.floor(length / 2)) {
      try {
        for (;;) localStorage.setItem(`tintenkate.test.${localStorage.length}`, 'x'.repeat(length));
      } catch {}
    }
  });
  // The new status has to be written to the library, for which there is no room until something
  // else is given up.
  await card(studio, 'Nebel').locator('.library-status-badge').click();
  await expect(card(studio, 'Nebel').locator('.library-status-badge')).toHaveText('Überarbeiten');
  const copies = await studio.evaluate(() => Object.keys(localStorage).filter(key => key.startsWith('tintenkate.recovery.')));
  expect(copies).toContain(`tintenkate.recovery.${await studio.evaluate(() => window.getActiveWorkId!())}`);
  expect(copies).not.toContain('tintenkate.recovery.work_1');
});

test('a double click on the button opens a book once', async ({ studio }) => {
  await addWork(studio, { id: 'work_b', title: 'Nebel' });
  // The counter is read before and after, so openings that happened earlier don't matter.
  const openings = () => studio.evaluate(() => window.TintenkateWerkwechselDiagnose!().attempts);
  const before = await openings();
  await card(studio, 'Nebel').getByText('Öffnen').dblclick();
  await expect(hero(studio).locator('h3')).toHaveText('Nebel');
  // Without waiting for the session to be free, a second opening that began late could be missed
  // by the count.
  await studio.evaluate(() => window.TintenkateSession!.whenFree());
  expect(await openings()).toBe(before + 1);
});

/** Chooses a picture whose left third is red, its middle green, its right blue. */
async function chooseCover(page: Page, book: ReturnType<typeof card>, entry: string) {
  const picture = await page.evaluate(() => {
    // Three stripes of 600 pixels each are as wide as the finished cover, so every position of the
    // crop can be told from its edge colours.
    const canvas = Object.assign(document.createElement('canvas'), { width: 1800, height: 900 });
    const context = canvas.getContext('2d')!;
    for (const [index, colour] of ['#f00', '#0f0', '#00f'].entries()) {
      context.fillStyle = colour;
      context.fillRect(index * 600, 0, 600, 900);
    }
    return canvas.toDataURL().split(',')[1]!;
  });
  // The wait is started before the click and awaited only afterwards. Awaiting it here would hang,
  // and starting it later could miss the event.
  const chooser = page.waitForEvent('filechooser');
  await choose(page, book, entry);
  await (await chooser).setFiles({ name: 'bild.png', mimeType: 'image/png', buffer: Buffer.from(picture, 'base64') });
}

/** The colours at the left and the right edge of the cover that a book shows. */
const edges = (book: ReturnType<typeof card>) =>
  book.locator('.library-cover-real img').evaluate(async (image: HTMLImageElement) => {
    // Size and pixels can only be relied on once the picture is decoded.
    await image.decode();
    const canvas = Object.assign(document.createElement('canvas'), { width: image.naturalWidth, height: image.naturalHeight });
    const context = canvas.getContext('2d')!;
    context.drawImage(image, 0, 0);
    // Row 450 is half way down the 900 pixels. JPEG changes colours slightly, so each channel is
    // rounded to 0 or 1: red becomes "100" and green "010".
    const colour = (x: number) => [...context.getImageData(x, 450, 1, 1).data.slice(0, 3)].map(part => (part > 128 ? 1 : 0)).join('');
    return [canvas.width, canvas.height, colour(10), colour(590)];
  });

test('the cover is exactly what the stage showed, also with a larger interface, and the library only names it', async ({ studio }) => {
  await studio.evaluate(() => document.documentElement.style.setProperty('--kt-zoom', '1.2'));
  await addWork(studio, { id: 'work_b', title: 'Nebel' });
  const nebel = card(studio, 'Nebel');
  await chooseCover(studio, nebel, 'Cover auswählen');
  const stage = (await studio.locator('.cover-crop-stage').boundingBox())!;
  // At first the stage shows the green part; half a stage to the right, half of it is red.
  await studio.mouse.move(stage.x + 20, stage.y + 100);
  await studio.mouse.down();
  // At first the cover takes in columns 600 to 1200 of the picture. Dragging by half a stage
  // shifts this by 300, to 300 to 900, so column 10 of the cover falls into red and column 590
  // into green. With the larger interface a mix-up of screen and layout pixels would move these
  // edges.
  await studio.mouse.move(stage.x + 20 + stage.width / 2, stage.y + 160, { steps: 4 });
  await studio.mouse.up();
  await studio.getByRole('button', { name: '✓ Cover übernehmen' }).click();
  await expect(nebel.locator('img')).toHaveAttribute('src', /^data:image\/jpeg/);
  expect(await edges(nebel)).toEqual([600, 900, '100', '010']);
  // A data URL of the picture would be far longer than 60 characters; the entry may hold only a
  // short key to it.
  expect(await studio.evaluate(() => window.loadAllWorks!().find(work => work.id === 'work_b')!.coverImage!.length)).toBeLessThan(60);

  await chooseCover(studio, nebel, 'Cover ändern');
  await studio.keyboard.press('Escape');
  expect(await edges(nebel)).toEqual([600, 900, '100', '010']);
  await openStudio(studio);
  expect(await edges(nebel)).toEqual([600, 900, '100', '010']);
  await choose(studio, nebel, 'Cover entfernen');
  // The same words appear twice, first as the menu entry and then on the button that confirms the
  // removal.
  await studio.getByRole('button', { name: 'Cover entfernen' }).click();
  await expect(nebel.locator('.library-cover i')).toHaveText('N');
  await addWork(studio, { id: 'work_c', title: 'Der lange Weg nach Hause über das Gebirge' });
  // The long title is cut between two words, not inside one.
  await expect(card(studio, 'Der lange Weg nach Hause über das Gebirge').locator('.library-cover b')).toHaveText(
    'Der lange Weg nach Hause über …',
  );
  await addWork(studio, { id: 'work_d', title: 'EINE KURZE GESCHICHTE' });
  const capitals = card(studio, 'EINE KURZE GESCHICHTE').locator('.library-cover b');
  // Content wider than its box would make scrollWidth larger than clientWidth; 0 means that the
  // wide capitals fit.
  expect(await capitals.evaluate(title => title.scrollWidth - title.clientWidth)).toBe(0);
});

test('two hundred works with covers are all listed, and the search finds one among them', async ({ studio }) => {
  await studio.evaluate(async () => {
    const picture = `data:image/jpeg;base64,${'A'.repeat(100_000)}`;
    const now = Date.now();
    const works = Array.from({ length: 200 }, (_, index) => ({
      id: `work_${index}`,
      title: `Buch ${index}`,
      genre: 'Roman',
      goal: 1000,
      wordCount: index,
      createdAt: now,
      updatedAt: now - index * 1000,
      pageSize: 'a5' as const,
      orientation: 'portrait' as const,
      coverImage: `tintenkate.workCover.work_${index}.1`,
    }));
    // The pictures are stored before the list that refers to them, so no card is drawn while its
    // cover is still absent.
    for (const { coverImage } of works) await window.dbSet!(coverImage, picture);
    window.saveAllWorks!([...window.loadAllWorks!(), ...works]);
  });
  // The library now has 201 works, but the open one is in the hero and has no card.
  await expect(studio.locator('.library-work-card')).toHaveCount(200);
  await studio.locator('#worksSearchInput').fill('buch 199');
  await expect(studio.locator('.library-work-card')).toHaveCount(1);
});
