import { execFileSync } from 'node:child_process';
import path from 'node:path';
import type { Page } from '@playwright/test';
import { Desktop } from '../support/desktop';
import { openWork } from '../support/library';
import { longBook } from '../support/long-book';
import { difficultBook } from '../support/sample-pages';
import { expect, letTimePass, test } from '../support/studio';

async function write(page: Page, html: string) {
  await page.waitForFunction(() => window.TintenkateSession?.phase === 'live');
  await page.evaluate(text => window.EditorBridge!.setContent(text), html);
}

/** The pages as the author sees them, and what is wrong with them. */
const readPages = (page: Page) =>
  page.evaluate(() => {
    const pages = [...document.querySelectorAll<HTMLElement>('#pagePreviewStack > .preview-paper')];
    const boxes = pages.map(paper => paper.querySelector<HTMLElement>('.preview-page-editor')!);
    return {
      texts: boxes.map(box => box.textContent ?? ''),
      numbers: pages.map(paper => paper.querySelector('.book-page-number')?.textContent ?? ''),
      cutOff: boxes.flatMap((box, index) => (box.scrollHeight > box.clientHeight + 1 ? [index + 1] : [])),
      pictures: boxes.flatMap(box => [...box.querySelectorAll('img')]).filter(picture => picture.clientHeight < 20).length,
    };
  });

const bare = (text: string) => text.normalize('NFKC').replace(/[\s\u00ad\u2010-]/g, '');

test('every page of the PDF holds what the page view shows, and together they hold the whole book', async ({ studio }) => {
  await write(studio, difficultBook());
  await studio.evaluate(() => {
    window.TintenkateBookLayout!.save({ mirrored: true, insideMm: 21, outsideMm: 13, gutterMm: 2 });
    window.TintenkateBookMatter!.save({ titlePageEnabled: true, tocEnabled: true, author: 'Ilse Harmsen' });
    window.EditorBridge!.getElement()!.style.textAlign = 'justify';
    document.getElementById('toggleHyphenBtn')!.click();
    return window.showTintenkatePagePreview!();
  });
  const { texts, numbers, cutOff, pictures } = await readPages(studio);
  expect(cutOff).toEqual([]);
  expect(pictures).toBe(0);
  const manuscript = await studio.evaluate(() => {
    const box = document.createElement('div');
    box.innerHTML = window.EditorBridge!.getHTML();
    return box.textContent ?? '';
  });
  // The title page and the contents stand before the text, with a blank page that brings it to the right-hand side.
  const start = numbers.indexOf('1');
  expect(start % 2).toBe(0);
  expect(texts.slice(start).join('').replaceAll('\u00ad', '')).toBe(manuscript);
  const contents = await studio.locator('.v48-toc-line b').allTextContents();
  expect(contents[0]).toBe('1');
  expect(new Set(contents).size).toBe(12);

  const expected = await studio.evaluate(async () => {
    await window.prepareTintenkatePagesForExport!();
    const root = window.prepareTintenkatePrintRoot!()!;
    // Markers of lists are drawn, not written, and an initial may be read after its line.
    for (const list of root.querySelectorAll<HTMLElement>('li')) list.style.listStyleType = 'none';
    for (const initial of root.querySelectorAll('.drop-cap')) initial.textContent = '';
    return [...root.children].map(sheet => sheet.textContent ?? '');
  });
  const pdf = await studio.pdf({ preferCSSPageSize: true, printBackground: true });
  const read = execFileSync('pdftotext', ['-raw', '-enc', 'UTF-8', '-', '-'], { input: pdf, maxBuffer: 1e9 });
  const printed = read.toString().split('\f').slice(0, -1);
  expect(printed.map(bare)).toEqual(expected.map(bare));
});

