import type { Locator, Page } from '@playwright/test';
import { expect } from '../support/studio';

/** A record of the key-value store, by its name behind "tintenkate.". */
export const stored = (page: Page, name: string) =>
  page.evaluate(key => JSON.parse(localStorage.getItem(key) ?? 'null'), `tintenkate.${name}`);

export const store = (page: Page, name: string, value: unknown) =>
  page.evaluate(([key, text]) => localStorage.setItem(key!, text!), [`tintenkate.${name}`, JSON.stringify(value)]);

export async function switchTo(page: Page, workId: string) {
  expect(await page.evaluate(id => window.openWorkById!(id), workId)).toBe(true);
}

/** Answers the studio's question for a line of text. */
export async function answer(page: Page, text: string) {
  await expect(page.locator('#uPromptInput')).toBeFocused();
  await page.locator('#uPromptInput').fill(text);
  await page.locator('#uPromptConfirmBtn').click();
}

/** Waits for a notice that says this, and closes it. */
export async function dismiss(page: Page, text: string | RegExp) {
  await expect(page.locator('#universalAlertModal')).toBeVisible();
  await expect(page.locator('#universalAlertModal')).toContainText(text);
  await page.locator('#uAlertOkBtn').click();
}

/** Presses the mouse on the element's middle and moves it so far on the screen, without letting go. */
export async function pull(page: Page, element: Locator, dx: number, dy: number) {
  await element.hover();
  const box = (await element.boundingBox())!;
  const [x, y] = [Math.round(box.x + box.width / 2), Math.round(box.y + box.height / 2)];
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + dx, y + dy, { steps: 3 });
}

export async function drag(page: Page, element: Locator, dx: number, dy: number) {
  await pull(page, element, dx, dy);
  await page.mouse.up();
}

/** From now on the key-value store refuses every key that begins so; the empty text heals it. */
export const refuseKeys = (page: Page, start: string) =>
  page.evaluate(start => {
    const storage = Storage.prototype as Storage & { healthy?: Storage['setItem'] };
    const setItem = (storage.healthy ??= storage.setItem);
    storage.setItem = function (key, value) {
      if (start && key.startsWith(start)) throw new DOMException('Der Speicher ist voll.', 'QuotaExceededError');
      setItem.call(this, key, value);
    };
  }, start);

interface Request {
  task: string;
  prompt: string;
  system?: string;
}

/** Stands in for the models. Every request waits until the journey answers it, the oldest first. */
export async function standInModel(page: Page) {
  const waiting: { request: Request; resolve(reply: string): void; reject(error: Error): void }[] = [];
  await page.exposeFunction(
    'askStandIn',
    (task: string, prompt: string, system?: string) =>
      new Promise((resolve, reject) => waiting.push({ request: { task, prompt, system }, resolve, reject })),
  );
  await page.evaluate(() => {
    window.callAiTask = Reflect.get(window, 'askStandIn');
  });
  return async (reply: string | Error): Promise<Request> => {
    await expect.poll(() => waiting.length).toBeGreaterThan(0);
    const { request, resolve, reject } = waiting.shift()!;
    if (reply instanceof Error) reject(reply);
    else resolve(reply);
    return request;
  };
}

export const sheet = (page: Page) => page.locator('#pagesStack .page-editor');
