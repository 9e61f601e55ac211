/*
 * Works on a cover as an author does and checks that nothing is lost, mixed up or fetched too
 * early. The tests go through undo, dragging, restarts, own pictures, a full or unreadable store
 * and suggestions for the blurb. They act through the fields and the preview, and compare with
 * coverOf, with the metadata or with the stores themselves. Where a test needs a certain answer
 * from outside, it replaces the function in the page: alert, Storage.setItem or callAiTask.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import type { Locator, Page } from '@playwright/test';
import { addWork, openWork, typeAtEnd } from '../support/library';
import { longBook } from '../support/long-book';
import { expect, openStudio, test } from '../support/studio';
import { acknowledge, agree, applyTemplate, coverOf, designCover, openCoverStudio, openTab, switchTo } from './desk';

/** Drags to a point of the front, given in percent. */
async function dragOnFront(page: Page, item: Locator, x: number, y: number) {
  // Percentages below 0 or above 100 are allowed and lead outside the front, which the tests use
  // to reach the limits of a position.
  const front = (await page.locator('#coverFrontPreview').boundingBox())!;
  await item.hover();
  await page.mouse.down();
  // The move goes in four steps, so the page sees a path and not a single jump.
  await page.mouse.move(front.x + (front.width * x) / 100, front.y + (front.height * y) / 100, { steps: 4 });
  await page.mouse.up();
}

test('nothing of the studio is fetched before it opens, and its keys leave the manuscript alone', async ({ studio }) => {
  const fetched: string[] = [];
  // Listens before the studio page is opened, so that requests made while it loads are in the list
  // too.
  studio.on('request', request => fetched.push(request.url()));
  const coverFiles = () => fetched.filter(address => /active-cover|images\/(small|cover)/.test(address));
  await openStudio(studio);
  await typeAtEnd(studio, ' Möwen');
  expect(coverFiles()).toEqual([]);

  await openCoverStudio(studio);
  await expect(studio.locator('#coverImageLayer')).toBeVisible();
  expect(coverFiles()).toContain('http://localhost/images/cover.png');
  // This undo must not reach the manuscript behind the studio; Möwen is looked for there at the
  // end.
  await studio.keyboard.press('Control+z');
  await studio.locator('#coverBlurb').pressSequentially('Ebbe');
  await studio.keyboard.press('Control+z');
  await expect(studio.locator('#coverBlurb')).toHaveValue('Ebb');
  await studio.keyboard.press('Control+Shift+z');
  await expect(studio.locator('#coverBlurb')).toHaveValue('Ebbe');

  await studio.locator('#worksNavBtn').click();
  await expect(studio.locator('#coverStudioPanel')).toBeHidden();
  await expect(studio.locator('#worksSidePanel')).toBeVisible();
  await expect(studio.locator('#pagesStack .page-editor')).toContainText('Möwen');
});

test('on an upright screen the fields stand below the cover, and none has to be looked for', async ({ studio }) => {
  await studio.setViewportSize({ width: 1050, height: 1680 });
  await openCoverStudio(studio);
  for (const part of ['#coverMockup', '#coverTitle', '#coverBlurb']) await expect(studio.locator(part)).toBeInViewport({ ratio: 0.99 });
});

test('however the studio is left, the book stands where it stood, with a tool beside it', async ({ studio }) => {
  await openWork(studio, 'kurz', '<p>Der Nebel kam in jenem Herbst früher als sonst über die Marsch.</p>'.repeat(200));
  // The 121st of 200 paragraphs, far enough down that a jump to the top would put it out of view.
  const passage = studio.locator('#pagesStack .page-editor p').nth(120);
  await passage.click();
  await openCoverStudio(studio);
  await studio.locator('#coverBackBtn').click();
  await expect(passage).toBeInViewport();
  await openCoverStudio(studio);
  await studio.evaluate(() => window.showTintenkateWritingView!());
  await expect(studio.locator('#coachPanelCard')).toBeVisible();
  await expect(passage).toBeInViewport();
});