test('an unchanged book is not laid out again, and a change at its end only from there on', async ({ studio }) => {
  await write(studio, difficultBook());
  const open = () =>
    studio.evaluate(async () => {
      await window.showTintenkatePagePreview!();
      const first = document.querySelector<HTMLElement>('#pagePreviewStack > .preview-paper')!;
      const isKept = first.dataset.seen === 'yes';
      first.dataset.seen = 'yes';
      const { fullBuilds, cacheHits } = window.TintenkateVorschauLeistung!();
      window.showTintenkateWritingView!();
      return { isKept, fullBuilds, cacheHits };
    });
  expect(await open()).toEqual({ isKept: false, fullBuilds: 1, cacheHits: 0 });
  await studio.pdf();
  expect(await open()).toEqual({ isKept: true, fullBuilds: 1, cacheHits: 1 });
  await studio.locator('#pagesStack .page-editor').click();
  await studio.keyboard.press('Control+End');
  await studio.keyboard.type('Und dann kam der Morgen.');
  expect(await open()).toEqual({ isKept: true, fullBuilds: 2, cacheHits: 1 });
  expect((await readPages(studio)).texts.at(-1)).toContain('Und dann kam der Morgen.');
  await studio.evaluate(() => window.applyPageMargins!({ top: 30 }));
  expect(await open()).toEqual({ isKept: false, fullBuilds: 3, cacheHits: 1 });
});

test('the lines of a list, a poem or a quotation begin below each other, on the sheet as in print', async ({ studio }) => {
  const text = '<p>Als die Kinder klein waren, gab es das jeden Freitag.</p>';
  const poem = '<p>Nebel liegt auf der Marsch,<br>und die Kuh schaut zu.</p>';
  const own = '<p data-tk-first-line-mm="5">Kiel<br>im Mai</p>';
  await write(
    studio,
    `<h1>Leute</h1><p>Jo\tSohn</p><p>Ole\tHund</p>${text + text}<p>»Komm!«<br>»Nein.«</p>${text}<p><br></p>${poem + poem}<blockquote>${poem}</blockquote>${own}${text}<p></p>`,
  );
  await studio.locator('#pagesStack .page-editor').click();
  await studio.keyboard.press('Control+End');
  await studio.keyboard.type('Für 4 Personen');
  await studio.keyboard.press('Enter');
  await studio.keyboard.type('200 g Mehl');
  await studio.keyboard.press('Shift+Enter');
  await studio.keyboard.type('2 Eier');
  const setIn = (stack: string) =>
    studio
      .locator(`${stack} .page-editor p`)
      .evaluateAll(lines =>
        lines.flatMap(line => (getComputedStyle(line).textIndent !== '0px' && line.textContent ? line.textContent.slice(0, 6) : [])),
      );
  const expected = ['Jo\tSoh', 'Ole\tHu', 'Als di', 'Als di', '»Komm!', 'Als di', 'Nebel ', 'Kielim', 'Als di'];
  await expect.poll(() => setIn('#pagesStack')).toEqual(expected);
  // What is being written never moves.
  await studio.keyboard.press('Enter');
  await studio.keyboard.type('Zubereitung');
  await letTimePass(studio, 1000);
  expect(await setIn('#pagesStack')).toEqual([...expected, 'Zubere']);
  await studio.evaluate(() => window.showTintenkatePagePreview!());
  expect(await setIn('#pagePreviewStack')).toEqual(expected);
});

test('the further lines of an entry in a timetable stand below its text, on the sheet as in print', async ({ studio }) => {
  const entries = [1871, 1880].map(year => `<p style="text-align:justify">${year}\t${'Anna zieht in die Stadt. '.repeat(8)}</p>`);
  await write(studio, `<h1>Zeittafel</h1>${entries.join('')}`);
  /** Where each line of the entries' text begins, which the live analysis may have marked in parts. */
  const starts = (stack: string) =>
    studio.locator(`${stack} .page-editor p`).evaluateAll(paragraphs => {
      const lines = new Map<number, number>();
      for (const paragraph of paragraphs) {
        const text = document.createRange();
        text.setStartAfter(paragraph.querySelector('[data-tab-stop]')!);
        text.setEndAfter(paragraph.lastChild!);
        for (const { left, bottom } of text.getClientRects()) {
          const line = Math.round(bottom / 10);
          lines.set(line, Math.min(lines.get(line) ?? left, left));
        }
      }
      return { isLong: lines.size > 4, places: new Set([...lines.values()].map(Math.round)).size };
    });
  const expected = { isLong: true, places: 1 };
  expect(await starts('#pagesStack')).toEqual(expected);
  await studio.evaluate(() => window.showTintenkatePagePreview!());
  expect(await starts('#pagePreviewStack')).toEqual(expected);
});

