/*
 * Guards the author's place in the text: caret, line height on the screen and keyboard focus must
 * outlast searches, panels, zoom, other views and chapter mode. The helpers read the caret from
 * the editor's own state and its position from the window, so most tests note a value, change
 * something and compare. Because layout settles late, comparisons either poll or first let time
 * pass. A short book with two chapters serves the ordinary cases, a long one those of chapter
 * mode.
 */
import type { Page } from '@playwright/test';
import { openWork } from '../support/library';
import { expect, letTimePass, test } from '../support/studio';

// The size is fixed because later numbers rest on it: 1366 is the right edge in the banner test,
// and the middle range for the caret fits a height of 768.
test.use({ viewport: { width: 1366, height: 768 } });

const sentence = 'Der Wind ging über den Deich, und im Hafen schlugen die Leinen an die Masten. ';
/**
 * The x after the number closes the label, so a search for b4x does not also hit b40x.
 */
const paragraphs = (name: string, count: number) =>
  Array.from({ length: count }, (_, index) => `<p>${name}${index}x ${sentence.repeat(6)}</p>`).join('');
const shortBook = `<h2>Eins</h2>${paragraphs('a', 60)}<h2>Zwei</h2>${paragraphs('b', 60)}`;
/** Opens in chapter mode, and its second chapter has several parts. */
const longBook = `<h2>Eins</h2><ul><li>Tau</li><li>Teer</li></ul>${paragraphs('a', 8)}<h2>Zwei</h2>${paragraphs('b', 400)}`;

const sheet = (page: Page) => page.locator('#pagesStack .page-editor');
const caretTop = (page: Page) =>
  page.evaluate(() => {
    const { view } = window.EditorBridge!.getEditor()!;
    // The coordinates are relative to the window, not to the document, so they change when the
    // text scrolls under a resting caret.
    return view.coordsAtPos(view.state.selection.head).top;
  });
const caretParagraph = (page: Page) => page.evaluate(() => window.EditorBridge!.getEditor()!.state.selection.$head.parent.textContent);

async function clickInto(page: Page, start: string) {
  const paragraph = sheet(page).locator('p', { hasText: start });
  await paragraph.evaluate(element => element.scrollIntoView({ block: 'center' }));
  // The click lands a few lines down inside the paragraph and not on its first line. The poll then
  // waits until the editor has taken over the new selection.
  await paragraph.click({ position: { x: 2, y: 108 } });
  await expect.poll(() => caretParagraph(page)).toContain(start);
}

async function expectCaretInView(page: Page) {
  // Distance from 440 below 310 means a caret between 130 and 750, which keeps it inside the 768
  // pixel window and away from its upper edge.
  await expect.poll(async () => Math.abs((await caretTop(page)) - 440)).toBeLessThan(310);
}

test('a search leaves the sheet its width and the author at the hit', async ({ studio }) => {
  await openWork(studio, 'kurz', shortBook);
  const width = async () => (await sheet(studio).boundingBox())!.width;
  const before = await width();
  await studio.keyboard.press('Control+f');
  await expect(studio.locator('.right-panel')).toBeHidden();
  expect(await width()).toBe(before);
  // The label occurs once in the book, so exactly one result is expected and Enter has a single
  // place to go.
  await studio.fill('#findInput', 'b40x');
  await expect(studio.locator('.search-result-item')).toHaveCount(1);
  await studio.keyboard.press('Enter');
  await expect.poll(() => caretParagraph(studio)).toContain('b40x');
  await studio.keyboard.press('Escape');
  await expect(studio.locator('.right-panel')).toBeVisible();
  await expect(sheet(studio)).toBeFocused();
  await expectCaretInView(studio);
});

