/*
 * Puts files into the running studio through window.handleUniversalImport and judges the outcome
 * by what the page then holds. importFile carries the bytes into the browser and returns the
 * dialog texts raised meanwhile, so a test can check the message first and the editor afterwards.
 * The first test compares bags of words between a reference text and the opened work. The second
 * takes a snapshot of storage and editor, feeds in a row of unreadable files and expects the same
 * snapshot again.
 */
import { readFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { expect, test } from './studio';

const fixture = (name: string) => readFileSync(`tests/fixtures/documents/${name}`);

/** Hands a file to the studio as a drop would, and answers what the author was told. */
async function importFile(page: Page, name: string, content: Buffer | string): Promise<string> {
  const messages: string[] = [];
  // With a listener attached, Playwright leaves every dialog to it, and the page stands still
  // until the dialog is answered. Noting the message without accepting it would leave the import
  // hanging.
  const listen = (dialog: { message(): string; accept(): Promise<void> }) => {
    messages.push(dialog.message());
    void dialog.accept();
  };
  page.on('dialog', listen);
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
  // Works on a copy and strikes out one known word per match, so repeats count: ['a', 'a', 'b']
  // against ['a'] leaves ['a', 'b']. A fused word shows up on both sides, as two missing and one
  // extra.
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
    expect(await importFile(studio, name, fixture(name))).toContain(`✓ „${name}“ erfolgreich als neues Werk angelegt!`);
    const found = words((await openText(studio)).replace('Fenster1', 'Fenster 1'));
    // The name stands in both arrays so that a failure tells which document it was. surplus keeps
    // the order of the text, so the words in missing have to be listed in that order too.
    expect([name, surplus(expected, found), surplus(found, [...expected, ...further])]).toEqual([name, missing[extension] ?? [], []]);
  }
});

test('a file that can’t be read ends in a sentence and changes nothing', async ({ studio }) => {
  const state = () =>
    studio.evaluate(async () => {
      const { localStorage: store } = window;
      const keys = Object.keys(store).filter(key => /works|activeWorkId|pages/.test(key));
      return [
        keys.sort().map(key => [key, key === 'tintenkate.works' ? window.loadAllWorks!().length : store.getItem(key)]),
        await openText(),
      ];
      // evaluate sends only this callback's source to the browser, where the openText of the test
      // file does not exist; hence a second one inside.
      function openText() {
        return window.EditorBridge!.getEditor()!.getText();
      }
    });
  await studio.evaluate(() => window.saveLocal!());
  const before = await state();
  const docx = fixture('moewen.docx');
  const pdf = fixture('moewen.pdf');
  const cases: [name: string, content: Buffer | string, sentence: string][] = [
    ['halb.docx', docx.subarray(0, 9000), 'beschädigt'],
    ['halb.odt', fixture('moewen.odt').subarray(0, 9000), 'beschädigt'],
    ['halb.pdf', pdf.subarray(0, 600), 'beschädigt'],
    ['leer.txt', '', 'Die Datei ist leer.'],
    ['blank.txt', ' \n\n ', 'enthält keinen Text'],
    ['daten.txt', Buffer.from([65, 0, 66, 0]), 'keinen Text'],
    ['alt.doc', Buffer.from([0xd0, 0xcf, 0x11, 0xe0, 0, 0, 0]), 'alten Word-Format'],
    ['bild.xyz', 'abc', 'Das Format .xyz wird nicht unterstützt.'],
    ['projekt.json', '{', 'kein gültiges JSON/Tintenkate-Projekt.'],
    ['projekt.tintenkate', '{"a":1}', 'kein unterstütztes Tintenkate-Projekt.'],
  ];
  for (const [name, content, sentence] of cases) expect(await importFile(studio, name, content)).toContain(sentence);
  expect(await state()).toEqual(before);
  await expect(studio.locator('#importProgressModal')).toBeHidden();
});