test('pages can be turned while the book is still being laid out, and the place is kept at every zoom', async ({ studio }) => {
  await write(studio, difficultBook().repeat(4));
  const state = () => studio.evaluate(() => window.TintenkatePageNavigation!.getState());
  await studio.evaluate(() => {
    window.__tkOnPreviewBuildProgress = ({ pages }) => {
      // The first pages stand by now; this one does not.
      if (pages > 30) window.TintenkatePageNavigation!.goToPage(200);
      if (pages > 30) window.__tkOnPreviewBuildProgress = null;
    };
    return window.showTintenkatePagePreview!();
  });
  expect(await state()).toMatchObject({ activePage: 200, building: false, pendingPage: 0, chapterCount: 48 });
  const page = studio.locator('.preview-paper[data-preview-page="200"]');
  await expect(page).toBeInViewport();
  await studio.getByLabel('Vergrößerung der Seitenansicht').selectOption('150');
  await expect(page).toBeInViewport();
  await studio.getByRole('button', { name: 'Vorherige Druckseite' }).click();
  await expect(studio.getByLabel('Zur Druckseite springen')).toHaveValue('199');
  await studio.getByLabel('Zum Kapitelanfang springen').selectOption({ index: 1 });
  expect((await state()).activePage).toBe(1);
  // Side by side they are turned one by one, too.
  await studio.evaluate(() => {
    window.TintenkateBookLayout!.save({ mirrored: true });
    return window.showTintenkatePagePreview!();
  });
  for (const number of ['2', '3', '4']) {
    await studio.getByRole('button', { name: 'Nächste Druckseite' }).click();
    await letTimePass(studio, 100);
    await expect(studio.getByLabel('Zur Druckseite springen')).toHaveValue(number);
  }
  await studio.keyboard.press('Escape');
  await expect(studio.locator('#pagesStack')).toBeVisible();
});

test('an export writes the whole book although the author goes back to the sheet meanwhile', async ({ studio }) => {
  await write(studio, difficultBook().repeat(4));
  const result = await studio.evaluate(async () => {
    const written: number[] = [];
    window.desktopAPI = {
      ...window.desktopAPI,
      async exportPdf({ defaultPath }: { defaultPath: string }) {
        written.push(document.querySelectorAll('#tintenkatePrintRoot > .preview-paper').length);
        return `/home/ilse/${defaultPath}`;
      },
    } as NonNullable<typeof window.desktopAPI>;
    let disturbed = 0;
    const done = window.exportPdf!();
    document.querySelector<HTMLFormElement>('#pdfExportSettingsBackdrop form')!.requestSubmit();
    const timer = setInterval(() => {
      if (disturbed++ < 2) window.showTintenkateWritingView!();
    }, 300);
    await done;
    clearInterval(timer);
    const pages = document.querySelectorAll('#pagePreviewStack > .preview-paper').length;
    return {
      written,
      pages,
      root: !!document.querySelector('#tintenkatePrintRoot'),
      open: document.body.className.includes('page-preview-mode'),
    };
  });
  expect(result).toEqual({ written: [result.pages], pages: result.pages, root: false, open: false });
  expect((await readPages(studio)).texts.join('').length).toBeGreaterThan(50_000);
  await expect(studio.locator('#universalAlertModal')).toContainText('/home/ilse/');
});

test('an author whose store is full can still take the book away as PDF', async ({ studio }) => {
  await studio.evaluate(() => {
    Storage.prototype.setItem = () => {
      throw new DOMException('Der Speicher ist voll.', 'QuotaExceededError');
    };
    window.desktopAPI = { ...window.desktopAPI, exportPdf: async () => '/home/ilse/Buch.pdf' } as NonNullable<typeof window.desktopAPI>;
    const done = window.exportPdf!();
    document.querySelector<HTMLFormElement>('#pdfExportSettingsBackdrop form')!.requestSubmit();
    return done;
  });
  await expect(studio.locator('#universalAlertModal')).toContainText('/home/ilse/Buch.pdf');
});

