/*
 * Checks the panel in which AI models are installed, removed and assigned to tasks. The first
 * tests run against a simulated local model server whose list and download faults they change
 * directly; the routing test also sets up a relay for the online service. Assignments live in the
 * browser's local storage, so reopening the program shows what is kept. The tests follow the data
 * from a choice in the panel to the stored route, the badge and the request that is or is not
 * sent.
 */
import type { Page } from '@playwright/test';
import { expect, test } from '../support/models';
import { RelayBridge } from '../support/relay-bridge';
import { openStudio, serveProgram } from '../support/studio';

/**
 * The program shows its own list right behind the native select, so the choices are made there as
 * a user would make them.
 */
const dropdown = (page: Page, select: string) => page.locator(`${select} + .wine-safe-select`);
const card = (page: Page, label: string) => page.locator('.model-card', { hasText: label });
/**
 * The stored object maps a task to a provider and a model joined by a colon, such as
 * "ollama:qwen3:8b". The model name may contain colons of its own.
 */
const routes = (page: Page) => page.evaluate(() => JSON.parse(localStorage.getItem('tintenkate.aiRouting')!));

/**
 * Escape also answers a question with no, which the consent check below makes use of.
 */
async function closeNotice(page: Page, text: string | RegExp) {
  await expect(page.getByRole('alertdialog').or(page.getByRole('dialog'))).toContainText(text);
  await page.keyboard.press('Escape');
}

test('the book stands where it stood after a visit to the AI centre, however that is left', async ({ studio }) => {
  await studio.locator('.page-editor').click();
  // Six hundred sentences make the book long enough to be scrolled to 3000.
  await studio.keyboard.insertText('Die Wellen schlugen an den Strand. '.repeat(600));
  for (const way of ['#systemBackBtn', '#lektorNavBtn']) {
    // Jumps without an animation, as a scroll still under way at the click would leave some other
    // position to be restored.
    await studio.evaluate(() => scrollTo({ top: 3000, behavior: 'instant' }));
    await studio.click('#systemNavBtn');
    await expect(studio.locator('#systemBackBtn')).toBeInViewport();
    await expect(studio.locator('.page-editor')).toBeHidden();
    await studio.click(way);
    await expect(studio.locator('#systemPanel')).toBeHidden();
    await expect(studio.locator('.right-panel')).toBeVisible();
    // Polled, since the position is restored some time after the panel has closed.
    await expect.poll(() => studio.evaluate(() => scrollY)).toBe(3000);
  }
});

test('a build without an online service finds the model that is there by itself, and names no other', async ({ studio, models }) => {
  const relay = await RelayBridge.open(studio.context());
  // Without a domain there is no online service in this build. The stored routes are removed as
  // well, so the program has to find a model on its own.
  relay.domain = null;
  await studio.evaluate(() => localStorage.removeItem('tintenkate.aiRouting'));
  const badge = studio.locator('#activeCoachBadge');
  models.models.clear();
  await openStudio(studio);
  await expect(badge).toHaveText('Noch kein Modell');
  // The model is added between two starts, so the second start must find it without any choice by
  // the user.
  models.models.add('qwen3.5:9b');
  await openStudio(studio);
  await expect(badge).toHaveText('OLLAMA: qwen3.5:9b');
  expect(await studio.evaluate(() => window.callAiTask!('novel', 'Frage'))).toBe('OK');
});

test('a model is installed only when the server says so, keeps its bar while it loads, and can be removed', async ({ studio, models }) => {
  // The added cloud model is on the server's list, but must not be shown among the installed ones.
  models.models.add('gross:120b-cloud');
  await studio.click('#systemNavBtn');
  await expect(studio.locator('#ollamaStatusText')).toHaveText('Ollama läuft (Bereit)');
  await expect(studio.locator('#installedModels b')).toHaveText(['🦙 mistral:latest', '🦙 qwen3.5:9b']);
  const llama = card(studio, 'Llama 3.1');

  // Three ways for a download to fail: it ends without a word of success, the connection breaks,
  // or the server reports a full disk. After each, the button must offer the installation again,
  // or the next round could not click it.
  for (const [fault, reason] of [
    [{ after: 10 }, 'nicht als erfolgreich bestätigt'],
    [{ after: 3, breaks: true }, 'abgerissen'],
    [{ after: 3, error: 'write: no space left on device' }, 'kein Platz mehr'],
  ] as const) {
    models.pullFault = () => fault;
    await llama.getByRole('button', { name: 'Installieren' }).click();
    await closeNotice(studio, new RegExp(`${reason}[^]*Download erneut`));
    await expect(llama.locator('.is-bad')).toContainText(reason);
  }

  // Filled in when the download begins. Calling it lets the halted download finish, so the test
  // decides how long the model keeps loading.
  let goOn!: (value?: unknown) => void;
  models.pullFault = () => ({ after: 6, until: new Promise(resolve => (goOn = resolve)) });
  await llama.getByRole('button', { name: 'Installieren' }).click();
  // The second layer has begun at nothing; the bar stays where the first has left it.
  await expect(llama.locator('.ollama-card-progress-bar')).toHaveAttribute('style', 'width: 87%;');
  await expect(llama).toContainText('⬇ Download · Teil des Modells: 0 %');
  // Deleting another model redraws the list during the download. The progress text and the
  // disabled button must survive that.
  await studio.click('.delete-model-btn[data-model="mistral:latest"]');
  await studio.getByRole('button', { name: '🗑️ Löschen' }).click();
  await expect(card(studio, 'Mistral 7B').getByRole('button')).toHaveText('⬇ Installieren');
  await expect(llama).toContainText('⬇ Download · Teil des Modells: 0 %');
  await expect(llama.getByRole('button')).toBeDisabled();
  goOn();
  await closeNotice(studio, 'llama3.1:8b wurde erfolgreich heruntergeladen');
  await expect(llama.getByRole('button')).toHaveText('✓ Installiert');
  await expect(studio.locator('#ollamaProgressWrap')).toBeHidden();
});

