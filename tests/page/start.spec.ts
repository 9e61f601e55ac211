import { existsSync, readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, serveProgram, test } from '../support/studio';

const root = path.resolve(import.meta.dirname, '../..');

/** What the doors declare on the window. The objects that only the desktop program gives have their journeys in `tests/host`. */
function promisedNames(): string[] {
  const rooms = [root, path.join(root, 'core')].flatMap(folder => readdirSync(folder).map(room => path.join(folder, room)));
  const doors = rooms.map(room => path.join(room, 'published.ts')).filter(door => existsSync(door));
  return doors.flatMap(door => {
    const members = /^ {2}interface Window [^\n]*\{$(.*?)^ {2}\}$/ms.exec(readFileSync(door, 'utf8'))?.[1] ?? '';
    const names = [...members.matchAll(/^ {4}(?:readonly )?(\w+)\??[:(<]/gm)].map(([, name]) => name!);
    expect(names, door).not.toEqual([]);
    return names;
  });
}

/** Names that a fresh start leaves empty, and what fills them. */
const later = {
  __tintenkateUiRevision: 'the first input',
  __tintenkateBulkImportReflow: 'an import',
  lastAiFallbackReason: 'a question to a model',
  lastPreviewCacheKey: 'the page view',
  __tkPreviewFastExport: 'an export, while its pages are built',
  __tkOnPreviewBuildProgress: 'whoever waits for pages',
  __tkBirdEyeOnPage: 'the bird’s-eye view, while it waits for pages',
  renderResearchPanel: 'the research drawer, whose code comes when it is opened',
};

// A name of the start order that no room offers, or whose start throws, is an uncaught error, and that fails the journey.
test('every room starts, and no door promises what is not there', async ({ studio }) => {
  // Own members only: an element with the same id would answer to the name too.
  const unpublished = () =>
    studio.evaluate(names => names.filter(name => Object.getOwnPropertyDescriptor(window, name) === undefined).sort(), promisedNames());
  expect(await unpublished()).toEqual(Object.keys(later).sort());

  await studio.click('#rechercheToggleBtn');
  await expect.poll(unpublished).not.toContain('renderResearchPanel');
});

test('a browser that refuses its stores says so instead of showing an empty sheet', async ({ context, page }) => {
  await serveProgram(context);
  await page.addInitScript(() => {
    const refuse = () => {
      throw new DOMException('The operation is insecure.', 'SecurityError');
    };
    Object.defineProperty(window, 'localStorage', { get: refuse });
    window.BroadcastChannel = refuse as never;
  });
  await page.goto('http://localhost/');
  await expect(page.getByRole('dialog')).toContainText('Dieser Browser lässt die Tintenkate nichts speichern');
});