test('printing leaves the pages alone that are being written as PDF', async ({ studio }) => {
  const pages = await studio.evaluate(async () => {
    const copies = () => document.querySelectorAll('#tintenkatePrintRoot > .preview-paper').length;
    const pages: number[] = [];
    window.desktopAPI = {
      ...window.desktopAPI,
      async exportPdf() {
        pages.push(copies());
        document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'p', ctrlKey: true, bubbles: true }));
        await window.printBook!();
        pages.push(copies());
        return null;
      },
    } as NonNullable<typeof window.desktopAPI>;
    const done = window.exportPdf!();
    document.querySelector<HTMLFormElement>('#pdfExportSettingsBackdrop form')!.requestSubmit();
    await done;
    return pages;
  });
  expect(pages[0]).toBeGreaterThan(0);
  expect(pages[1]).toBe(pages[0]);
});

test('the desktop window writes the pages of the page view into the file that the author chose', async () => {
  const desktop = await Desktop.open();
  try {
    desktop.startProgram();
    const page = await desktop.page();
    const file = path.join(desktop.folder, 'Buch.pdf');
    desktop.replaceProgram('zenity', `[ "$1" = --version ] || printf '%s\\n' '${file}'`);
    const sentence = 'Der Nebel kam in jenem Herbst früher als sonst über die Marsch. ';
    await write(
      page,
      `<h1>Ebbe</h1>${Array.from({ length: 90 }, (_, index) => `<p>${index} ${sentence.repeat(1 + (index % 9))}</p>`).join('')}`,
    );
    await page.evaluate(() => {
      const done = window.exportPdf!();
      const form = document.querySelector<HTMLFormElement>('#pdfExportSettingsBackdrop form')!;
      form.querySelector('select')!.value = 'german_tb';
      form.requestSubmit();
      return done;
    });
    const printed = execFileSync('pdftotext', ['-raw', '-enc', 'UTF-8', file, '-']).toString().split('\f').slice(0, -1);
    const { texts, numbers } = await readPages(page);
    expect(printed.map(bare)).toEqual(texts.map((text, index) => bare(text + numbers[index])));
    expect(execFileSync('pdfinfo', [file]).toString()).toMatch(/Page size: +35[45][.\d]* x 53[89]/);
  } finally {
    await desktop.close();
  }
});

test('the Layout tab sets the book, and sheet and page lines follow', async ({ studio }) => {
  await write(studio, `<h1>Ebbe</h1>${'<p>Der Nebel kam in jenem Herbst früher als sonst über die Marsch.</p>'.repeat(60)}`);
  const width = () => studio.locator('#pagesStack .paper').evaluate(sheet => Math.round((sheet.clientWidth * 25.4) / 96));
  await studio.getByRole('button', { name: 'Layout', exact: true }).click();
  await studio.locator('#layoutPageSize').selectOption('german_tb');
  expect(await width()).toBe(125);
  await studio.getByRole('button', { name: 'Normseite' }).click();
  await expect(studio.locator('#universalAlertModal')).toContainText('Normseite');
  expect(await width()).toBe(210);
  expect(await studio.evaluate(() => window.getPageMargins!())).toEqual({ top: 25, right: 25, bottom: 25, left: 25 });
  await expect(studio.locator('.continuous-page-guide').first()).toHaveAttribute('data-page-label', 'Seite 2');
});

test('a book has as many pages in a narrow window as in a wide one', async ({ studio }) => {
  await write(
    studio,
    `<h1>Ebbe</h1>${`<p>${'Der Nebel kam in jenem Herbst früher als sonst über die Marsch. '.repeat(12)}</p>`.repeat(14)}`,
  );
  const lines = studio.locator('.continuous-page-guide');
  await expect(lines).toHaveCount(6);
  await studio.setViewportSize({ width: 1024, height: 700 });
  await studio.keyboard.press('Control+f');
  await expect.poll(() => studio.locator('#pagesStack .paper').evaluate(sheet => sheet.clientWidth)).toBeLessThan(400);
  await letTimePass(studio, 300);
  await expect(lines).toHaveCount(6);
});

/** What each page ends with. */
async function lastLines(studio: Page, html: string): Promise<string[]> {
  await write(studio, html);
  await studio.evaluate(() => window.showTintenkatePagePreview!());
  return studio.evaluate(() =>
    Array.from(document.querySelectorAll('#pagePreviewStack .preview-page-editor'), page => page.lastElementChild!.textContent!),
  );
}

