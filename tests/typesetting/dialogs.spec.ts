/*
 * Sets books through the layout, print profile and book layout dialogs and follows each choice to
 * where it has to arrive: the page on screen, the stored settings or the words of a printed PDF.
 * Each test starts from the open studio, loads a text, works the controls and then reads the
 * result. `boxes` collects what the studio says in plain browser boxes, while `wordsOf` measures a
 * PDF. Many controls are found by their German labels, so a new wording there breaks these tests.
 */
import { execFileSync } from 'node:child_process';
import type { Page } from '@playwright/test';
import { openWork } from '../support/library';
import { longBook } from '../support/long-book';
import { openTab } from '../support/ribbon';
import { expect, openStudio, test } from '../support/studio';

const text = '<p>Der Nebel kam in jenem Herbst früher als sonst über die Marsch.</p>';
/**
 * The "<" in the separator keeps it from matching a heading such as "Kapitel 80".
 */
const sevenChapters = () => longBook().split('<h2>Kapitel 8<')[0]!;

/** The messages of the plain boxes, which are all answered with yes. */
function boxes(page: Page): string[] {
  // The list returned keeps growing, so a test can poll its length. `push` gives the new length,
  // which is never 0, and so `accept` runs each time.
  const messages: string[] = [];
  page.on('dialog', box => messages.push(box.message()) && box.accept());
  return messages;
}

/** The words of each page with their left and right edge in millimetres. */
function wordsOf(pdf: Buffer) {
  // Needs `pdftotext` on the machine. The two dashes make it read the PDF from standard input and
  // write to standard output; the default buffer could be too small for a whole novel.
  const read = execFileSync('pdftotext', ['-bbox', '-enc', 'UTF-8', '-', '-'], { input: pdf, maxBuffer: 1e9 }).toString();
  // A PDF point is 1/72 inch, so 72 points give 25.4 mm.
  const millimetres = (points = '') => (Number(points) * 25.4) / 72;
  // The piece before the first page is dropped. A page without words stays as an empty list, so
  // the index remains the page number less one.
  return read
    .split('<page ')
    .slice(1)
    .map(page =>
      [...page.matchAll(/xMin="(.*?)".*?xMax="(.*?)".*?>(.*?)</g)].map(([, left, right, word]) => ({
        word: word!,
        left: millimetres(left),
        right: millimetres(right),
      })),
    );
}

test('a novel set through the dialogs is printed with title page, imprint, true contents and the gutter inside', async ({ studio }) => {
  await openWork(studio, 'lang', sevenChapters());
  await studio.click('[data-ribbon-tab=layout]');
  await studio.click('#openAdvancedLayoutBtn');
  await studio.getByRole('tab', { name: 'Buchteile' }).click();
  for (const name of ['Titelseite', 'Impressum', 'Inhaltsverzeichnis']) await studio.getByRole('checkbox', { name, exact: true }).check();
  await studio.getByLabel('Autor/in').fill('Ilse Harmsen');
  // The field still has the focus.
  await studio.keyboard.press('Escape');

  let pdf: Buffer | undefined;
  // Runs in the test and not in the page: when the program asks for its PDF, the browser prints
  // the page as it stands at that moment.
  await studio.exposeFunction('writePdf', async () => {
    pdf = await studio.pdf({ preferCSSPageSize: true });
    return '/home/ilse/Buch.pdf';
  });
  // Has to be in place before the export starts. The path that `writePdf` returns is the one whose
  // name the closing message shows.
  await studio.evaluate(() => Object.assign(window, { desktopAPI: { exportPdf: Reflect.get(window, 'writePdf') } }));
  await studio.getByRole('button', { name: 'Datei' }).first().click();
  await studio.click('#menuExportPrintReadyPdf');
  await studio.click('[data-format=bod_tb]');
  // The book would be thinner in its present format.
  await expect(studio.locator('#podGutterDetails')).toContainText('Innenrand (Bundsteg): 19 mm · Außen: 14 mm · Oben/Unten: 16 mm');
  // Reads the number at the beginning of the badge, to be compared with the printed pages below.
  const promised = Number.parseInt(await studio.innerText('#podCalcPagesBadge'), 10);
  await studio.click('#podExportPdfNowBtn');
  await expect(studio.locator('#pdfExportSettingsBackdrop').getByLabel('Oben')).toHaveValue('16');
  await studio.getByRole('button', { name: 'PDF erstellen' }).click();
  await expect(studio.locator('#universalAlertModal')).toContainText('Buch.pdf');

  const pages = wordsOf(pdf!);
  const texts = pages.map(words => words.map(({ word }) => word).join(' '));
  expect(pages.length).toBeGreaterThan(150);
  // The forecast may be off by less than a tenth: for 200 printed pages, 181 to 219 pass.
  expect(Math.abs(promised / pages.length - 1)).toBeLessThan(0.1);
  expect(texts[0]).toBe('Das lange Buch Ilse Harmsen');
  expect(texts[1]).toMatch(/^Impressum © \d+ Ilse Harmsen/);
  // The first three pages are title, imprint and contents, so chapters are looked for from the
  // fourth on.
  const starts = texts.slice(3).filter(page => page.startsWith('Kapitel '));
  // Keeps "Kapitel", its number and the last word of the page, which is the printed page number.
  const listed = starts.map(page => [...page.split(' ').slice(0, 2), page.split(' ').at(-1)]);
  expect(listed).toHaveLength(7);
  // Compares sorted words, as the order in which a table of contents is read out of a PDF does not
  // matter here. A missing, wrong or additional page number still shows.
  expect(texts[2]!.split(' ').sort()).toEqual(['Inhaltsverzeichnis', ...listed.flat()].sort());
  pages.forEach((words, index) => {
    // Pages with few words may have no line that reaches the margins.
    if (words.length < 30) return;
    // Index 0 is page 1, a right-hand page with the 19 mm gutter on its left; on even pages it
    // lies on the right.
    const [left, right] = index % 2 ? [14, 19] : [19, 14];
    expect(Math.min(...words.map(word => word.left)), `Seite ${index + 1}`).toBeCloseTo(left, 0);
    // The sheet is 125 mm wide. With 14 mm outside, words have to end before 111.5 mm, half a
    // millimetre of tolerance included.
    expect(Math.max(...words.map(word => word.right)), `Seite ${index + 1}`).toBeLessThan(125 - right + 0.5);
  });
});

