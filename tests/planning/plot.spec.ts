import type { Locator, Page } from '@playwright/test';
import { strToU8, zipSync } from 'fflate';
import { openWork } from '../support/library';
import { expect, openStudio, test } from '../support/studio';
import { dismiss, drag, refuseKeys, sheet, standInModel, store, stored } from './planning';

const titlePage = '<p data-tk-frontmatter-gap-mm="40">Ebbe</p><div data-manual-page-break="1"><br></div>';
const fiveChapters = [1, 2, 3, 4, 5].map(number => `<h2>Kapitel ${number}</h2><p>Der Nebel kam.</p>`).join('');

test('a strand that the matrix shows pausing is warned of until it is resolved, a refused one stays in its form, and a title page is no chapter', async ({
  studio: page,
}) => {
  await openWork(page, 'a', titlePage + fiveChapters);
  await page.click('#dramaNavBtn');
  await page.click('#addSubplotBtn');
  await page.fill('#subplotTitleInput', '<b>Heft</b>');
  await refuseKeys(page, 'tintenkate.subplots.');
  await page.click('#saveSubplotBtn');
  await dismiss(page, 'Nicht gespeichert');
  await refuseKeys(page, '');
  await page.click('#saveSubplotBtn');
  await expect(page.locator('.subplot-item-row')).toHaveCount(4);

  await page.click('#openSubplotMatrixBtn');
  await expect(page.locator('.matrix-table thead th')).toHaveCount(6);
  const toggle = page.getByRole('button', { name: '<b>Heft</b>, Kapitel 2' });
  await toggle.click();
  await expect(toggle).toHaveAttribute('aria-pressed', 'true');
  await expect(toggle).toBeFocused();
  await page.click('#closeSubplotMatrixBtn');
  await expect(page.locator('.subplot-gap-alert')).toHaveText('⚠️ <b>Heft</b> pausiert seit 3 Kapiteln (zuletzt in Kap. 2)!');
  expect(await page.evaluate(() => window.getChapterStrands!(3).map(({ color }) => color))).toEqual(['#c5a45c', '#c5a45c', '#b66d82']);
  await page.locator('.btn-change-phase').last().selectOption('resolved');
  await expect(page.locator('#subplotGapAlertsContainer')).toBeHidden();
  await expect(page.locator('.subplot-item-row').last()).toContainText('⚪ AufgelöstIn 1 Kapitel aktiv');
});

/** Drags a card by its head to a height within another element, 0 being its top and 1 its foot. */
async function dropOn(page: Page, card: Locator, target: Locator, height: number) {
  await card.locator('.storycard-drag-handle').hover();
  await page.mouse.down();
  const box = (await target.boundingBox())!;
  await page.mouse.move(box.x + box.width / 2, box.y + box.height * height, { steps: 4 });
  await page.mouse.move(box.x + box.width / 2 + 1, box.y + box.height * height);
  await page.mouse.up();
}

for (const zoom of [1, 1.5]) {
  test(`story cards keep one order on board and dock at ${zoom * 100} %, and none falls into the book`, async ({ studio: page }) => {
    await openWork(page, 'a', '<p>Der Nebel kam.</p>');
    const cards = [...'ABC'].map(id => ({ id, title: id, subplotId: id === 'B' ? 'sp_b' : 'sp_main' }));
    await store(page, 'storycards.a', cards);
    await page.evaluate(zoom => window.TintenkateLayout!.setZoom(zoom), zoom);
    await page.click('#dramaNavBtn');
    await page.click('#pinStorycardsDockBtn');
    const dock = page.locator('#pinnedStorycardsDock');
    await drag(page, dock.locator('.pinned-dock-head b'), 2000, -30);
    expect(await dock.boundingBox()).toMatchObject({ x: expect.closeTo(1600 - 270 * zoom, 0), y: 150 * zoom - 30 });

    const inDock = (id: string) => dock.locator(`[data-card-id=${id}]`);
    const titles = page.locator('#storycardsList .storycard-item-head b');
    await dropOn(page, inDock('A'), inDock('C'), 0.8);
    await expect(titles).toHaveText(['B', 'C', 'A']);
    await dropOn(page, inDock('A'), inDock('B'), 0.2);
    await expect(titles).toHaveText(['A', 'B', 'C']);
    await dropOn(page, inDock('A'), sheet(page).locator('p'), 0.5);
    await expect(page.locator('body')).not.toHaveClass(/is-storycard-dragging/);
    await expect(sheet(page)).toHaveText('Der Nebel kam.');

    await page.click('[data-filter=sp_main]');
    await inDock('C').locator('[data-action=up]').click();
    await inDock('C').locator('[data-action=edit]').click();
    await page.selectOption('#scSelectPov', 'Marcus');
    await page.click('#confirmStorycardBtn');
    await expect(inDock('C')).toContainText('👁 Marcus');
    expect(await stored(page, 'storycards.a')).toMatchObject([{ id: 'C', pov: 'Marcus' }, { id: 'A' }, { id: 'B' }]);
  });
}