test('what is dragged, locked, resized and deleted is so after a restart', async ({ studio }) => {
  await designCover(studio);
  const title = studio.locator('#previewTitle');
  // The point lies above the front, so y is held at 1 while x follows the mouse.
  await dragOnFront(studio, title, 40, -5);
  expect((await coverOf(studio)).elements.title).toMatchObject({ x: expect.closeTo(40, 0), y: 1 });
  await expect(studio.locator('.cover-layer-row.active')).toContainText('Buchtitel');
  await studio.keyboard.press('Control+z');
  await dragOnFront(studio, title, 50, 25);
  // The line break belongs to the front alone: the title field and the metadata get a space
  // instead.
  await studio.locator('#coverElementText').fill('Licht\nam Siel');
  await expect(studio.locator('#coverTitle')).toHaveValue('Licht am Siel');
  expect(await studio.evaluate(() => window.TintenkateCoverStudio!.getMetadata())).toMatchObject({ title: 'Licht am Siel' });

  await studio.locator('#coverElementSize').selectText();
  // Typed 30 and raised once gives the 31 expected below.
  await studio.keyboard.type('30');
  await studio.locator('.cover-element-inspector').getByTitle('Erhöhen').click();
  // The title is the element being edited here. Backspace in a field has to change the field's
  // text and must not delete that element, as Delete does with the subtitle once it has been
  // clicked in the preview.
  await studio.locator('#coverAuthor').press('Backspace');
  await expect(title).toBeVisible();
  await studio.locator('#previewSubtitle').click();
  await studio.keyboard.press('Delete');
  for (const layer of ['blurb', 'price']) {
    await studio.locator(`[data-layer="${layer}"]`).click();
    await studio.locator('#coverElementSize').fill('15');
  }
  await studio.locator('#coverAuthor').press('End');
  await studio.keyboard.type('!!');

  await studio.locator('[data-template-filter="ornaments"]').click();
  await studio.getByTitle('Krone', { exact: true }).click();
  const crown = studio.locator('.cover-user-ornament');
  await dragOnFront(studio, crown, 20, 70);
  await studio.locator('#coverLayerFrontBtn').click();
  await studio.getByLabel('Sperren: Krone').click();
  // The crown is locked by now, so this drag must leave it at 20 and 70.
  await dragOnFront(studio, crown, 80, 80);

  const edited = await coverOf(studio);
  expect(edited.elements).toMatchObject({ title: { y: expect.closeTo(25, 0), size: 31 }, subtitle: { visible: false } });
  expect([edited.elements.blurb!.size, edited.elements.price!.size]).toEqual([15, 15]);
  expect(edited.ornaments).toMatchObject([{ x: expect.closeTo(20, 0), y: expect.closeTo(70, 0), locked: true, z: 1 }]);
  await openStudio(studio);
  expect(await coverOf(studio)).toEqual(edited);

  await openCoverStudio(studio);
  await studio.locator('#coverResetBtn').click();
  await agree(studio, 'Cover zurücksetzen');
  await expect(studio.locator('#coverTitle')).toHaveValue('Willkommen');
  await studio.locator('#coverUndoBtn').click();
  // One undo takes back the whole reset, even though the design was made before the restart.
  expect(await coverOf(studio)).toEqual(edited);
});

test('an own picture of up to 7 MB is taken and moved, and stays out of the small store', async ({ studio }, info) => {
  await openCoverStudio(studio);
  await openTab(studio, 'image');
  const choose = (size: number) => {
    const file = info.outputPath(`${size}.png`);
    // Fills the picture up with zeros to exactly the wished size, so that the limit can be tested
    // to the byte.
    writeFileSync(file, Buffer.concat([readFileSync('images/roman.png')], size));
    return studio.locator('#coverImageInput').setInputFiles(file);
  };
  await studio.evaluate(() => (window.alert = message => (document.body.dataset.said = message)));
  await choose(7 * 1024 * 1024 + 1);
  await expect(studio.locator('body')).toHaveAttribute('data-said', /größer als 7 MB/);
  await choose(7 * 1024 * 1024);
  await studio.locator('#coverUndoBtn:enabled').waitFor();

  await studio.locator('#coverImageMoveBtn').click();
  // 130 percent lies right of the front, so the offset stops at 50.
  await dragOnFront(studio, studio.locator('#coverMockup'), 130, 50);
  await expect(studio.locator('#coverImageXValue')).toHaveText('50 %');
  const stored = await studio.evaluate(async () => {
    await window.TintenkateCoverStudio!.getMetadata();
    const id = window.getActiveWorkId!();
    const picture = (await window.dbGet!(`tintenkate.cover.image.${id}`)) as string;
    return { record: JSON.parse(localStorage.getItem(`tintenkate.cover.${id}`)!), length: picture.length };
  });
  expect(stored.record).toMatchObject({ imageOffsetX: 50, templateId: '' });
  // Base64 makes four characters of three bytes: 7,340,032 bytes become about 9.79 million
  // characters, which shows that the whole picture was stored.
  expect([stored.record.image, stored.length > 9_000_000]).toEqual([undefined, true]);
});