test('a question in bold stands on the page of its answer, also in a Word document, and a list of questions fills its pages', async ({
  studio,
}) => {
  const question = (number: number) => `<p><strong>Und was geschah im Jahr ${1900 + number}?</strong></p>`;
  const answer = (number: number) => `<p>${'Wir haben nur gelacht und sind hinausgefahren. '.repeat(3 + (number % 7))}</p>`;
  const numbers = Array.from({ length: 90 }, (_, number) => number);
  const interview = await lastLines(studio, numbers.map(number => question(number) + answer(number)).join(''));
  expect(interview.length).toBeGreaterThan(12);
  expect(interview.filter(line => line.startsWith('Und was'))).toEqual([]);
  const quiz = await lastLines(studio, numbers.map(question).join('<p><br></p>'));
  expect(quiz.length).toBeLessThan(8);
});

test('a title and its date stand on the page of their text where chapters don’t begin new pages, also among short answers', async ({
  studio,
}) => {
  await studio.evaluate(() => window.TintenkateBookset!.update({ chapterNewPage: false }));
  const entry = (text: string) => `<h2>Husum</h2><p>Gepostet am 3. Mai 2019</p>${text}`;
  const diary = Array.from({ length: 90 }, (_, number) => entry(`<p>${'Wir sind hinausgefahren. '.repeat(5 + ((7 * number) % 23))}</p>`));
  const pages = await lastLines(studio, diary.join(''));
  expect(pages.length).toBeGreaterThan(9);
  expect(pages.filter(line => /Husum|Gepostet/.test(line))).toEqual([]);
  expect(await lastLines(studio, entry('').repeat(90))).not.toContain('Husum');
});

test('a speech of one line may end a page', async ({ studio }) => {
  const speech = (_: unknown, number: number) =>
    `<p>ANNA</p><p>${number % 5 ? 'Ja.' : 'Wir sind hinausgefahren. '.repeat(5)}</p><p><br></p>`;
  expect(await lastLines(studio, Array.from({ length: 150 }, speech).join(''))).toContain('Ja.');
});

test('the line above the notes stands on their page, and lines to write on fill theirs', async ({ studio }) => {
  const sermons = Array.from({ length: 60 }, (_, number) => `<p>${'Fürchtet euch nicht. '.repeat(3 + 7 * (number % 9))}</p>`);
  const pages = await lastLines(studio, sermons.join('<hr><ol><li><p>Vgl. Lk 2,10.</p></li></ol>'));
  expect(pages.length).toBeGreaterThan(12);
  expect(pages).not.toContain('');
  for (const line of ['<hr>', '<hr><p><br></p>']) {
    const toWriteOn = `${'<p>Amen.</p>'.repeat(9)}<p>Was hoffst du?</p>${line.repeat(60)}`;
    expect((await lastLines(studio, toWriteOn))[0]).not.toBe('Was hoffst du?');
  }
});

test('no line begins with the number of a note', async ({ studio }) => {
  const words = (_: unknown, number: number) => `${'der alte Schulmeister '.slice(number % 20)}ging.<sup>[${number}]</sup> `;
  await write(studio, `<p>${Array.from({ length: 400 }, words).join('')}</p>`);
  await studio.evaluate(() => window.showTintenkatePagePreview!());
  const places = await studio.locator('#pagePreviewStack sup').evaluateAll(marks =>
    marks.map(mark => {
      const stop = document.createRange();
      stop.selectNodeContents(mark.previousSibling!);
      return mark.getBoundingClientRect().left - [...stop.getClientRects()].at(-1)!.right;
    }),
  );
  expect(places).toHaveLength(400);
  expect(places.filter(gap => Math.abs(gap) > 3)).toEqual([]);
});

test('the number of a part and a typed "***" stand on the page of the text below them', async ({ studio }) => {
  const text = (number: number) => `<p>${'Wir haben nur gelacht und sind hinausgefahren. '.repeat(3 + (number % 7))}</p>`;
  const part = (_: unknown, number: number) =>
    `<p style="text-align: center">${number + 1}</p>${text(number)}<p>***</p><p><br></p><p><br></p>${text(2)}`;
  const pages = await lastLines(studio, Array.from({ length: 90 }, part).join(''));
  expect(pages.length).toBeGreaterThan(12);
  expect(pages.filter(line => /^(\d+|\**)$/.test(line))).toEqual([]);
});

