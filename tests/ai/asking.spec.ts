/*
 * Asks the local model through the running studio and checks what the author gets to see when
 * replies are whole, broken, endless, late or absent. A test first lines up replies with
 * `models.answer`, which are used up in the order of the questions, then asks through `callAiTask`
 * or the page's own buttons. `models.chats` afterwards shows what reached the model.
 */
import type { Page } from '@playwright/test';
import { readList } from '../../ai/reply/data';
import { busy, crashed, expect, late, messy, test } from '../support/models';
import { openShortNovel } from '../support/short-novel';

/**
 * A rejection is caught inside the page and returned as a text beginning with „Fehler: “, so that
 * tests can match success and failure alike as strings.
 */
const ask = (page: Page, prompt = 'Frage') =>
  page.evaluate(text => window.callAiTask!('lektor', text).catch(error => `Fehler: ${error.message}`), prompt);

test('a long chapter reaches the local model whole, with its task, and comes back without thoughts', async ({ studio, models }) => {
  // The sentence has 35 characters; 700 of them and the task line exceed 24,000, so the cut makes
  // the prompt exactly that long. The task stands at the very beginning, where a shortened prompt
  // could lose it.
  const chapter = `Antworte als JSON.\n${'Die Wellen schlugen an den Strand. '.repeat(700)}`.slice(0, 24_000);
  models.answer(messy(['Wellen', 'Strand']));
  const reply = await ask(studio, chapter);
  expect(reply).toMatch(/^Gern, hier/);
  expect(readList(reply, String)).toEqual(['Wellen', 'Strand']);
  expect(models.chats).toMatchObject([
    { model: 'qwen3.5:9b', system: 'Du bist ein erfahrener Romanlektor und Co-Autor.\nAntworte auf Deutsch.', prompt: chapter, lost: '' },
  ]);
});

test('every way in which the local model fails ends in German, with the next step', async ({ studio, models }) => {
  const readiness = () => studio.evaluate(() => window.aiReadiness!(window.aiChoiceFor!('lektor').route));
  expect(await readiness()).toEqual({ isReady: true });
  // 60,000 characters, asked before any reply is lined up: the expected message is about the
  // length and not about the server.
  expect(await ask(studio, 'Wort '.repeat(12_000))).toMatch(/^Fehler: Der Text ist zu lang.*kürzeren Abschnitt/);
  // One reply for each of the next three questions. The last holds nothing but a thought and a
  // space, so no text is left once the thought is removed.
  models.answer(busy, crashed, '<think>Hm.</think> ');
  expect(await ask(studio)).toMatch(/^Fehler: Ollama Server meldet HTTP 503: server busy.*\n.*gleich noch einmal/);
  expect(await ask(studio)).toMatch(/^Fehler: Ollama Server meldet HTTP 500: .*\n.*Arbeitsspeicher.*kleineres Modell/);
  expect(await ask(studio)).toBe('Fehler: Keine Antwort von Ollama-Modell qwen3.5:9b erhalten.');

  // The model goes first and the server last, since a stopped server could no longer report that a
  // model is missing.
  models.models.delete('qwen3.5:9b');
  expect(await ask(studio)).toMatch(/^Fehler: Ollama Server meldet HTTP 404: .*\n.*noch nicht installiert/);
  expect(await readiness()).toMatchObject({ isReady: false, cause: 'no model' });
  await models.stop();
  expect(await ask(studio)).toMatch(/^Fehler: .*nicht erreichbar.*„Server starten“/);
  expect(await readiness()).toMatchObject({ isReady: false, cause: 'no server' });
});

test('of an answer that finds no end, what came before its first repetition is shown, and said to be cut off', async ({
  studio,
  models,
}) => {
  await studio.click('#coachNavBtn');
  const half = 'Es zog, und';
  // Four replies for the four rows below, in the same order. The first repeats one sentence 4,000
  // times and must be shown with that sentence once; `stuck` and `gone` give the same half
  // sentence but different notes.
  models.answer(`Es zog. ${'Die Tür schlug. '.repeat(4000)}`, { content: half, stuck: true }, { content: half, gone: true }, 'Alles da.');
  for (const [shown, ...notes] of [
    ['Es zog. Die Tür schlug.', /kein Ende gefunden/],
    [half, /kein Ende gefunden/],
    [half, /mittendrin beendet/],
    ['Alles da.'],
  ] as const) {
    await studio.fill('#coachPromptInput', 'Was nun?');
    await studio.click('#coachSendBtn');
    await expect(studio.locator('#coachResultText')).toHaveText(shown);
    // In the last row `notes` is empty, and an empty list matches only if no note is visible.
    await expect(studio.locator('#coachResultWrap .answer-note:visible')).toHaveText(notes);
  }
  // The request itself limits how many tokens the model may produce, so even an endless reply has
  // a bound.
  expect(models.chats[0]!.body.options!.num_predict).toBeLessThan(10_000);
});