test('routes are chosen by mouse, keys or all at once, and text goes online only after consent', async ({ context, page }) => {
  await serveProgram(context);
  const relay = await RelayBridge.open(context);
  await openStudio(page);
  await page.click('#systemNavBtn');
  await expect(page.locator('#tkBudgetRemaining')).toHaveText('9,00 €');
  await page.selectOption('#tkGeminiModel', 'gemini-4-pro');
  await page.click('#tkGeminiUseAll');
  // A set of the stored values with one member proves that no task has kept a different model.
  expect(new Set(Object.values(await routes(page)))).toEqual(new Set(['gemini:gemini-4-pro']));
  await expect(page.locator('#helpAiProviderSelect')).toHaveValue('gemini:gemini-4-pro');

  const [novel, lektor] = [dropdown(page, '[data-task=novel]'), dropdown(page, '[data-task=lektor]')];
  await novel.getByRole('button').click();
  // Opening the second list must close the first, hence the single listbox.
  await lektor.getByRole('button').click();
  await expect(page.getByRole('listbox')).toHaveCount(1);
  await lektor.getByRole('option', { name: 'Qwen 3 8B' }).click();
  await novel.getByRole('button').focus();
  // Opens the list, goes to its end and leaves with Escape, which must choose nothing. Then it
  // opens again, moves one entry down and takes it with Enter.
  for (const key of ['ArrowDown', 'End', 'Escape', 'ArrowDown', 'ArrowDown', 'Enter']) await page.keyboard.press(key);
  await expect(novel.getByRole('button')).toHaveText(/Mistral Lokal/);
  await expect(novel.getByRole('button')).toBeFocused();

  // From here the relay cannot deliver its list of models. The stored routes must survive the
  // restart, and the online model must keep its readable name.
  relay.catalogue = null;
  await openStudio(page);
  await page.click('#systemNavBtn');
  await expect(page.locator('#tkGeminiStatus')).toContainText('Letzte Auswahl bleibt erhalten. Kein Netz.');
  expect(await routes(page)).toMatchObject({ novel: 'ollama:mistral:latest', lektor: 'ollama:qwen3:8b', chat: 'gemini:gemini-4-pro' });
  await expect(dropdown(page, '[data-task=chat]').getByRole('button')).toHaveText(/Gemini 4 Pro/);

  await page.click('#btnTestSpecificModel');
  // Closing the question with Escape counts as a refusal. The test reports it, and the relay must
  // have received nothing.
  await closeNotice(page, 'über ki.example an Google');
  await expect(page.locator('#modelTestResultText')).toHaveText('✗ Verbindung fehlgeschlagen: Online-KI-Anfrage abgebrochen.');
  expect(relay.sent).toEqual([]);
  await page.click('#btnTestSpecificModel');
  await page.getByRole('button', { name: 'Gemini verwenden' }).click();
  await expect(page.locator('#modelTestResultText')).toHaveText('✓ Erfolgreich! GEMINI und gemini-4-duriziva sind erreichbar.');

  // The presets replace the routes chosen by hand above, such as the local model for this task.
  await page.click('#btnApplyAiPresets');
  await closeNotice(page, 'Standardzuweisung geladen');
  await expect(lektor.getByRole('button')).toHaveText(/Gemini 4 Duriziva/);
  await expect(page.locator('#activeCoachBadge')).toHaveText('GEMINI: gemini-4-duriziva');
});
