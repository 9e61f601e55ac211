/*
 * Plays a table of layout actions on one small book, in an order shuffled by a seeded generator,
 * and checks that the result does not depend on the path. After each fourth deed it reads the
 * pages, the margins and the dialog fields, saves, loads the studio afresh and reads them again;
 * both readings have to be equal. So whatever the running page holds must agree with what is
 * rebuilt from the store. All choices come from one `roll`, hence a seed repeats a whole run, and
 * a deed that draws more or fewer numbers changes what follows it.
 */
import type { Page } from '@playwright/test';
import { openWork } from '../support/library';
import { expect, openStudio, test } from '../support/studio';

const sentence = 'Der Nebel kam in jenem Herbst früher als sonst über die Marsch, und niemand sprach darüber. ';
/**
 * The seventh block of a chapter is a scene divider, the others repeat the sentence one to five
 * times.
 */
const paragraph = (_: unknown, index: number) =>
  index === 6 ? '<div class="scene-divider">§</div>' : `<p>${sentence.repeat(1 + (index % 5))}</p>`;
const chapter = (_: unknown, index: number) => `<h2>Kapitel ${index + 1}</h2>${Array.from({ length: 14 }, paragraph).join('')}`;
const book = Array.from({ length: 4 }, chapter).join('');

/** Random numbers below a limit, the same ones for the same seed. */
function dice(seed: number) {
  // A seed of 0 would stay 0 for ever. With 16 the first state is 772336, so the first
  // `roll(1000)` gives 336.
  let state = seed;
  return (limit: number) => {
    state = (state * 48271) % 2147483647;
    return state % limit;
  };
}
type Roll = ReturnType<typeof dice>;

/**
 * Clicks from within the page, which also reaches buttons in closed menus and hidden tabs. A
 * selector without a match throws and fails the test.
 */
const click = (page: Page, selector: string) => page.evaluate(selector => document.querySelector<HTMLElement>(selector)!.click(), selector);
/**
 * The page can't call `roll`, so a number up to 999 goes in and is cut down to the matches found
 * there: 336 with five matches takes the one at index 1. No match at all throws.
 */
const oneOf = (page: Page, roll: Roll, selector: string) =>
  page.evaluate(
    ([selector, turn]) => {
      const all = [...document.querySelectorAll<HTMLElement>(selector)];
      all[turn % all.length]!.click();
    },
    [selector, roll(1000)] as const,
  );

/** Ticks some boxes of an open dialog and chooses from its lists. */
const fiddle = (page: Page, roll: Roll, dialog: string) =>
  page.evaluate(
    ([dialog, first, step]) => {
      const controls = [...document.querySelectorAll<HTMLInputElement | HTMLSelectElement>(`${dialog} :is([type=checkbox], select)`)];
      // The step lies between 3 and 7. With `first` 336 and a step of 5 it touches the controls 1,
      // 6, 11 and so on.
      for (let index = first % step; index < controls.length; index += step) {
        const control = controls[index]!;
        if (control instanceof HTMLInputElement) control.click();
        else control.selectedIndex = first % control.options.length;
        // Choosing an option by script fires no event, so the dialog would not notice it.
        control.dispatchEvent(new Event('change', { bubbles: true }));
      }
    },
    [dialog, roll(1000), 3 + roll(5)] as const,
  );

/**
 * The order of the keys counts, since `order` below draws one number for each in turn. There are
 * 16 deeds, so the last check comes after the last one; with a number not divisible by four the
 * rest would go unchecked.
 */
