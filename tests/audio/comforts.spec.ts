/*
 * Tests the small aids around writing: the ornament beside the line, the status line, paragraph
 * marks, and the background and typewriter sounds. Layout is measured from boxes and computed
 * styles in the page. Sounds are not heard but counted: listen wraps the start and stop of the
 * audio sources and notes what is played. Settings that should last are checked by opening the
 * studio a second time.
 */
import type { Page } from '@playwright/test';
import { openWork, typeAtEnd } from '../support/library';
import { expect, letTimePass, openStudio, test } from '../support/studio';

const paragraph = (page: Page, text: string) => page.locator('#pagesStack .page-editor').getByText(text, { exact: true });

async function choose(page: Page, menu: string, entry: string) {
  await page.click(menu);
  await page.click(entry);
}

test('the ornament stands beside the written line, also in zen mode, and leads back to it from far away', async ({ studio }) => {
  await openWork(studio, 'lang', Array.from({ length: 120 }, (_, index) => `<p>Zeile ${index}</p>`).join(''));
  const [ornament, line] = [studio.locator('#silkBookmark'), paragraph(studio, 'Zeile 7')];
  // An element without a box gives NaN, which is never less than 5, so the poll goes on until both
  // are drawn.
  const middle = async (of: typeof line) => of.boundingBox().then(box => (box ? box.y + box.height / 2 : Number.NaN));
  const standsBeside = () => expect.poll(async () => Math.abs((await middle(ornament)) - (await middle(line)))).toBeLessThan(5);
  await line.click({ position: { x: 2, y: 8 } });
  await standsBeside();

  await studio.click('#topbarZenBtn');
  // Zooming changes the height and place of the line, and the ornament has to follow it.
  for (let step = 0; step < 3; step++) await studio.click('#zenZoomInBtn');
  await standsBeside();
  await studio.click('#closeZen');
  await expect(studio.locator('#zen')).toBeHidden();

  // Takes the focus out of the sheet, so the way back can't rely on the line still being focused.
  await studio.locator('#worksSearchInput').focus();
  await paragraph(studio, 'Zeile 119').scrollIntoViewIfNeeded();
  await ornament.dispatchEvent('click');
  await expect(line).toBeInViewport();
  // The click had set the caret near the start of the line, but the character is expected at its
  // end.
  await studio.keyboard.type('!');
  await expect(paragraph(studio, 'Zeile 7!')).toBeVisible();
});

test('the status line says where the caret stands, and never names another work’s chapter', async ({ studio }) => {
  const status = studio.locator('#tk2-writing-status');
  // The numbers can be counted by hand: 1 + 14 + 1 + 2 + 3 words make 21, and the caret stands in
  // the fourth block, after the line break. "und noch einer" has 14 characters, so the column is
  // 15. The title is cut after 55 characters, and the small h4 heading doesn't count as a chapter.
  await openWork(studio, 'eins', `<p>Vorab</p><h2>${'Titel '.repeat(14)}</h2><h4>Klein</h4><p>Ein Vers<br>und noch</p>`);
  await typeAtEnd(studio, ' einer');
  await expect(status).toHaveText(`Kapitel: ${'Titel '.repeat(9)}T · Wörter: 21 · Absatz: 4 · Zeile: 2 · Spalte: 15`);
  for (let step = 0; step < 5; step++) await studio.keyboard.press('Shift+ArrowLeft');
  await expect(status).toContainText('Spalte: 10 · Auswahl: 5 Zeichen');
  await paragraph(studio, 'Vorab').click();
  await expect(status).toContainText('Kapitel: Auftakt / Prolog');

  // An empty heading falls back to the word "Kapitel" and must not keep the title from the work
  // before.
  await openWork(studio, 'zwei', '<h1></h1>');
  await expect(status).toContainText('Kapitel: Kapitel ·');
  await typeAtEnd(studio, 'Flut');
  await expect(status).toContainText('Kapitel: Flut ·');
  await studio.evaluate(() => window.showTintenkatePagePreview!());
  await expect(status).toBeHidden();
});

