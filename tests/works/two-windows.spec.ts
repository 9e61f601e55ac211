import { typeAtEnd } from '../support/library';
import { expect, openStudio, test } from '../support/studio';

test('a second window takes the book over with its last words, and the first one writes nothing any more', async ({ context, studio }) => {
  const sheet = '#pagesStack .page-editor';
  await typeAtEnd(studio, ' Im ersten Fenster.');
  const second = await context.newPage();
  await second.goto('http://localhost/');
  await second.getByRole('button', { name: 'Hier weiterschreiben' }).click();
  await expect(second.locator(sheet)).toContainText('Im ersten Fenster.');
  await typeAtEnd(second, ' Im zweiten.');
  expect(await second.evaluate(() => window.saveLocal?.())).toBe(true);

  await expect(studio.getByRole('dialog', { name: 'Anderes Fenster' })).toBeVisible();
  await expect(studio.getByText('Im ersten Fenster.')).toHaveCount(0);
  // A store that refuses: the words are still only in the second window, so it keeps the book.
  await second.evaluate(() => {
    Object.assign(window, { saveLocal: async () => false });
  });
  await studio.getByRole('button', { name: 'Hier weiterschreiben' }).click();
  await expect(studio.getByText('Im anderen Fenster konnte der Text noch nicht gespeichert werden.')).toBeVisible();
  await second.close();
  await expect(studio.locator(sheet)).toContainText('Im ersten Fenster. Im zweiten.');
  await openStudio(studio);
});

test('a window that waits for its author itself does not leave the other one without an answer', async ({ context, studio }) => {
  await studio.evaluate(() => void window.TintenkateSession!.acquire('restore'));
  const second = await context.newPage();
  await second.goto('http://localhost/');
  await second.getByRole('button', { name: 'Hier weiterschreiben' }).click();
  await expect(second.getByText('Bitte sieh dort nach')).toBeVisible();
});