test('a new story card is seen although the filter would hide it, one of a deleted strand under the strand that it shows', async ({
  studio: page,
}) => {
  await openWork(page, 'a', '<p>Der Nebel kam.</p>');
  await store(page, 'storycards.a', [{ id: 'A', title: 'Alt', subplotId: 'gelöscht' }]);
  await page.click('#dramaNavBtn');
  const titles = page.locator('#storycardsList .storycard-item-head b');
  await page.click('[data-filter=sp_main]');
  await expect(titles).toHaveText(['Alt']);
  await page.click('[data-filter=sp_b]');
  await expect(titles).toHaveCount(0);
  await page.click('#addStorycardBtn');
  await page.mouse.click(5, 5);
  await expect(page.locator('#storycardModal')).toBeHidden();
  await page.click('#addStorycardBtn');
  await page.keyboard.type('Neu');
  await page.keyboard.press('Enter');
  await expect(titles).toHaveText(['Alt', 'Neu']);
  await expect(page.locator('#storycardFilterRow [data-filter=all]')).toHaveClass(/active/);
});

test('a card goes on moving while the same place is clicked, until another row is scrolled there', async ({ studio: page }) => {
  await openWork(page, 'a', '<p>Der Nebel kam.</p>');
  const cards = [...'ABCD'].map(id => ({ id, title: id, subplotId: 'sp_main' }));
  await store(page, 'storycards.a', cards);
  await page.click('#dramaNavBtn');
  await page.locator('#storycardsList [data-card-id=D] [data-action=up]').hover();
  const click = async () => {
    await page.mouse.down();
    await page.mouse.up();
  };
  for (let clicks = 0; clicks < 3; clicks++) await click();
  const titles = page.locator('#storycardsList .storycard-item-head b');
  await expect(titles).toHaveText([...'DABC']);
  await page.mouse.wheel(0, 1);
  await click();
  await expect(titles).toHaveText([...'DACB']);
});

