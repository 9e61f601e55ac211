import { Desk } from '../support/crash';
import { expect, openStudio, test } from '../support/studio';
import { RestlessAuthor } from './restless-author';

// Each crash costs another start of the browser.
test.describe.configure({ timeout: 240_000 });

let desk: Desk;
test.beforeEach(() => {
  desk = new Desk();
});
test.afterEach(() => desk.clear());

test('switches, reloads and crashes while answers, dictation, cover and versions are under way lose nothing and mix no works', async () => {
  const author = new RestlessAuthor(20_251_226);
  let page = await desk.open();
  await author.beginBooks(page);
  await author.sitDown(page);

  // First in peace: a tool that does nothing could lose nothing either.
  async function takeAnswerOrAsk(tool: string) {
    const { hand } = window;
    const word = hand.lastAnswer;
    hand.nod();
    if (word) hand.accept(tool);
    await hand.do('save', 0);
    if (word && JSON.stringify(await hand.stores()).includes(word)) return word;
    await hand.do(tool, 0);
    return '';
  }
  await page.evaluate(() => window.openWorkById!('Ahorn'));
  for (const tool of await page.evaluate(() => window.hand.tools)) {
    await page.evaluate(() => (window.hand.lastAnswer = ''));
    await expect.poll(() => page.evaluate(takeAnswerOrAsk, tool), { message: tool }).toMatch(/^Ahorn/);
  }
  await expect(async () => {
    for (const deed of ['version', 'save', 'cover']) await page.evaluate(deed => window.hand.do(deed, 0), deed);
    expect(new Set([...author.confirmed].map(line => line.split(' ')[0])).size).toBe(5);
  }).toPass({ timeout: 30_000 });

  for (let round = 0; round < 3; round++) {
    await author.fidget(15);
    // What was confirmed before a reload may so far exist in the browser's memory alone.
    await openStudio(page);
    if (round > 0) {
      await author.sitDown(page);
      await author.fidget(15);
    }
    await desk.crash();
    page = await desk.open();
    await author.sitDown(page);
    await author.checkStores();
  }
  await author.checkBooks();
});
