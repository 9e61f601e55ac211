/*
 * Checks what happens between an order to the language model and the moment its answer stands in
 * the manuscript. In the first two tests the answers are given by hand, so the code can be looked
 * at while it waits, after a failure and after success. The third replaces the call itself and
 * collects the prompts, to compare what was sent with the text of the book.
 */
import { openWork, typeAtEnd } from '../support/library';
import { expect, test } from '../support/studio';
import { closeNotice, handModel, novel, openDesk, sheet } from './desk';

test('only a finished answer reaches the manuscript, once, and success is reported only when it did', async ({ studio }) => {
  await openDesk(studio, '<p>Er war wütend.</p><p>Sie ging <em>leise</em> fort.</p>');
  const model = await handModel(studio);
  const content = studio.locator('#dramaModalContent');
  await sheet(studio).locator('p').first().selectText();
  await studio.click('#styleShowDontTellBtn');
  await expect(content).toHaveAttribute('aria-busy', 'true');
  await studio.click('#insertDramaResultBtn');
  await closeNotice(studio, 'Noch kein Ergebnis');
  // The answer hands back the prompt it belongs to. With a passage selected, that passage alone is
  // sent; a failed answer, like one still awaited, leaves nothing to insert.
  expect(await model.answer(new Error('Modell fehlt'))).toContain('MANUSKRIPTTEXT:\n"""\nEr war wütend.\n"""');
  await expect(studio.locator('#dramaModalContent.is-bad')).toHaveText('Fehler: Modell fehlt');
  await studio.click('#insertDramaResultBtn');
  await closeNotice(studio, 'Noch kein Ergebnis');
  await studio.keyboard.press('Escape');

  await sheet(studio).click();
  await studio.click('#scanHeadHoppingBtn');
  await studio.fill('#uPromptInput', 'Ilse');
  await studio.click('#uPromptConfirmBtn');
  // Without a selection the whole text goes out, its paragraphs parted by a blank line and without
  // the tags of the emphasis.
  expect(await model.answer('Kein <b>Bruch</b>.')).toMatch(/"Ilse".*Er war wütend\.\n\nSie ging leise fort\./s);
  await expect(studio.locator('#dramaModalTitle')).toHaveText('Perspektivbericht (POV: Ilse)');
  // While another task holds the session, inserting has to fail and say so. The result stays in
  // the dialog, so the same button works after the release.
  const lock = await studio.evaluateHandle(() => window.TintenkateSession!.acquire('import'));
  await studio.click('#insertDramaResultBtn');
  await closeNotice(studio, 'konnte nicht eingefügt werden');
  await lock.evaluate(lock => lock.release());
  await studio.click('#insertDramaResultBtn');
  await closeNotice(studio, 'erfolgreich');
  await expect(content).toBeHidden();

  await studio.selectOption('#bodyEmotionSelect', 'scham');
  await studio.locator('.body-cue-item', { hasText: 'Verstummend' }).getByRole('button').click();
  // The list fixes the number of paragraphs as well: four means that the answer came in once
  // despite the earlier attempts. Its tags stand there as letters, not as bold type.
  await expect(sheet(studio).locator('p')).toHaveText([/wütend/, /fort/, 'Kein <b>Bruch</b>.', 'Verstummend, leise Ausflüchte, stockend']);
});

test('an answer whose dialog was closed waits where it was ordered, and never goes into another book', async ({ studio }) => {
  await openDesk(studio, '<p>Er war wütend.</p>');
  const model = await handModel(studio);
  const content = studio.locator('#dramaModalContent');
  await studio.click('#scanRepetitionsBtn');
  await model.asked();
  await studio.click('#closeDramaModalBtn');
  await openWork(studio, 'anderes', '<p>Ein anderes Buch.</p>');
  // The sentence is begun before the answer arrives and finished after it. It ends up whole only
  // if the arriving answer takes neither the focus nor the caret.
  await typeAtEnd(studio, ' Es geht');
  await model.answer('Zweimal „war“.');
  await expect(studio.locator('.job-line:visible')).toContainText('✓ Fertig: Wortwiederholungs-Analyse');
  await studio.keyboard.type(' weiter.');
  await expect(content).toBeHidden();
  await studio.locator('.job-line').getByText('Ansehen').click();
  await expect(content).toHaveText('Zweimal „war“.');
  await studio.click('#insertDramaResultBtn');
  await closeNotice(studio, 'Das Werk wurde seit der Analyse gewechselt');
  await expect(sheet(studio)).toHaveText('Ein anderes Buch. Es geht weiter.');
});

test('a critique of a novel sends every sentence exactly once, also the one that was just typed', async ({ studio }) => {
  const book = novel();
  await openDesk(studio, book);
  expect(await studio.evaluate(() => window.TintenkateChapterMode!.isActive())).toBe(true);
  // The handle keeps the list inside the page, where the replaced call goes on filling it; it is
  // read out when the critique is done.
  const prompts = await studio.evaluateHandle(() => {
    const prompts: string[] = [];
    window.callAiTask = async (_task, prompt) => {
      prompts.push(prompt);
      // The notes on the parts are long, 300 times the same word, so that they are first drawn
      // together in steps. The last check needs at least two such steps.
      return prompt.includes('MANUSKRIPTTEIL') ? 'Notiz. '.repeat(300) : prompt.includes('GLIEDERUNG') ? 'Ein gutes Buch.' : 'Kurz.';
    };
    return prompts;
  });
  await typeAtEnd(studio, ' Eben getippt.');
  await studio.click('#requestCritiqueBtn');
  await studio.getByText('Gutachten beginnen').click();
  await expect(studio.locator('#dramaModalContent[data-ready="1"]')).toHaveText('Ein gutes Buch.');
  await expect(studio.locator('#dramaModalTitle')).toHaveText('Lektorats-Gutachten: „Das lange Buch“');
  const sent = await prompts.jsonValue();
  const sentences = (text: string) => text.match(/Die Flut Nummer \S+ lief über das Watt\./g);
  // Comparing the lists in order finds a sentence that was left out, sent twice or moved, also
  // where one part ends and the next begins.
  expect(sentences(sent.join())).toEqual(sentences(book));
  // Splitting at a sentence that occurs once gives two pieces.
  expect(sent.join().split('Eben getippt.')).toHaveLength(2);
  const pieces = sent.filter(prompt => prompt.includes('MANUSKRIPTTEIL')).length;
  expect(sent.at(-1)).toContain(`(21.522 Wörter; in ${pieces} Teilen vollständig analysiert)`);
  expect(sent.at(-1)).toContain('ZWISCHENSYNTHESE 2:\nKurz.');
});