test('the timeline tells ages, and takes from a model only what it can use', async ({ studio: page }) => {
  await openWork(page, 'a', '<p>Der Nebel kam.</p>');
  const reply = await standInModel(page);
  await page.click('#dramaNavBtn');
  await page.click('#addTimelineEventBtn');
  await page.fill('#tlEventTitleInput', 'Abschied');
  await page.selectOption('#tlEventTypeInput', 'future');
  await page.fill('#tlEventDateInput', 'März 1900');
  await page.fill('#tlEventCharsInput', 'Marc; Jonte');
  await page.click('#saveTimelineEventBtn');
  const names = page.locator('.timeline-names > span');
  await expect(names).toHaveText(['👤 Marcus (damals 14 J.)', '👤 Marcus (34 J. alt)', '👤 Marc (in Zukunft 40 J.)', '👤 Jonte']);
  await page.locator('.timeline-event').last().getByTitle('Bearbeiten').click();
  await page.fill('#tlEventDateInput', '');
  await page.click('#saveTimelineEventBtn');
  await expect(page.locator('.timeline-date').last()).toHaveText('📅 Zeitpunkt');
  await page.locator('.timeline-event').last().getByTitle('Ins Buch einfügen').click();
  await expect(sheet(page).locator('p').last()).toHaveText('[Zeitpunkt: Abschied]');

  // What is typed outlives the event that it is about, and a second press on the form's button.
  await page.locator('.timeline-event').last().getByTitle('Bearbeiten').click();
  await page.fill('#tlEventDescInput', 'Sie winkte nicht.');
  await page.locator('.timeline-event').last().getByTitle('Löschen').click();
  await page.click('#uConfirmBtn');
  await page.click('#saveTimelineEventBtn');
  await expect(page.locator('.timeline-event').last()).toContainText('Sie winkte nicht.');
  await page.click('#addTimelineEventBtn');
  await page.fill('#tlEventTitleInput', 'Halb');
  await page.click('#addTimelineEventBtn');
  await page.click('#addTimelineEventBtn');
  await expect(page.locator('#tlEventTitleInput')).toHaveValue('Halb');
  // It is stored when she turns to another event, and so is what she changes in that.
  const event = (title: string) => page.locator('.timeline-event').filter({ hasText: title });
  const [first, last] = [event('Brand des Waisenhauses'), event('Abschied')];
  await first.getByTitle('Bearbeiten').click();
  await expect(event('Halb')).toHaveCount(1);
  await page.fill('#tlEventChapterInput', 'Prolog');
  await last.getByTitle('Bearbeiten').click();
  await expect(page.locator('#tlEventTitleInput')).toHaveValue('Abschied');
  await page.fill('#tlEventYearInput', '44 v. Chr.');
  await page.click('#saveTimelineEventBtn');
  await expect(last.locator('.timeline-date')).toHaveText('📅 44 v. Chr.');
  await first.getByTitle('Bearbeiten').click();
  await expect(page.locator('#tlEventChapterInput')).toHaveValue('Prolog');
  // What she has deleted doesn't come back with it.
  await page.fill('#tlEventDescInput', 'Es roch nach Rauch.');
  await first.getByTitle('Löschen').click();
  await page.click('#uConfirmBtn');
  await last.getByTitle('Bearbeiten').click();
  await expect(first).toHaveCount(0);
  await page.click('#cancelTimelineEventBtn');

  await page.click('#scanTimelineAiBtn');
  await reply('Dazu kann ich nichts sagen.');
  await dismiss(page, 'keine verwertbaren Daten');
  await page.click('#scanTimelineAiBtn');
  const flood = '[{"title": "Flut", "year": "1862", "type": "backstory", "chars": ["Marcus", "Ilse"]}, 7]';
  await reply(flood);
  await dismiss(page, '✓ 1 Ereignis erfolgreich');
  await page.click('#scanTimelineAiBtn');
  await reply(flood);
  await dismiss(page, '1 gefundenes Ereignis steht schon auf der Timeline.');
  await expect(page.locator('.timeline-event').first()).toContainText('Marcus (damals 2 J.)');
  expect(await stored(page, 'timeline.a')).toMatchObject([
    {},
    { title: 'Abschied', year: null },
    { title: 'Halb' },
    { year: 1862, chars: 'Marcus, Ilse' },
  ]);
});

test('on a full board a new event comes into sight, and each tells its year', async ({ studio: page }) => {
  await openWork(page, 'a', '<p>Der Nebel kam.</p>');
  const event = (year: number) => ({
    id: `tl_${year}`,
    title: 'Flut',
    type: 'present',
    date: '12. März',
    year,
    chapter: '',
    chars: '',
    desc: '',
  });
  await store(
    page,
    'timeline.a',
    Array.from({ length: 40 }, (_, index) => event(1880 + index)),
  );
  await page.click('#dramaNavBtn');
  await expect(page.locator('.timeline-date').first()).toHaveText('📅 12. März · 1880');
  await page.click('[data-tlview=flashback]');
  await page.click('#addTimelineEventBtn');
  await page.fill('#tlEventTitleInput', 'Abschied');
  await page.fill('#tlEventDateInput', 'Mai 1950');
  await page.fill('#tlEventYearInput', '1950');
  await page.click('#saveTimelineEventBtn');
  await expect(page.locator('.timeline-date').last()).toHaveText('📅 Mai 1950');
  await expect(page.locator('.timeline-event').last()).toBeInViewport();
  // What follows in the panel stays within reach.
  expect((await page.locator('#timelineEventsContainer').boundingBox())!.height).toBeLessThan(800);
});

test('on a full board a card that is moved by keys stays in sight, and a new one is seen in the dock, too', async ({ studio: page }) => {
  await openWork(page, 'a', '<p>Der Nebel kam.</p>');
  const cards = Array.from({ length: 30 }, (_, index) => ({
    id: `sc_${index}`,
    title: `Szene ${index}`,
    subplotId: index % 2 ? 'sp_b' : 'sp_main',
  }));
  await store(page, 'storycards.a', cards);
  await page.click('#dramaNavBtn');
  await page.click('#pinStorycardsDockBtn');
  await page.click('[data-filter=sp_b]');
  for (const list of ['#storycardsList', '#pinnedStorycardsContainer']) {
    const down = page.locator(`${list} [data-card-id=sc_1] [data-action=down]`);
    await down.focus();
    for (let times = 0; times < 6; times++) await page.keyboard.press('Enter');
    await expect(down).toBeFocused();
    await expect(down).toBeInViewport({ ratio: 1 });
  }
  await page.click('#addStorycardBtn');
  await page.press('#scInputTitle', 'Enter');
  await expect(page.locator('#pinnedStorycardsContainer .storycard-item').last()).toBeInViewport({ ratio: 0.9 });
});