test('the line that is written or read keeps its height through drawers, ribbon, zoom, window sizes and layouts', async ({ studio }) => {
  await openWork(studio, 'kurz', shortBook);
  await clickInto(studio, 'b30x');
  // The hand needs a moment from the text to the window's edge.
  await letTimePass(studio, 220);
  const before = await caretTop(studio);
  // The changes pile up on one another, and each is compared with the first position, not with the
  // previous one. Small shifts therefore cannot add up unnoticed over the ten steps: together they
  // must stay below 3 pixels.
  const changes = {
    'a narrow window': () => studio.setViewportSize({ width: 1100, height: 768 }),
    'a drawer': () => studio.click('#rechercheToggleBtn'),
    'a larger interface': () => studio.evaluate(() => window.TintenkateLayout!.setZoom(1.1)),
    'the ribbon': () => studio.click('[data-ribbon-tab=insert]'),
    'a wide window': () => studio.setViewportSize({ width: 1366, height: 768 }),
    'larger letters': () => studio.locator('#menuZoomIn').dispatchEvent('click'),
    'other margins': () => studio.locator('[data-preset=book]').dispatchEvent('click'),
    'narrow lines': () => studio.locator('#layoutLineHeight').selectOption('1', { force: true }),
    'another format': () => studio.locator('#layoutPageSize').selectOption('reclam', { force: true }),
    'no hyphens': () => studio.locator('#toggleHyphenBtn').dispatchEvent('click'),
  };
  for (const [name, change] of Object.entries(changes)) {
    await change();
    await letTimePass(studio, 320);
    expect(Math.abs((await caretTop(studio)) - before), name).toBeLessThan(3);
  }
  // Now the case of reading: the caret stays far away at b30x, while another paragraph has been
  // scrolled to the middle. That paragraph, not the caret, must remain in view when the window
  // narrows.
  const read = sheet(studio).locator('p', { hasText: 'a30x' });
  await read.evaluate(element => element.scrollIntoView({ block: 'center' }));
  await letTimePass(studio, 0);
  await studio.setViewportSize({ width: 1000, height: 768 });
  await letTimePass(studio, 320);
  await expect(read).toBeInViewport({ ratio: 0.5 });
});

test('who comes back from another view goes on in the same line, with the caret where it was', async ({ studio }) => {
  await openWork(studio, 'kurz', shortBook);
  await clickInto(studio, 'b30x');
  await letTimePass(studio, 220);
  const before = await caretTop(studio);
  // Each view is listed with what opens it and what leads back. Escape is a key and not a
  // selector, which the loop treats separately.
  const views = {
    '#pagePreviewView': ['#menuViewPages', '#backToWritingBtn'],
    '#birdEyeStandalone': ['#menuViewBirdEye', 'Escape'],
    '#coverStudioPanel': ['#coverNavBtn', '#coverBackBtn'],
    '#systemPanel': ['#systemNavBtn', '#lektorNavBtn'],
  } as const;
  for (const [view, [opener, closer]] of Object.entries(views)) {
    await studio.locator(opener).dispatchEvent('click');
    await expect(studio.locator(view)).toBeVisible();
    await expect(sheet(studio)).toBeHidden();
    // Who looks at pages also clicks on them and scrolls.
    if (view === '#pagePreviewView') await studio.locator('.preview-page-editor').first().click();
    await studio.mouse.wheel(0, 300);
    if (closer === 'Escape') await studio.keyboard.press(closer);
    else await studio.locator(closer).click();
    await expect(sheet(studio)).toBeVisible();
    // Scrolling in the other view must leave no trace: the caret returns to within 3 pixels of its
    // old height and to the same paragraph.
    await expect.poll(async () => Math.abs((await caretTop(studio)) - before), view).toBeLessThan(3);
    expect(await caretParagraph(studio), view).toContain('b30x');
    // The system panel is left through the button of another tool panel, so focus in the text is
    // not demanded there.
    if (closer !== '#lektorNavBtn') await expect(sheet(studio)).toBeFocused();
  }
});