test('a full store is told, and the design stays until it can be saved', async ({ studio }) => {
  await openCoverStudio(studio);
  await studio.evaluate(() => {
    const { setItem } = Storage.prototype;
    Storage.prototype.setItem = function (key, value) {
      // Only cover records containing these words fail, so saving works again as soon as the field
      // holds something else.
      if (key.startsWith('tintenkate.cover.') && value.includes('zu viel')) throw new DOMException('voll', 'QuotaExceededError');
      setItem.call(this, key, value);
    };
  });
  await studio.locator('#coverAuthor').fill('zu viel');
  await acknowledge(studio, 'Bitte prüfe den freien Speicherplatz.');
  await expect(studio.locator('#coverSaveStatus')).toHaveText('⚠ Speichern fehlgeschlagen');
  expect((await coverOf(studio)).author).toBe('zu viel');
  await studio.locator('#coverAuthor').fill('Anna');
  await expect(studio.locator('#coverSaveStatus')).toHaveText('Automatisch gespeichert');
});

test('a work whose cover can’t be read neither shows nor exports that of the work before', async ({ studio }) => {
  await designCover(studio);
  await addWork(studio, { id: 'zwei', title: 'Band zwei' });
  await studio.evaluate(() => localStorage.setItem('tintenkate.cover.zwei', '{"title":'));
  await switchTo(studio, 'zwei');
  // Clicked directly, because openCoverStudio waits for the mockup, which has to stay hidden here.
  await studio.locator('#coverNavBtn').click();
  await acknowledge(studio, 'Das Cover konnte nicht gespeichert werden.');
  await expect(studio.locator('#coverLoadFailure')).toBeVisible();
  await expect(studio.locator('#coverMockup')).toBeHidden();
  const answers = await studio.evaluate(async () => {
    // On a slow machine they would open the notice again.
    window.customAlert = async () => {};
    const { getMetadata, getFrontCoverDataUrl, getStateSnapshot } = window.TintenkateCoverStudio!;
    return [(await getMetadata()).author, await getFrontCoverDataUrl(), await getStateSnapshot()];
  });
  // An author or a picture here would mean that the cover of the first work was still in use.
  expect(answers).toEqual(['', '', null]);

  await studio.locator('#coverResetBtn').click();
  await agree(studio, 'Cover zurücksetzen');
  await expect(studio.locator('#previewTitle')).toHaveText('Band zwei');
  await expect(studio.locator('#coverLoadFailure')).toBeHidden();
});

test('blurbs are written from the whole book and never reach the cover of another', async ({ studio }) => {
  await openWork(studio, 'lang', `${longBook()}<p>Am Ende brannte die Lampe.</p>`);
  expect(await studio.evaluate(() => window.TintenkateChapterMode!.isActive())).toBe(true);
  const questions: { prompt: string; answer: (reply: string) => void }[] = [];
  // Holds each question open until the test calls answer, which lets a reply come after the work
  // has changed.
  await studio.exposeFunction('askModel', (_: string, prompt: string) => new Promise(answer => questions.push({ prompt, answer })));
  await studio.evaluate('window.callAiTask = window.askModel');
  const button = studio.locator('#coverGenerateBlurbBtn');
  // The number counts the questions since the start of the test, not since the last call.
  const request = async (number: number) => {
    await button.click();
    await expect.poll(() => questions.length).toBe(number);
    return questions.at(-1)!;
  };
  await openCoverStudio(studio);
  await applyTemplate(studio, 'roman-classic');

  const first = await request(1);
  // The s flag lets the dots cross line ends, so the middle and the end of the book must both be
  // in the prompt, in this order.
  expect(first.prompt).toMatch(/Titel: Das lange Buch\nGenre: Roman\n.*MITTELTEIL.*Am Ende brannte die Lampe\.\n---$/s);
  // The opening sentence is no suggestion: three are expected, and the markup in the second has to
  // show as plain text.
  first.answer('Gern, hier sind sie:\n1. Nebel.\n2. <b>Sturm</b>.\n3. Licht.');
  await expect(studio.locator('.cover-blurb-suggestion')).toHaveCount(3);
  await studio.locator('.cover-blurb-suggestion button').nth(1).click();
  await expect(studio.locator('#previewBlurb.is-selected')).toHaveText('<b>Sturm</b>.');

  const late = await request(2);
  await addWork(studio, { id: 'zwei', title: 'Band zwei' });
  await switchTo(studio, 'zwei');
  await openCoverStudio(studio);
  // The question came from the first work, so its answer must be dropped although the studio is
  // open again.
  late.answer('["Zu spät."]');
  await expect(button).toBeEnabled();
  await expect(studio.locator('.cover-blurb-suggestion')).toHaveCount(0);

  (await request(3)).answer('');
  await expect(studio.locator('#coverBlurbAiStatus')).toHaveText(
    'KI-Klappentext fehlgeschlagen: Die KI hat keine verwertbaren Vorschläge geliefert.',
  );
});