test('a plot tool sends the sheet once, never the page view, and only a finished answer gets into the book', async ({ studio: page }) => {
  await openWork(page, 'a', '<p>Der Nebel kam.</p><p>Er blieb.</p>');
  const reply = await standInModel(page);
  await page.keyboard.press('Control+Shift+P');
  await expect(page.locator('.preview-page-editor').first()).toBeVisible();
  await page.keyboard.press('Control+Shift+P');
  await page.click('#dramaNavBtn');
  await page.click('#checkLogicGapsBtn');
  const request = await reply(new Error('Kein Modell'));
  expect(request).toMatchObject({ task: 'drama', prompt: 'Decke Logikfehler auf: """Der Nebel kam.\n\nEr blieb."""' });
  await expect(page.locator('#dramaModalContent')).toHaveText('Kein Modell');
  await page.click('#insertDramaResultBtn');
  await dismiss(page, 'Noch kein Ergebnis');
  await page.keyboard.press('Escape');

  const paragraph = `<w:p><w:r><w:t>${'Im ersten Band brach der Deich. '.repeat(3)}</w:t></w:r></w:p>`;
  const document = `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body>${paragraph}</w:body></w:document>`;
  const load = (name: string, bytes: Uint8Array) =>
    page.setInputFiles('#book1FileInput', { name, mimeType: '', buffer: Buffer.from(bytes) });
  await load('eins.docx', zipSync({ 'word/document.xml': strToU8(document) }));
  await dismiss(page, '95 Zeichen bereit');
  await load(
    'eins.json',
    strToU8(JSON.stringify({ work: {}, data: { pages: [`<p>${'Im ersten Band brach der Deich. '.repeat(3)}</p>`] } })),
  );
  await dismiss(page, '95 Zeichen bereit');
  await load('kurz.txt', strToU8('x'.repeat(79)));
  await dismiss(page, 'Zu wenig Text');
  await load('kaputt.pdf', strToU8('kein PDF'));
  await dismiss(page, 'Band 1 konnte nicht gelesen werden');
  await page.click('#forgeSequelBtn');
  expect((await reply(' Band zwei. ')).prompt).toContain('"""\nIm ersten Band');
  await expect(page.locator('#dramaModalTitle')).toHaveText('Sequel-Plot (Band 2)');
  await page.click('#insertDramaResultBtn');
  await expect(sheet(page)).toContainText('Er blieb.Band zwei.');
});

test('what is written on a story card is stored at once, however it is closed, and only "Abbrechen" takes it back', async ({
  studio: page,
}) => {
  await openWork(page, 'a', '<p>Der Nebel kam.</p>');
  await page.click('#dramaNavBtn');
  const cards = page.locator('#storycardsList .storycard-item-body');
  const edit = () => cards.first().locator('..').locator('[data-action=edit]').click();
  const text = page.locator('#scInputText');
  const close = [() => page.click('#closeStorycardModalBtn'), () => page.keyboard.press('Escape'), () => page.mouse.click(5, 5)];
  for (const [index, closeDialog] of close.entries()) {
    await edit();
    await text.fill(`Das Alibi stimmt nicht (${index}).`);
    await closeDialog();
    await expect(page.locator('#storycardModal')).toBeHidden();
    await expect(cards).toHaveText([`Das Alibi stimmt nicht (${index}).`]);
  }
  await edit();
  await text.fill('Doch.');
  await page.click('#cancelStorycardBtn');
  await expect(cards).toHaveText(['Das Alibi stimmt nicht (2).']);

  const begin = async (words: string) => {
    await page.click('#addStorycardBtn');
    if (words) await text.fill(words);
  };
  await begin('');
  await page.click('#closeStorycardModalBtn');
  await begin('Verworfen.');
  await page.click('#cancelStorycardBtn');
  await expect(cards).toHaveCount(1);
  await begin('Die Flut kommt.');
  await openStudio(page);
  expect(await stored(page, 'storycards.a')).toMatchObject([{}, { title: 'Szene 2', text: 'Die Flut kommt.' }]);
});