test('paragraph marks move no line and are not printed; they and the candle last', async ({ studio }) => {
  // Sixty paragraphs, each one letter longer than the last, bring line ends close to the right
  // edge, where a mark that took up width would force a new line.
  await openWork(
    studio,
    'buch',
    `<h1>Titel</h1><p></p><p>Vers<br><br></p>${Array.from({ length: 60 }, (_, more) => `<p>${'Wort '.repeat(9)}${'i'.repeat(more)}</p>`).join('')}`,
  );
  const sheet = studio.locator('#pagesStack .page-editor');
  const mark = () => sheet.locator('h1').evaluate(heading => getComputedStyle(heading, '::after').content);
  // Fonts that arrive late would change the height by themselves, so they are awaited before
  // measuring.
  const height = () => sheet.evaluate(element => document.fonts.ready.then(() => element.scrollHeight));
  const before = await height();
  await choose(studio, '#viewMenuBtn', '#tk2-menu-paragraph-marks');
  expect(await mark()).toContain('¶');
  expect(await height()).toBe(before);
  await studio.click('#topbarZenBtn');
  await studio.click('#zenCandleToggle');

  await openStudio(studio);
  expect(await mark()).toContain('¶');
  await expect(studio.locator('#zen')).toHaveClass(/candle-lit/);
  await studio.emulateMedia({ media: 'print' });
  expect(await mark()).toBe('none');
});

/** Notes every source that is started: an oscillator by its wave, noise as "loop" for as long as it has not been stopped. */
function listen(page: Page) {
  return page.evaluateHandle(() => {
    const heard = { tones: [] as string[], loops: 0 };
    // Oscillators and buffer sources inherit stop from this shared parent, but buffer sources have
    // a start of their own, so three originals have to be kept and called.
    const { start, stop } = AudioScheduledSourceNode.prototype;
    const startLoop = AudioBufferSourceNode.prototype.start;
    OscillatorNode.prototype.start = function (when) {
      heard.tones.push(this.type);
      start.call(this, when);
    };
    AudioBufferSourceNode.prototype.start = function () {
      heard.loops++;
      startLoop.call(this);
    };
    AudioBufferSourceNode.prototype.stop = function () {
      heard.loops--;
      stop.call(this);
    };
    return heard;
  });
}

test('rain that is switched off falls silent, whatever is clicked while it fades', async ({ studio }) => {
  const heard = await listen(studio);
  const loops = () => heard.evaluate(({ loops }) => loops);
  await choose(studio, '#extrasMenuBtn', '#menuExtraRain');
  await expect(studio.locator('#rainStatusPill')).toHaveText('An');
  await expect.poll(() => heard.evaluate(({ tones }) => tones)).toContain('sine');
  // The second call comes while the rain is still fading. It must not bring the rain back: the
  // pill ends on "Aus" and no loop is left running.
  await studio.evaluate(() => [window.toggleRain!(), window.toggleRain!()]);
  await expect(studio.locator('#rainStatusPill')).toHaveText('Aus');
  await expect.poll(loops).toBe(0);

  await heard.evaluate(({ tones }) => tones.splice(0));
  await studio.evaluate(() => [window.toggleSingingBowl!(), window.toggleSingingBowl!(), window.toggleMeditationDrone!()]);
  // Waits before counting, so that a sound set off late by one of the three quick calls would show
  // in the total.
  await letTimePass(studio, 700);
  expect(await heard.evaluate(({ tones }) => tones.length)).toBe(4 + 5);
  await studio.evaluate(() => [window.toggleRain!(), window.toggleFire!()]);
  await letTimePass(studio, 700);
  expect(await loops()).toBe(2);
});

test('the typewriter sounds once for every written key, in the sheet only, and again after a restart', async ({ studio }) => {
  await studio.click('#extrasMenuBtn');
  await studio.hover('#typeSoundActivePill');
  await studio.click('[data-sound=olympia]');
  await openStudio(studio);
  await expect(studio.locator('#typeSoundActivePill')).toHaveText('Olympia');
  // Choosing the model that is already active must not make each key sound twice.
  await studio.evaluate(() => window.setTypewriterSoundModel!('olympia'));
  // Installed after the restart, because a new page load would discard the wrapped methods.
  const heard = await listen(studio);
  async function soundOf(key: string) {
    await studio.keyboard.press(key);
    // Empties the record with each reading, so a key is judged by its own tones alone.
    return heard.evaluate(({ tones }) => tones.splice(0).join(' '));
  }
  await studio.locator('#worksSearchInput').focus();
  expect(await soundOf('a')).toBe('');
  await studio.click('#pagesStack .page-editor');
  expect(await soundOf('Shift+ArrowLeft')).toBe('');
  expect(await soundOf('a')).toBe('triangle sine');
  // Enter adds four sine tones ahead of the usual pair of a key.
  expect(await soundOf('Enter')).toBe('sine sine sine sine triangle sine');
  await studio.evaluate(() => window.setTypewriterSoundModel!('off'));
  expect(await soundOf('a')).toBe('');
});
