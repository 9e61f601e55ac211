import type { Page } from '@playwright/test';
import { expect } from '../support/studio';

export const isbn = '9783161484100';

export async function openCoverStudio(page: Page) {
  await page.locator('#coverNavBtn').click();
  await expect(page.locator('#coverMockup')).toBeVisible();
}

export const coverOf = (page: Page) => page.evaluate(async () => (await window.TintenkateCoverStudio!.getStateSnapshot())!);

export const openTab = (page: Page, name: string) => page.locator(`[data-cover-tab="${name}"]`).click();

export async function applyTemplate(page: Page, id: string) {
  await page.locator('[data-template-filter="all"]').click();
  await page.locator(`[data-template="${id}"]`).click();
}

/** Opens the studio and makes a cover with a picture and every text, as an author would. */
export async function designCover(page: Page) {
  await openCoverStudio(page);
  await applyTemplate(page, 'thriller-image');
  const texts = {
    coverTitle: 'Das Licht am Siel',
    coverAuthor: 'Frauke Tammen',
    coverSeries: 'Die Chroniken der langen Nächte in der Marsch',
    coverVolume: '2',
    coverBlurb:
      'Seit vierzig Jahren stellt Ilse Harmsen jeden Abend eine Lampe ins Fenster.\n\nBis in einer Nebelnacht eine Fremde vor der Tür steht.',
    coverIsbn: isbn,
    coverPrice: '16,00 €',
  };
  for (const [id, text] of Object.entries(texts)) await page.locator(`#${id}`).fill(text);
}

/** Agrees to the question with this title. */
export async function agree(page: Page, title: string) {
  await expect(page.locator('#uConfirmTitle')).toHaveText(title);
  await page.locator('#uConfirmBtn').click();
}

/** Closes the notice that says this. */
export async function acknowledge(page: Page, message: string) {
  await expect(page.locator('#uAlertMessage')).toContainText(message);
  await page.locator('#uAlertOkBtn').click();
}

/** The file that the author gets by these steps. */
export async function downloaded(page: Page, steps: () => Promise<unknown>) {
  const [file] = await Promise.all([page.waitForEvent('download'), steps()]);
  return { name: file.suggestedFilename(), path: await file.path() };
}

/** Exports in spite of what the print check has found. */
export const exported = (page: Page, button: string) =>
  downloaded(page, async () => {
    await page.locator(button).click();
    await agree(page, 'Druckprüfung vor Export');
  });

/** Opening a work leads to its sheet. */
export const switchTo = (page: Page, workId: string) => page.evaluate(id => window.openWorkById!(id), workId);