test('a "***" goes back to the page above it when the text below it is taken away', async ({ studio }) => {
  const scene = (_: unknown, lines: number) =>
    `<p data-tk-page-break-before="1">Ja.</p>${'<p>Ja.</p>'.repeat(lines)}<p>***</p>${'<p><br></p>'.repeat(3)}<p>Ebbe.</p>`;
  await lastLines(studio, Array.from({ length: 40 }, scene).join(''));
  const signs = studio.locator('#pagePreviewStack .preview-page-editor > :first-child').filter({ hasText: '***' });
  // There is room for the sign and one to four lines below it, or for none.
  await expect(signs).toHaveCount(5);
  await signs.nth(1).evaluate(sign => {
    const { state, dispatch } = window.EditorBridge!.getEditor()!.view;
    const text = Number((sign as HTMLElement).dataset.tk2DocIndex) + 4;
    const start = state.doc.children.slice(0, text).reduce((size, block) => size + block.nodeSize, 1);
    dispatch(state.tr.delete(start, start + 'Ebbe.'.length));
    return window.showTintenkatePagePreview!();
  });
  await expect(signs).toHaveCount(4);
});

test('a word that is longer than a page still ends', async ({ studio }) => {
  const text = 'Donaudampfschifffahrtsgesellschaftskapitän und Nebelhorn';
  await write(studio, `<p>Er rief: <span style="font-size: 150pt">${text}</span></p>`);
  await studio.evaluate(() => window.showTintenkatePagePreview!());
  const { texts } = await readPages(studio);
  expect(texts.join('')).toBe(`Er rief: ${text}`);
  expect(texts.every(Boolean)).toBe(true);
});

test('margins wider than a small page leave room for words, on the sheet and on its pages', async ({ studio }) => {
  const text = 'Nebel über dem Deich. '.repeat(40);
  await write(studio, `<p>${text}</p>`);
  await studio.evaluate(async () => {
    await window.changePageFormat!('a6');
    window.applyPageMargins!({ top: 60, right: 60, bottom: 60, left: 60 });
  });
  expect((await studio.locator('#pagesStack .page-editor > p').boundingBox())!.width).toBeGreaterThan(110);
  await studio.evaluate(() => window.showTintenkatePagePreview!());
  const { texts } = await readPages(studio);
  expect(texts.join('')).toBe(text);
  expect(texts.length).toBeLessThan(40);
});

test('the book’s page count is near the truth before the pages stand, also in chapter mode, and exact afterwards', async ({ studio }) => {
  const dialogue = `<p data-tk-toc-role="title" data-tk-toc-id="toc_1">Inhaltsverzeichnis</p>${'<p>»Komm«, sagte sie.</p>'.repeat(400)}`;
  const short = Array.from({ length: 40 }, (_, index) => `<h2>Kapitel ${index + 1}</h2><p>${'Der Nebel kam. '.repeat(10)}</p>`).join('');
  const long = longBook().split('<h2>Kapitel 7<')[0]!;
  const set = (look: string) => long.replace(/<p>(.*?)<\/p>/g, `<p><span style="${look}">$1</span></p>`);
  const own = { small: set('font-family: Dancing Script; font-size: 10pt'), large: set('font-size: 15pt') };
  for (const [id, book] of Object.entries({ long, dialogue, short, ...own })) {
    await openWork(studio, id, book);
    if (book === short)
      await studio.evaluate(() => {
        const texts = {
          dedicationText: 'Für Ilse',
          acknowledgementsText: 'Danke an alle. '.repeat(250),
          aboutAuthorText: 'Sie lebt am Siel.',
        };
        const parts = ['halfTitle', 'titlePage', 'imprint', 'dedication', 'toc', 'acknowledgements', 'aboutAuthor'];
        window.TintenkateBookMatter!.save({ ...texts, ...Object.fromEntries(parts.map(part => [`${part}Enabled`, true])) });
        window.TintenkateBookset!.update({ chapterNewPage: false });
      });
    const { estimate, exact, pages } = await studio.evaluate(async () => {
      const estimate = window.bookPageCount!();
      await window.showTintenkatePagePreview!();
      return { estimate, exact: window.bookPageCount!(), pages: document.querySelectorAll('.preview-paper').length };
    });
    expect(exact).toBe(pages);
    expect(Math.abs(estimate / pages - 1)).toBeLessThan(0.15);
  }
});