test('no tool passes half an answer off as a whole one', async ({ studio, models }) => {
  const answerHalf = (content: string) => models.answer({ content, gone: true });
  // The `s` flag lets `.*` run across line breaks between the tool's own text and the note about
  // the broken-off answer.
  const says = (place: string, ...texts: string[]) =>
    expect(studio.locator(place)).toHaveText(new RegExp(`${texts.join('.*')}.*bricht die Antwort ab: .*mittendrin beendet`, 's'));
  await openShortNovel(studio);
  // Breaks off inside the second entry, so just the first can be read and one event is reported.
  answerHalf('[{"title": "Die Lampe", "desc": "Ilse stellt sie ins Fenster."}, {"title": "Der Deich", "desc": "Marit');
  await studio.click('#dramaNavBtn');
  await studio.click('#scanTimelineAiBtn');
  await says('#universalAlertModal', '✓ 1 Ereignis');
  await studio.keyboard.press('Escape');

  answerHalf('Am Siel, da');
  await studio.click('#codexNavBtn');
  await studio.selectOption('#verhoerCharSelect', 'c_1');
  await studio.fill('#verhoerInput', 'Wo warst du?');
  await studio.click('#verhoerSendBtn');
  await says('#verhoerAnswerText', 'Am Siel, da');

  // The JSON is complete here and could be read without trouble; the report must still say that
  // the answer broke off after it.
  answerHalf('{"issues": [], "passed": []}\nUnd');
  await studio.click('#lektorNavBtn');
  await studio.click('#checkContinuityBtn');
  await says('#continuityReportContainer', 'Gelesen');

  answerHalf('Siele sind');
  await studio.click('#rechercheToggleBtn');
  await studio.click('#rechercheAiBtn');
  await studio.fill('#rechercheAiPromptInput', 'Siele');
  await studio.click('#startRechercheAiBtn');
  await says('#rechercheAiResultWrap', 'Siele sind');
  // The listener has to be in place before the click, because an open dialog blocks the page until
  // it is accepted.
  const told = studio.waitForEvent('dialog').then(box => box.accept());
  await studio.click('#saveAiRechercheBtn');
  await told;
  // The saved entry holds the bare text, without the note shown beside it.
  expect(await studio.evaluate(() => window.dbGet!('tintenkate.research.roman'))).toMatchObject([{ text: 'Siele sind' }]);

  answerHalf('Klicke auf');
  await studio.evaluate(() => window.openHelpChat!());
  await studio.getByText('Wie exportiere ich ein E-Book?').click();
  await says('.help-msg:last-child', 'Klicke auf');
});

test('what the author no longer waits for is taken back from the model, and the next question is answered at once', async ({
  studio,
  models,
}) => {
  await studio.click('#coachNavBtn');
  const first = late('eins');
  models.answer(first, 'zwei');
  await studio.click('#coachContinueBtn');
  // Waits until the first question has reached the model. Clicking again earlier might leave
  // nothing to take back.
  await first.asked;
  await studio.click('#coachContinueBtn');
  await expect(studio.locator('#coachResultText')).toHaveText('zwei');
  expect(models.chats.map(({ isTakenBack }) => !!isTakenBack)).toEqual([true, false]);
});

test('a model that never answers is given up after ten minutes', async ({ studio, models }) => {
  // The page's clock is replaced before the question, so that the time limit set while asking runs
  // on it.
  await studio.clock.install();
  const answer = late('zu spät');
  models.answer(answer);
  // Not awaited yet: the reply settles only after the clock has been moved on by 600,000 ms, ten
  // minutes.
  const reply = ask(studio);
  await answer.asked;
  await studio.clock.fastForward(600_000);
  expect(await reply).toMatch(/^Fehler: .*zehn Minuten.*kleineres Modell/);
});