const deeds: Record<string, (page: Page, roll: Roll) => Promise<unknown>> = {
  preset: (page, roll) => oneOf(page, roll, '[data-preset]'),
  template: (page, roll) => oneOf(page, roll, '[data-tpl]'),
  'margin menu': (page, roll) => oneOf(page, roll, '[data-margin-preset]'),
  switch: (page, roll) => oneOf(page, roll, '#toggleHyphenBtn, #toggleIndentBtn'),
  // The question waits for a pause in the author's typing.
  reset: page => Promise.all([page.waitForEvent('dialog'), click(page, '#resetLayoutBtn')]),
  format: (page, roll) =>
    page.evaluate(turn => {
      const formats = document.querySelector<HTMLSelectElement>('#layoutPageSize')!;
      formats.selectedIndex = turn % formats.options.length;
      formats.dispatchEvent(new Event('change', { bubbles: true }));
    }, roll(1000)),
  async 'own margins'(page, roll) {
    // The width, 12 to 31 mm, is drawn outside the page and handed in.
    await page.evaluate(width => Object.assign(document.getElementById('marginLeft')!, { value: String(width) }), 12 + roll(20));
    await click(page, '#applyCustomMargins');
  },
  async 'print profile'(page, roll) {
    await page.evaluate(() => window.openPrintProfiles!());
    await oneOf(page, roll, '#podExportModal [data-format]');
    if (roll(2)) await click(page, '#podCheckFacing');
    await click(page, '#podApplyLayoutOnlyBtn');
    // The next deed must not start while the dialog is still at work.
    await expect(page.locator('#podExportModal')).toBeHidden();
  },
  async 'layout dialog'(page, roll) {
    await page.evaluate(() => window.TintenkateBookset!.open());
    await fiddle(page, roll, '#layoutSettingsModal');
    await click(page, '#btnApplyLayoutModal');
    await expect(page.locator('#layoutSettingsModal')).toBeHidden();
  },
  async 'book layout'(page, roll) {
    await page.evaluate(() => window.TintenkateBookLayoutDialog!.open());
    await fiddle(page, roll, '#tk2BookLayoutPanel');
    await click(page, '#tk2BookLayoutPanel [type=submit]');
    // This panel leaves the document when it closes, whereas the other dialogs are merely hidden.
    await expect(page.locator('#tk2BookLayoutPanel')).toHaveCount(0);
  },
  async 'running heads'(page, roll) {
    await click(page, '#headerBtn');
    await page.check('#hfHeaderEnabled');
    await page.check('#hfFooterEnabled');
    await page.fill('#hfFooterText', '{autor} – {titel}');
    // Draws 0 to 6, so the list needs at least seven entries.
    await page.selectOption('#hfPageNumPosition', { index: roll(7) });
    await click(page, '#btnApplyHeaderFooterModal');
  },
  async 'title pages'(page) {
    await click(page, '#openTiteleiModalBtn');
    await expect(page.locator('#titeleiModal')).toBeVisible();
    await click(page, '#btnInsertTiteleiConfirm');
    await expect(page.locator('#titeleiModal')).toBeHidden();
  },
  contents: page =>
    page.evaluate(async () => {
      await window.TintenkateChapterMode!.leave();
      window.TintenkateTOC!.insert();
    }),
  // Chapters count from 0 here, and the book has four.
  chapter: (page, roll) => page.evaluate(turn => window.TintenkateChapterMode!.enter(turn), roll(4)),
  'whole book': page => page.evaluate(() => window.TintenkateChapterMode!.leave()),
  async 'a word'(page, roll) {
    await look(page);
    await page.evaluate(turn => {
      const { totalPages } = window.TintenkatePageNavigation!.getState();
      // Pages count from 1, hence the 1 before the remainder.
      window.TintenkatePageNavigation!.goToPage(1 + (turn % totalPages));
      return window.TintenkatePageEditJump!.jumpOnPage();
    }, roll(1000));
    await page.keyboard.type('Ja. ');
  },
};

/** Leaves the page view open, scrolled to its middle. */
const look = (page: Page) =>
  page.evaluate(async () => {
    await window.showTintenkatePagePreview!();
    const { totalPages } = window.TintenkatePageNavigation!.getState();
    window.TintenkatePageNavigation!.goToPage(Math.ceil(totalPages / 2));
  });