test('Escape closes one thing at a time: menu, drawer, ribbon; and the text has the keyboard again', async ({ studio }) => {
  // Builds up the layers: ribbon, first drawer, then a second drawer that replaces the first, and
  // finally the file menu. Each Escape below may take away one of them.
  await studio.click('[data-ribbon-tab=insert]');
  await studio.click('#rechercheToggleBtn');
  await studio.click('#aiAssistantToggleBtn');
  await expect(studio.locator('#rechercheDrawer')).toBeHidden();
  await studio.getByRole('button', { name: 'Datei' }).first().click();
  await studio.keyboard.press('Escape');
  await expect(studio.locator('#menuSave')).toBeHidden();
  await expect(studio.locator('#aiAssistantDrawer')).toHaveClass(/active/);
  // The click puts the keyboard into the text, from where Escape must still close the drawer
  // before the ribbon.
  await sheet(studio).locator('h1,h2').first().click();
  await studio.keyboard.press('Escape');
  await expect(studio.locator('#aiAssistantDrawer')).toBeHidden();
  await expect(studio.locator('.ribbon')).toHaveClass(/ribbon-open/);
  await studio.click('#aiAssistantToggleBtn');
  await expect(studio.locator('#aiChatInput')).toBeFocused();
  // Pressed inside the chat field, Escape gives the keyboard back to the sheet; the next one
  // closes the ribbon.
  await studio.keyboard.press('Escape');
  await expect(sheet(studio)).toBeFocused();
  await studio.keyboard.press('Escape');
  await expect(studio.locator('.ribbon')).not.toHaveClass(/ribbon-open/);
});

test('in chapter mode the jumps reach the ends of the book, and what is added there is seen above the banner', async ({ studio }) => {
  await openWork(studio, 'lang', longBook);
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(1));
  await expectCaretInView(studio);
  await studio.locator('#menuGotoStart').dispatchEvent('click');
  await expect.poll(() => caretParagraph(studio)).toBe('Eins');
  await expectCaretInView(studio);
  // The end of the book lies in a later part than the one shown, so the jump has to change the
  // part before it can set the caret.
  await studio.locator('#menuGotoEnd').dispatchEvent('click');
  await expect.poll(() => caretParagraph(studio)).toContain('b399x');

  const banner = studio.locator('#tintenkateChapterBanner');
  // From the top of the caret to the banner, 48 pixels must be free, so that the written line is
  // not covered.
  expect((await caretTop(studio)) + 48).toBeLessThan((await banner.boundingBox())!.y);
  await studio.evaluate(() => window.TintenkateLayout!.setZoom(1.5));
  await expect(banner).toBeInViewport({ ratio: 1 });
  // The line breaks are typed as Enter, which pushes the caret down eight times towards the banner
  // at the larger zoom.
  for (let line = 0; line < 8; line++) await studio.keyboard.type('\nweiter');
  expect((await caretTop(studio)) + 48).toBeLessThan((await banner.boundingBox())!.y);

  await studio.evaluate(() => window.TintenkateLayout!.setZoom(1));
  // A screenshot supplies a real PNG of 300 by 300 pixels without a file on disk; its file name
  // reappears as the alternative text.
  const picture = await studio.screenshot({ clip: { x: 0, y: 0, width: 300, height: 300 } });
  await studio.setInputFiles('#imageFileInput', { name: 'Karte.png', mimeType: 'image/png', buffer: picture });
  await expect(sheet(studio).getByAltText('Karte.png')).toBeInViewport({ ratio: 1 });
  await expectCaretInView(studio);
});

test('the chapter banner keeps clear of tool panel and drawer, and the author’s place for it of the drawer', async ({ studio }) => {
  await openWork(studio, 'lang', longBook);
  await studio.evaluate(() => window.TintenkateLayout!.setZoom(1.5));
  // Right edge of the outermost banner button minus the left edge of the drawer, which is the
  // window width less the drawer's. With a drawer of 400 the edge is at 966, and a button ending
  // at 950 gives -16, which passes the limit of -10.
  const overlap = async () => {
    const edges = await studio
      .locator('#tintenkateChapterBanner button')
      .evaluateAll(all => all.map(each => each.getBoundingClientRect().right));
    return Math.max(...edges) - (1366 - (await studio.locator('#aiAssistantDrawer').boundingBox())!.width);
  };
  await studio.click('#novelNavBtn');
  const box = async (selector: string) => (await studio.locator(selector).boundingBox())!;
  const besidePanel = async () => {
    const panel = await box('.right-panel');
    return (await box('#tintenkateChapterBanner')).x - panel.x - panel.width;
  };
  await expect.poll(besidePanel).toBeGreaterThan(0);
  await studio.click('#aiAssistantToggleBtn');
  await expect.poll(overlap).toBeLessThan(-10);
  await studio.click('#aiAssistantToggleBtn');
  // The stored place leaves 166 pixels to the right edge of the window. It is written while the
  // drawer is closed, so that opening it again must move the banner aside.
  await studio.evaluate(() => localStorage.setItem('tintenkate.chapterBannerPos', '{"x":1200,"y":300}'));
  await studio.click('#aiAssistantToggleBtn');
  await expect.poll(overlap).toBeLessThan(-10);
});