test('a print profile reports no success when the store is full, and can take the mirrored margins back', async ({ studio }) => {
  const messages = boxes(studio);
  const layout = () => studio.evaluate(() => window.TintenkateBookLayout!.load().mirrored);
  // `count` is the number of messages since the start of the test, not of this click.
  const apply = async (count: number) => {
    await studio.click('#podApplyLayoutOnlyBtn');
    await expect.poll(() => messages.length).toBe(count);
  };
  // The book's own format is marked, or none, so that only she changes it.
  await studio.evaluate(() => window.changePageFormat!('a4').then(window.openPrintProfiles));
  await expect(studio.locator('[data-format][aria-pressed=true]')).toHaveCount(0);
  // No match among the enabled buttons means that neither can be used while no format is chosen.
  await expect(studio.locator('#podApplyLayoutOnlyBtn, #podExportPdfNowBtn').and(studio.locator(':enabled'))).toHaveCount(0);
  await studio.click('[data-format=kdp_6x9]');
  await expect(studio.locator('#podExportPdfNowBtn')).toBeEnabled();
  await studio.keyboard.press('Escape');
  // Choosing a profile and leaving with Escape must not change the book.
  expect(await studio.inputValue('#pageSize')).toBe('a4');
  await studio.evaluate(() => window.changePageFormat!('5x8').then(window.openPrintProfiles));
  await expect(studio.locator('[data-format=kdp_5x8]')).toHaveAttribute('aria-pressed', 'true');
  await apply(1);
  expect(await studio.inputValue('#pageSize')).toBe('5x8');
  expect(await layout()).toBe(true);
  expect(await studio.evaluate(() => [window.getPageMargins!().left, window.loadHeaderFooterSettings!().pageNumPosition])).toEqual([
    16,
    'bottom-outside',
  ]);
  await studio.evaluate(() => window.openPrintProfiles!());
  await studio.uncheck('#podCheckFacing');
  await apply(2);
  expect(await layout()).toBe(false);
  await studio.evaluate(() => {
    // From here on whatever the page writes to its web storage fails, as it does when the quota is
    // used up.
    Storage.prototype.setItem = () => {
      throw new DOMException('Der Speicher ist voll.', 'QuotaExceededError');
    };
    return window.openPrintProfiles!();
  });
  await apply(3);
  expect(messages[2]).toBe('Layout konnte nicht übernommen werden: Der Speicher ist voll.');
  // After the failure the dialog stays open, so the choice is not lost.
  await expect(studio.locator('#podExportModal')).toBeVisible();
});