async function begin(page: Page) {
  await openStudio(page);
  await page.evaluate(() => {
    // Answers the studio's own boxes so that none holds up a deed. A reload discards these
    // replacements, which is why they are set after each `openStudio`.
    window.customAlert = async () => {};
    window.customConfirm = async () => true;
  });
}

/** Everything that stands on the pages, with its place, and what the layout dialog says about them. */
async function readBook(page: Page) {
  await look(page);
  // A deed may have begun to lay the book out itself.
  await page.waitForFunction(() => !window.TintenkatePageNavigation!.getState().building);
  const pages = await page.evaluate(() =>
    [...document.querySelectorAll<HTMLElement>('#pagePreviewStack > .preview-paper')].map(paper => {
      // Places are measured from the sheet's own corner, so scrolling does not change them. They
      // are rounded, and the parts are sorted, because their order in the document is no
      // difference in print.
      const edge = paper.getBoundingClientRect();
      const parts = [...paper.children].map(part => {
        const { left, top, width } = part.getBoundingClientRect();
        return `${[left - edge.left, top - edge.top, width].map(Math.round).join('/')} ${part.textContent!.slice(0, 40)} … ${part.textContent!.slice(-40)}`;
      });
      return [`${paper.clientWidth}x${paper.clientHeight}`, ...parts.sort()].join(' | ');
    }),
  );
  // The first two pages suffice to tell mirrored margins from equal ones. CSS has 96 pixels to the
  // inch, so 96px is read as 25 mm.
  const margins = await page.evaluate(() =>
    [1, 2].map(number => {
      const style = getComputedStyle(document.querySelector(`.preview-paper[data-preview-page="${number}"]`)!);
      return [style.paddingLeft, style.paddingRight].map(side => Math.round((Number.parseFloat(side) * 25.4) / 96));
    }),
  );
  await click(page, '#backToWritingBtn');
  await page.evaluate(() => window.TintenkateBookset!.open());
  const dialog = await page.evaluate(() =>
    Object.fromEntries(
      [
        ...document.querySelectorAll<HTMLInputElement>('#layoutSettingsModal input, #marginMenu input, [data-ribbon-panel=layout] select'),
      ].map((field, index) => [field.id || index, field.type === 'checkbox' ? field.checked : field.value]),
    ),
  );
  await page.keyboard.press('Escape');
  return { pages, margins, dialog };
}

test('the printed book depends on what is chosen, not on the order of clicks', async ({ studio }) => {
  // Plain browser boxes, such as the question before a reset, are answered with yes.
  studio.on('dialog', box => box.accept());
  await begin(studio);
  await openWork(studio, 'buch', book);
  const roll = dice(Number(process.env.SEED ?? 16));
  // Each deed gets a rolled number and is sorted by it. Equal numbers keep the order of the table.
  const order = Object.keys(deeds)
    .map(name => [roll(1000), name] as const)
    .sort(([one], [other]) => one - other);
  const done: string[] = [];
  for (const [, name] of order) {
    done.push(name);
    // Pages that stand already have to follow, too.
    if (done.length % 4 === 0) await look(studio);
    await deeds[name]!(studio, roll);
    if (done.length % 4) continue;
    const before = await readBook(studio);
    const [[left, right], [leftOfSecond]] = before.margins as [[number, number], [number, number]];
    // The fields must say what the pages show. With 19 and 14 mm on page one, a left margin of 14
    // on page two means mirrored. Where both margins are equal the pages can't tell, so the
    // dialog's own answer is taken.
    expect(before.dialog, done.join()).toMatchObject({
      modalMarginLeft: String(left),
      modalMarginRight: String(right),
      modalCheckFacing: left !== right ? leftOfSecond === right : before.dialog.modalCheckFacing,
      modalCheckHyphen: before.pages.join().includes('\u00ad'),
    });
    // The reload in `begin` leaves just what was saved. `done` is given as the message, so a
    // failure names the deeds that led to it.
    await studio.evaluate(() => window.saveLocal!());
    await begin(studio);
    const fresh = await readBook(studio);
    expect(before, done.join()).toEqual(fresh);
  }
});
