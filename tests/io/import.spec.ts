/*
 * Follows files from the drop to the work that comes of them, or to the sentence that refuses
 * them. Some are samples from disk, others are built here as the smallest Word, OpenDocument or
 * RTF files that show one trait. importFile hands them over and returns the dialogs; the tests
 * then read the editor's text, the blocks of the manuscript model or the library. Within a test
 * the imports share one studio, so works pile up there and names can collide. The last two tests
 * let storage fail and the browser crash in the middle of an import, and check that no book has
 * suffered.
 */
import { readFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { strToU8, zipSync } from 'fflate';
import { breakStore } from '../support/broken-store';
import { Desk } from '../support/crash';
import { typeAtEnd } from '../support/library';
import { expect, letTimePass, test } from '../support/studio';

const fixture = (name: string) => readFileSync(`tests/fixtures/documents/${name}`);

/** Hands a file to the studio as a drop would, and answers what the author was told. */
async function importFile(page: Page, name: string, content: Buffer | string): Promise<string> {
  const messages: string[] = [];
  const listen = (dialog: { message(): string; accept(): Promise<void> }) => {
    messages.push(dialog.message());
    void dialog.accept();
  };
  page.on('dialog', listen);
  // Arguments of evaluate are serialised, so the bytes travel as base64 and become a File only in
  // the page. The call returns once the import has settled; one that asks something in the page
  // first waits until another step of the test answers it.
  await page.evaluate(
    async ([name, base64]) => {
      const bytes = Uint8Array.from(atob(base64), sign => sign.charCodeAt(0));
      await window.handleUniversalImport!(new File([bytes], name));
    },
    [name, Buffer.from(content).toString('base64')] as const,
  );
  page.off('dialog', listen);
  return messages.join('\n');
}

const openText = (page: Page) => page.evaluate(() => window.EditorBridge!.getEditor()!.getText());

const words = (text: string) => text.match(/[\p{L}\p{N}]+/gu) ?? [];

/** What one list has more than another. */
function surplus(all: readonly string[], known: readonly string[]): string[] {
  const left = [...known];
  return all.filter(word => {
    const index = left.indexOf(word);
    if (index >= 0) left.splice(index, 1);
    return index < 0;
  });
}

test('documents of other programs become works without a lost or fused word', async ({ studio }) => {
  test.setTimeout(120_000);
  // The same text as the program that made the documents writes it; it leaves out the notes and the text in a frame.
  const expected = words(fixture('moewen.txt').toString().replace('Fenster1', 'Fenster 1'));
  const further = words('1 2 Im Original heißt es Luke Föhrer Friesisch Text im Rahmen');
  // The numbers of lists are no text there; a deletion that is only proposed is text for some.
  const missing: Record<string, string[]> = {
    docx: ['gestrichenes', '1', '2'],
    odt: ['gestrichenes', '1', '2'],
    rtf: ['gestrichenes', '1', '2'],
  };
  for (const extension of ['docx', 'odt', 'rtf', 'html', 'pdf']) {
    const name = `moewen.${extension}`;
    const message = await importFile(studio, name, fixture(name));
    expect(message).toContain(`✓ „${name}“ erfolgreich als neues Werk angelegt!`);
    // missing does a second duty here: its keys are the formats whose samples bring comments and
    // tracked changes, so html and pdf must come without this notice.
    expect(/Kommentare .* nicht übernommen\.\n\nNachverfolgte Änderungen wurden angenommen/.test(message), name).toBe(extension in missing);
    // The pattern is anchored, so the italics have to cover exactly these two words, neither more
    // nor less.
    await expect(studio.locator('#pagesStack em').filter({ hasText: /^alte Tür$/ })).toHaveCount(1);
    const found = words((await openText(studio)).replace('Fenster1', 'Fenster 1'));
    expect([name, surplus(expected, found), surplus(found, [...expected, ...further])]).toEqual([name, missing[extension] ?? [], []]);
  }
  // Each can be told from the others in the library.
  const titles = await studio.evaluate(() => window.loadAllWorks!().map(({ title }) => title));
  // All five samples share the name before the extension, so each later work gets the next number.
  expect(titles.filter(title => title.startsWith('moewen')).sort()).toEqual([
    'moewen',
    'moewen (2)',
    'moewen (3)',
    'moewen (4)',
    'moewen (5)',
  ]);
});

test('a typeset book gives back its paragraphs, without its page numbers, running heads and divided words', async ({ studio }) => {
  await importFile(studio, 'satz.pdf', fixture('satz.pdf'));
  // The editor's text parts blocks with an empty line, satz.txt has one paragraph per line. A line
  // break at the end of satz.txt would count as one more, empty paragraph.
  expect((await openText(studio)).split('\n\n')).toEqual(fixture('satz.txt').toString().split('\n'));
});

test('a PDF keeps its scenes and the letter in it, and its pictures cost no memory', async ({ studio }) => {
  await importFile(studio, 'szenen-und-brief.pdf', fixture('szenen-und-brief.pdf'));
  // Blocks without runs come out as '', so breaks without text keep their place in the list. The
  // first ten characters are enough to tell where a paragraph begins.
  const paragraphs = await studio.evaluate(() =>
    window.getManuscriptModel!()!.blocks.map(block => (block.runs ?? []).map(run => run.text).join('')),
  );
  expect(paragraphs.map(text => text.slice(0, 10))).toEqual([
    'Am Morgen ',
    'Der Fährma',
    'Auf der an',
    '',
    'Drei Jahre',
    'Am Morgen ',
    '',
    'Auf der an',
    'Liebe Anna',
    'Sie faltet',
    'Der Fährma',
  ]);
  await importFile(studio, 'riesige-maske.pdf', fixture('riesige-maske.pdf'));
  expect(await openText(studio)).toBe('Sie ging hinaus und kam nicht wieder.');
});

function deepOdt(): Buffer {
  // Two elements per round make 4000 levels around a single word. content.xml is the only entry,
  // and its namespaces are mere short names, so the import must not depend on the official
  // namespace addresses.
  const lists = `${'<t:list><t:list-item>'.repeat(2000)}<t:p>Wort</t:p>${'</t:list-item></t:list>'.repeat(2000)}`;
  return Buffer.from(zipSync({ 'content.xml': strToU8(`<office:text xmlns:office="o" xmlns:t="t">${lists}</office:text>`) }));
}

test('a file that can’t be read ends in a sentence and changes nothing', async ({ studio }) => {
  const state = () =>
    studio.evaluate(async () => {
      const { localStorage: store } = window;
      const keys = Object.keys(store).filter(key => /works|activeWorkId|pages/.test(key));
      return [
        keys.sort().map(key => [key, key === 'tintenkate.works' ? window.loadAllWorks!().length : store.getItem(key)]),
        await openText(),
      ];
      function openText() {
        return window.EditorBridge!.getEditor()!.getText();
      }
    });
  // Saves before the snapshot, so that words not yet written don't turn up later as a change made
  // by an import.
  await studio.evaluate(() => window.saveLocal!());
  const before = await state();
  const docx = fixture('moewen.docx');
  const pdf = fixture('moewen.pdf');
  // 2,500,000 times four characters are 10 million bytes, which zip squeezes into a small file.
  // The limit therefore has to look at the unpacked size, not at that of the file.
  const bloated = (name: string) => Buffer.from(zipSync({ [name]: strToU8('<p/>'.repeat(2_500_000)) }));
  // The data goes in as raw JSON text, so the project is well formed and can only be refused for
  // what its pages hold.
  const project = (data: string) => `{"work":{"title":"Tief"},"data":${data}}`;
  const cases: [name: string, content: Buffer | string, sentence: string][] = [
    ['halb.docx', docx.subarray(0, 9000), 'beschädigt'],
    ['halb.odt', fixture('moewen.odt').subarray(0, 9000), 'beschädigt'],
    ['halb.pdf', pdf.subarray(0, 600), 'beschädigt'],
    ['geheim.pdf', fixture('geheim.pdf'), 'mit einem Passwort geschützt'],
    ['leer.txt', '', 'Die Datei ist leer.'],
    ['blank.txt', ' \n\n ', 'enthält keinen Text'],
    ['daten.txt', Buffer.from([65, 0, 66, 0]), 'keinen Text'],
    ['alt.doc', Buffer.from([0xd0, 0xcf, 0x11, 0xe0, 0, 0, 0]), 'alten Word-Format'],
    ['bild.xyz', 'abc', 'Das Format .xyz wird nicht unterstützt.'],
    ['projekt.zip', bloated('Projekt_Backup.tintenkate'), 'liegt darin „Projekt_Backup.tintenkate“'],
    ['projekt.json', '{', 'kein gültiges Tintenkate-Projekt.'],
    ['projekt.tintenkate', '{"a":1}', 'kein unterstütztes Tintenkate-Projekt.'],
    ['riesig.odt', bloated('content.xml'), 'entpackt zu groß'],
    ['riesig.docx', bloated('word/document.xml'), 'entpackt zu groß'],
    ['tief.html', `${'<div>'.repeat(80_000)}Wort`, 'zu tief verschachtelt'],
    ['tief.odt', deepOdt(), 'zu tief verschachtelt'],
    ['tief.tintenkate', project(`{"pages":["${'<blockquote>'.repeat(5000)}Wort"]}`), 'zu tief verschachtelt'],
  ];
  // One after the other in the same studio, so the single comparison afterwards covers every case
  // in the list.
  for (const [name, content, sentence] of cases) expect(await importFile(studio, name, content)).toContain(sentence);
  expect(await state()).toEqual(before);
  await expect(studio.locator('#importProgressModal')).toBeHidden();
});

test('a corrected comma gives no chapter of an imported book an initial that the others lack', async ({ studio }) => {
  await importFile(studio, 'Ebbe.html', '<h2>Eins</h2><p>Der Nebel kam</p><h2>Zwei</h2><p>Er blieb.</p>');
  await expect(studio.locator('#tkAutoChapterInitialsSwitch')).toHaveText('○ Auto-Initiale: Aus');
  await studio.locator('#pagesStack p').first().click();
  await studio.keyboard.press('End');
  await studio.keyboard.type('.');
  // Waits until the full stop has arrived. Without this the count of zero below could pass before
  // the editor had taken in the key.
  await expect(studio.locator('#pagesStack p').first()).toHaveText('Der Nebel kam.');
  await expect(studio.locator('.drop-cap')).toHaveCount(0);
});

test('project files come in without what could act, old ones too', async ({ studio }) => {
  const page = '<h1>Alt</h1><p onclick="x()">Ein <b>alter</b> Satz.<script>x()</script></p>';
  // A page size of '__proto__' is found in every plain object through inheritance, so a mere
  // lookup would accept it. The work must fall back to a5.
  expect(await importFile(studio, 'alt.json', JSON.stringify({ title: 'Altes Werk', pages: [page], pageSize: '__proto__' }))).toBe(
    '✓ Projekt „Altes Werk“ erfolgreich geladen!',
  );
  expect(await openText(studio)).toBe('Alt\n\nEin alter Satz.');
  // Here and at the end of the test the work that came in last is expected at the front of the
  // library.
  const [work] = await studio.evaluate(() => window.loadAllWorks!());
  expect([work!.title, work!.pageSize]).toEqual(['Altes Werk', 'a5']);

  const project = await studio.evaluate(() => window.buildFullBackupBundle!());
  project.data.pages = [page];
  // This import loads the page anew, which cuts off the evaluate call inside importFile. So the
  // load event is waited for instead, from before the start, and the broken call's error is
  // swallowed.
  const again = studio.waitForEvent('load');
  void importFile(studio, 'neu.tintenkate', JSON.stringify(project)).catch(() => {});
  await again;
  await expect(studio.locator('#pagesStack .page-editor')).toContainText('Ein alter Satz.');
  expect(await studio.evaluate(() => window.loadAllWorks!()[0]!.title)).toBe('Altes Werk (Wiederhergestellt)');
});

/** A Word document with these paragraphs. */
function docxOf(body: string): Buffer {
  const relations = 'http://schemas.openxmlformats.org/package/2006/relationships';
  const office = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument';
  // The three parts are the content types, the relation that points to the main document, and the
  // document itself. There is no styles part, so a style is known by its id alone, and the body
  // goes in as raw XML that the caller must have escaped.
  return Buffer.from(
    zipSync({
      '[Content_Types].xml': strToU8(
        '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="xml" ContentType="application/xml"/></Types>',
      ),
      '_rels/.rels': strToU8(
        `<Relationships xmlns="${relations}"><Relationship Id="r1" Type="${office}" Target="word/document.xml"/></Relationships>`,
      ),
      'word/document.xml': strToU8(
        `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body>${body}</w:body></w:document>`,
      ),
    }),
  );
}

test('the boxes of a worksheet are signs of the text', async ({ studio }) => {
  // The argument serves as the value of the attribute and as the choice of the sign: 0 gives ☐, 1
  // gives ☒. The w14 namespace is declared on the spot because docxOf only knows w.
  const box = (checked: number) =>
    '<w:sdt><w:sdtPr><w14:checkbox xmlns:w14="http://schemas.microsoft.com/office/word/2010/wordml">' +
    `<w14:checked w14:val="${checked}"/></w14:checkbox></w:sdtPr><w:sdtContent><w:r><w:t>${checked ? '☒' : '☐'}</w:t></w:r></w:sdtContent></w:sdt>`;
  // Without xml:space the blanks around the words could be dropped, and the boxes would stick to
  // the text.
  const run = (text: string) => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`;
  await importFile(studio, 'Blatt.docx', docxOf(`<w:p>${box(0)}${run(' rot ')}${box(1)}${run(' blau')}</w:p>`));
  expect(await openText(studio)).toBe('☐ rot ☒ blau');
});

/** One of so many paragraphs with a hundred words each. */
function longDocx(paragraphs: number): Buffer {
  // Eleven words nine times are 99, and the paragraph's own number in front makes the hundred.
  const sentence = 'Der Wind drehte über dem Deich, und niemand öffnete die Tür. '.repeat(9);
  const body = Array.from({ length: paragraphs }, (_, index) => {
    // Every sixtieth paragraph is a heading: index 0 gives Kapitel 1, index 60 gives Kapitel 2.
    // With 3000 paragraphs that makes 50 headings and 2950 paragraphs of text, about 295,000
    // words.
    const isHeading = index % 60 === 0;
    const style = isHeading ? '<w:pPr><w:pStyle w:val="Heading1"/></w:pPr>' : '';
    return `<w:p>${style}<w:r><w:t>${isHeading ? `Kapitel ${index / 60 + 1}` : `${index} ${sentence}`}</w:t></w:r></w:p>`;
  });
  return docxOf(body.join(''));
}

test('a manuscript that is typed like on a typewriter has its chapters, and nothing is set in twice', async ({ studio }) => {
  const sentence = 'Der Wind drehte, und niemand kam. '.repeat(6).trim();
  const lines = ['Kapitel 1', `\t${sentence}`, '***', `\t${sentence}`, 'Kapitel 2', `\t${sentence}`];
  const odt = lines.map(line => `<t:p>${line.replace('\t', '<t:tab/>')}</t:p>`).join('');
  // The same lines in the notation of each format. In the Word and RTF files every line is bold,
  // so boldness can't tell a heading from the text; only the wording can. The space after \\tab
  // and \\b ends the control word and is no part of the text.
  const files: Record<string, Buffer | string> = {
    docx: docxOf(lines.map(line => `<w:p><w:r><w:rPr><w:b/></w:rPr><w:t>${line}</w:t></w:r></w:p>`).join('')),
    odt: Buffer.from(zipSync({ 'content.xml': strToU8(`<office:text xmlns:office="o" xmlns:t="t">${odt}</office:text>`) })),
    rtf: `{\\rtf1 ${lines.map(line => `{\\b ${line.replace('\t', '\\tab ')}}\\par `).join('')}}`,
    txt: lines.join('\n\n'),
  };
  for (const [extension, content] of Object.entries(files)) {
    await importFile(studio, `Roman.${extension}`, content);
    const blocks = await studio.evaluate(() => window.getManuscriptModel!()!.blocks.map(({ type, runs }) => [type, runs![0]!.text]));
    // trim takes the leading tab off the expectation, so the first run of a block must start with
    // the sentence itself. The typed stars stay an ordinary paragraph.
    const expected = lines.map(line => [line.startsWith('Kapitel') ? 'h1' : 'paragraph', line.trim()]);
    expect([extension, ...blocks]).toEqual([extension, ...expected]);
  }
});

test('a manuscript opens at its beginning, wherever the book before was read, and pulls back nobody who reads on', async ({ studio }) => {
  const height = () => studio.evaluate(() => scrollY);
  // An instant jump, since a smooth one would still be moving when the height is read.
  const scrollTo = (top: number) => studio.evaluate(top => window.scrollTo({ top, behavior: 'instant' }), top);
  const text = 'Der Nebel kam in jenem Herbst früher als sonst.\n\n'.repeat(200);
  await importFile(studio, 'Ebbe.txt', text);
  // Lets belated work of the first import run out before the reader's place is set.
  await letTimePass(studio, 300);
  await scrollTo(3000);
  await importFile(studio, 'Flut.txt', text);
  expect(await height()).toBe(0);
  await scrollTo(1000);
  // A jump to the top that came late would happen within this time and show as a height other than
  // 1000.
  await letTimePass(studio, 500);
  expect(await height()).toBe(1000);
});

test('an import that fails half-way leaves the open book, the library and the author’s last words as they were', async ({ studio }) => {
  test.setTimeout(120_000);
  await typeAtEnd(studio, ' Mein letzter Satz.');
  // Holds ids and titles but no text, so the words typed in each round don't disturb the
  // comparison with the state before the first one.
  const state = () => studio.evaluate(() => [window.getActiveWorkId!(), window.loadAllWorks!().map(({ id, title }) => [id, title])]);
  const before = await state();
  // Each entry is a part of a storage key, so the import breaks at another write in every round.
  for (const fault of ['work_data_', 'tintenkate.currentPages', 'tintenkate.manuscriptModel.work_']) {
    await studio.evaluate(() => window.saveLocal!());
    await breakStore(studio, { writes: [fault] });
    expect(await importFile(studio, 'moewen.odt', fixture('moewen.odt'))).toMatch(
      /Fehler beim Öffnen von „moewen.odt“: Das neue Werk konnte nicht/,
    );
    await breakStore(studio, {});
    expect(await state()).toEqual(before);
    // Typing and saving once the store works again shows that the open book did not just survive
    // but can still be written.
    await typeAtEnd(studio, ' Weiter.');
    expect(await studio.evaluate(() => window.saveLocal!())).toBe(true);
  }
  // One Weiter for each of the three faults; another fault in the list needs another count here.
  expect(await openText(studio)).toMatch(/Mein letzter Satz\.( Weiter\.){3}$/);
});

test('a crash during the import of a long book costs neither book a word', async () => {
  test.setTimeout(180_000);
  // The test opens its own browser through Desk because it has to kill it, so it also has to clear
  // up itself, even after a failure.
  const desk = new Desk();
  try {
    for (const [percent, later] of [
      [85, 0],
      [90, 300],
    ] as const) {
      const page = await desk.open();
      // The sum sets the rounds apart: the first writes "Satz 85.", the second "Satz 390.", so a
      // sentence left from the first can't pass for that of the second.
      await typeAtEnd(page, ` Satz ${percent + later}.`);
      const book = await page.evaluate(() => window.getActiveWorkId!());
      await page.evaluate(percent => {
        const show = window.updateImportProgress!;
        // The progress display goes on as before; the title of the page only serves as a signal
        // that the test can wait for from outside.
        window.updateImportProgress = (now, step) => {
          show(now, step);
          if (now >= percent) document.title = 'jetzt';
        };
      }, percent);
      // Not awaited, because a file of this length first asks in the page whether to start, and
      // the crash ends the call with an error in any case.
      void importFile(page, 'lang.docx', longDocx(3000)).catch(() => {});
      await page.getByText('Import starten').click({ timeout: 60_000 });
      await page.waitForFunction(() => document.title === 'jetzt');
      // The delay only varies the moment of the crash; every moment has to pass.
      await page.waitForTimeout(later);
      await desk.crash();
      const next = await desk.open();
      // The order counts: the words belong to whichever book is open after the crash, so they are
      // read before the old book is opened for its text.
      const found = await next.evaluate(async book => {
        const isOld = window.getActiveWorkId!() === book;
        const words = window.ManuscriptCore!.getMetrics().words;
        const isOpen = isOld || (await window.openWorkById!(book));
        return { isOld, words, isOpen, text: window.ManuscriptCore!.getPlainText() };
      }, book);
      // If the old book can't be opened, the value is false and the check fails, just as it does
      // when the sentence is gone.
      expect(found.isOpen && found.text).toContain(`Satz ${percent + later}.`);
      // After the crash either the old book is still the open one or the new one is there in full.
      // With about 295,000 words in the file, a work that was only half written falls below the
      // limit.
      expect(found.isOld || found.words > 290_000).toBe(true);
      await desk.crash();
    }
  } finally {
    await desk.clear();
  }
});