test('a paragraph in a later part of a long chapter becomes a chapter heading, and no other does', async ({ studio }) => {
  await openWork(studio, 'lang', longBook);
  // The book has two headings, so 2 is no chapter number counted from zero; it selects a later
  // part of the second chapter.
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(2));
  await studio.keyboard.press('Control+End');
  await studio.keyboard.type('\nDrei');
  await studio.click('[data-ribbon-tab=insert]');
  await studio.click('#chapterHeadingBtn');
  // The exact text proves that the heading took in the typed word alone and none of the paragraph
  // before it.
  await expect(sheet(studio).locator('h2', { hasText: 'Drei' })).toHaveText('Drei');
  await expectCaretInView(studio);
});

test('moving or deleting a chapter and undoing it adds no initial', async ({ studio }) => {
  await openWork(studio, 'kurz', '<h2>Eins</h2><p>Am Morgen.</p><h2>Zwei</h2><p>Bei Nacht.</p>');
  const html = () => studio.evaluate(() => window.EditorBridge!.getEditor()!.getHTML());
  const before = await html();
  // Every change is paired with the headings it should leave. As each round ends with an undo back
  // to the same HTML, the indexes hold for the original order of chapters.
  const changes = [
    [() => window.EditorBridge!.moveChapterByIndex(null, 0, 1), ['Zwei', 'Eins']],
    [() => window.EditorBridge!.deleteChapterByIndex(null, 0), ['Zwei']],
    [() => window.EditorBridge!.deleteChapterByIndex(null, 1), ['Eins']],
  ] as const;
  for (const [change, headings] of changes) {
    // The focus must be in the editor, otherwise Control+z would not reach its history.
    await studio.evaluate(() => window.EditorBridge!.focus('end'));
    await studio.evaluate(change);
    await expect(sheet(studio).locator('h2')).toHaveText(headings);
    await expect(sheet(studio).locator('.drop-cap')).toHaveCount(0);
    await studio.keyboard.press('Control+z');
    expect(await html()).toBe(before);
  }
  // Here an initial is expected, but on one paragraph alone: the duplicate must not give one to
  // the other chapters.
  await studio.evaluate(() => window.EditorBridge!.duplicateChapterByIndex(null, 1));
  await expect(sheet(studio).locator('p:has(.drop-cap)')).toHaveText(['Bei Nacht.']);
});

test('an insertion that the test mode refuses is told by its name', async ({ studio }) => {
  await openWork(studio, 'kurz', '<h2>Eins</h2><p>Am Morgen.</p>');
  await studio.evaluate(() => {
    // Both objects are copied with a few functions replaced, so the rest of the editor goes on
    // working while insertions are refused.
    window.TintenkateEditor2 = { ...window.TintenkateEditor2!, isEnabled: () => true };
    window.EditorBridge = { ...window.EditorBridge!, insertHtmlAtSelection: () => false, ribbonCommand: () => false };
  });
  await studio.click('[data-ribbon-tab=insert]');
  const notices = { insertBlankPage: 'Die Leerseite', insertTextBox: 'Das Textfeld', insertSectionBreak: 'Der Abschnittsumbruch' };
  for (const [id, name] of Object.entries(notices)) {
    await studio.click(`#${id}`);
    await expect(studio.getByText(`${name} konnte nicht eingefügt werden.`)).toBeVisible();
    // The notice has to go before the next round, since it would lie over the ribbon button.
    await studio.click('#uAlertOkBtn');
  }
});
