import type { Page } from '@playwright/test';
import { openWork } from '../support/library';
import { expect } from '../support/studio';

/** A model whose answers the journey gives by hand, so that it can act while one is awaited. */
export async function handModel(page: Page) {
  const open: { prompt: string; reply(answer: { text?: string; error?: string }): void }[] = [];
  await page.exposeFunction('askByHand', (prompt: string) => new Promise(reply => open.push({ prompt, reply })));
  await page.evaluate(() => {
    window.callAiTask = async (_task, prompt) => {
      // A click into the sheet may hit a marked word.
      if (prompt.startsWith('Nenne bis zu 5 passende deutsche Synonyme')) return 'KEINE';
      const { text, error } = await Reflect.get(window, 'askByHand')(prompt);
      if (error) throw new Error(error);
      return text;
    };
  });
  const asked = () => expect.poll(() => open.length).toBe(1);
  return {
    /** Waits until exactly one request is open. */
    asked,
    /** Answers that request, an object as JSON, and gives its prompt. */
    async answer(answer: string | object) {
      await asked();
      const { prompt, reply } = open.shift()!;
      reply(answer instanceof Error ? { error: answer.message } : { text: typeof answer === 'string' ? answer : JSON.stringify(answer) });
      return prompt;
    },
  };
}

/** Opens a work and the desk beside it. */
export async function openDesk(page: Page, html: string) {
  await openWork(page, 'siel', html);
  await page.click('#lektorNavBtn');
}

/** A novel that opens in chapter mode: eight chapters of numbered sentences, each beginning with what `openings` has for it. */
export function novel(openings: Record<number, string> = {}): string {
  const paragraph = (chapter: number, index: number) =>
    `<p>${Array.from({ length: 8 }, (_, sentence) => `Die Flut Nummer ${chapter}-${index}-${sentence} lief über das Watt.`).join(' ')}</p>`;
  return Array.from({ length: 8 }, (_, index) => index + 1)
    .map(n => `<h2>Kapitel ${n}</h2>${openings[n] ?? ''}${Array.from({ length: 42 }, (_, index) => paragraph(n, index)).join('')}`)
    .join('');
}

export const sheet = (page: Page) => page.locator('#pagesStack .page-editor');
export const selectedText = (page: Page) => page.evaluate(() => getSelection()!.toString());

/** Expects a notice with this text and closes it. */
export async function closeNotice(page: Page, text: string) {
  await expect(page.locator('#universalAlertModal:visible')).toContainText(text);
  await page.click('#uAlertOkBtn');
}

/** Says yes to every plain box and collects what they say. */
export function plainBoxes(page: Page): string[] {
  const said: string[] = [];
  page.on('dialog', box => {
    said.push(box.message());
    void box.accept();
  });
  return said;
}

/** Confirms the studio's question for one line, with this text or with what it proposes. */
export async function answerPrompt(page: Page, text?: string) {
  const field = page.locator('#universalPromptModal input');
  await expect(field).toBeFocused();
  if (text !== undefined) await field.fill(text);
  await field.press('Enter');
}

/** From now on the key-value store is full for keys that begin so; null heals it. */
export const refuseSmallWrites = (page: Page, prefix: string | null) =>
  page.evaluate(prefix => {
    const store = Storage.prototype as Storage & { healthy?: Storage['setItem'] };
    const setItem = (store.healthy ??= store.setItem);
    store.setItem = function (key, value) {
      if (prefix && key.startsWith(prefix)) throw new DOMException('voll', 'QuotaExceededError');
      setItem.call(this, key, value);
    };
  }, prefix);