test('whoever writes a part of the book wants it printed, and whoever corrects a part left out does not', async ({ studio }) => {
  await openTab(studio, 'layout', text);
  const open = async () => {
    await studio.click('#openAdvancedLayoutBtn');
    await studio.getByRole('tab', { name: 'Buchteile' }).click();
  };
  const [thanks, dedication] = ['Danksagung', 'Widmung'].map(name => studio.getByRole('checkbox', { name, exact: true }));
  await open();
  await studio.getByRole('textbox', { name: 'Danksagung' }).pressSequentially('Dank an Karl');
  await expect(thanks!).toBeChecked();
  // Who has not seen that ticks the box herself.
  await thanks!.click();
  // The typing has just ticked the box, so this first click must not take the tick away.
  await expect(thanks!).toBeChecked();
  await studio.getByRole('textbox', { name: 'Widmung' }).pressSequentially('Für Karl');
  // The first click is the forgiven one, as above; the second really unticks the box.
  await dedication!.click();
  await dedication!.click();
  await studio.click('#btnApplyLayoutModal');
  await studio.click('#uAlertOkBtn');
  await open();
  // Now the dedication already has a text and was left out on purpose, so a correction must not
  // tick it again.
  await studio.getByRole('textbox', { name: 'Widmung' }).press('End');
  await studio.keyboard.type('.');
  await expect(dedication!).not.toBeChecked();
  await expect(thanks!).toBeChecked();
});

test('every field of the layout dialog reaches the book, and opening it at the rules forgets none', async ({ studio }) => {
  boxes(studio);
  await openTab(studio, 'layout', text.repeat(3));
  // With mirrored margins the left field of the dialog stands for the inside one, hence the 24
  // expected there.
  await studio.evaluate(() => window.TintenkateBookLayout!.save({ mirrored: true, insideMm: 24 }));
  const paragraph = studio.locator('#pagesStack .page-editor > p').last();
  const apply = async () => {
    await studio.click('#btnApplyLayoutModal');
    await studio.click('#uAlertOkBtn');
  };
  await studio.click('#openAdvancedLayoutBtn');
  await expect(studio.locator('#modalMarginLeft')).toHaveValue('24');
  // The keys are the ends of the field ids. The empty top margin has to arrive as 0, and a first
  // indent of 0 has to switch the indent off.
  for (const [id, value] of Object.entries({ MarginTop: '', MarginLeft: '26', FirstIndent: '0', SpaceBefore: '100' })) {
    await studio.fill(`#modal${id}`, value);
  }
  await studio.uncheck('#modalCheckWidow');
  await studio.getByRole('tab', { name: 'Buchsatz' }).click();
  await studio.getByLabel('Kapitel auf rechter Seite').check();
  await apply();
  await expect(paragraph).toHaveCSS('text-indent', '0px');
  // Merges the settings of three places; where names coincide, the later one wins.
  const settings = () =>
    studio.evaluate(() => ({ ...window.getPageMargins!(), ...window.TintenkateBookset!.settings, ...window.TintenkateBookLayout!.load() }));
  const applied = await settings();
  expect(applied).toMatchObject({ top: 0, insideMm: 26, firstLineIndent: false, avoidWidowsOrphans: false, chapterRightPage: true });

  await studio.evaluate(() => window.saveLocal!());
  await openStudio(studio);
  await expect(paragraph).toHaveCSS('margin-top', '96px');
  await studio.evaluate(() => window.TintenkateBookset!.open());
  await expect(studio.getByLabel('Kapitel auf rechter Seite')).toBeChecked();
  // Applies the dialog untouched after a restart. Any field that it fails to fill in first would
  // show as a difference to `applied`.
  await apply();
  expect(await settings()).toEqual(applied);

  await studio.click('[data-ribbon-tab=layout]');
  await studio.click('#resetLayoutBtn');
  // The reset runs on after the click, so the settings are polled until the defaults are back.
  await expect.poll(settings).toMatchObject({ top: 18, left: 22, chapterRightPage: true });
});

test('the audit looks through the whole book in chapter mode, and a finding leads to its place', async ({ studio }) => {
  await openWork(
    studio,
    'lang',
    sevenChapters().replace('<h2>Kapitel 6', '<p>Und dann?</p><h2>Kapitel 6') + `<p></p><p></p>${text}`.repeat(29),
  );
  const audit = async () => {
    await studio.evaluate(() => window.TintenkateBookset!.open());
    await studio.getByRole('tab', { name: 'Prüfung' }).click();
    await studio.click('#v47RunAudit');
  };
  await audit();
  await studio.getByRole('button', { name: 'Kurzer Absatz:' }).click();
  await expect(studio.locator('#layoutSettingsModal')).toBeHidden();
  await expect.poll(() => studio.evaluate(() => getSelection()!.toString())).toBe('Und dann?');

  // Gives 31 short paragraphs with the same text, one more than the list shows.
  await openWork(studio, 'kurz', `<p>Und nun?</p><h2>Eins</h2>${text}`.repeat(31));
  await audit();
  await expect(studio.locator('.v47-audit-row')).toHaveCount(30);
  await expect(studio.locator('#v47AuditResults')).toContainText('+ 1 weiterer Hinweis');
  await studio.locator('.v47-audit-row').last().click();
  await expect.poll(() => studio.evaluate(() => getSelection()!.toString())).toBe('Und nun?');
  // The last row is the thirtieth finding, index 29. The selected text is the same for each of
  // them, so the place on screen has to prove that the jump went to the right one.
  await expect(studio.getByText('Und nun?').nth(29)).toBeInViewport();
});

test('without the layout dialog a panel offers the rules and joins blank lines', async ({ studio }) => {
  // Of three blank paragraphs in a row one remains, which makes the 2 in the message. The marked
  // paragraph is empty as well but is not counted.
  await openTab(studio, 'layout', `${text}<p></p><p></p><p></p><p data-tk-textbox="1"></p>${text}`);
  await studio.evaluate(() => {
    // With the dialog gone from the document, `open` shows its simpler panel.
    document.getElementById('layoutSettingsModal')!.remove();
    return window.TintenkateBookset!.open();
  });
  await studio.getByLabel('Erstzeileneinzug verwenden').uncheck();
  await expect(studio.locator('#pagesStack .page-editor > p').last()).toHaveCSS('text-indent', '0px');
  await studio.click('#booksetApplyV43');
  await expect(studio.locator('#universalAlertModal')).toContainText('2 überzählige Layout-Leerzeilen wurden zusammengeführt.');
});

test('the book layout refuses what can’t be printed, and a new running head lays out no page anew', async ({ studio }) => {
  const messages = boxes(studio);
  await openTab(studio, 'layout', `<h1>Ebbe</h1>${text.repeat(60)}`);
  await studio.evaluate(() => window.saveHeaderFooterSettings!({ ...window.loadHeaderFooterSettings!(), pageNumFormat: 'von' }));
  const dialog = studio.locator('#tk2BookLayoutPanel');
  await studio.click('#layoutMarginsBtn');
  await studio.click('#tk2BookLayoutButton');
  // An inside margin has a meaning only when pages are mirrored, so the field is locked until the
  // next step ticks that box.
  await expect(dialog.getByLabel('Innenrand')).toBeDisabled();
  await dialog.getByLabel('Buchseiten spiegeln').check();
  await dialog.getByLabel('Innenrand').fill('');
  await studio.keyboard.press('Enter');
  await expect.poll(() => messages).toEqual(['Bitte insideMm zwischen 8 und 45 mm angeben.']);
  await dialog.getByLabel('Innenrand').fill('25.4');
  // A click beside the card.
  await studio.mouse.click(5, 5);
  // Works only if the click beside the card has left the dialog open.
  await dialog.getByRole('button', { name: 'Übernehmen' }).click();

  await studio.evaluate(() => window.showTintenkatePagePreview!().then(window.TintenkateBookLayoutDialog!.open));
  const second = studio.locator('.preview-paper[data-preview-page="2"]');
  // Page two is a left-hand page, so its inside margin lies on the right: 25.4 mm are 96px.
  await expect(second).toHaveCSS('padding-right', '96px');
  await dialog.getByLabel('Kopfzeile anzeigen').check();
  await dialog.getByLabel('Kopfzeilentext').fill('{kapitel} & Flut');
  await dialog.getByRole('button', { name: 'Übernehmen' }).click();
  // The placeholder takes the chapter's heading, and the "&" has to appear as typed.
  await expect(second.locator('.book-header')).toHaveText('Ebbe & Flut');
  await expect(second.locator('.book-page-number')).toContainText('2 von');
  // The pages were built once for the preview; the new running head must not have caused a second
  // build.
  expect(await studio.evaluate(() => window.TintenkateVorschauLeistung!().fullBuilds)).toBe(1);
});
