// @vitest-environment jsdom
import { afterEach, expect, test } from 'vitest';
import { readHtml } from '../document/read-html';
import { buildSchema } from '../document/schema';
import { whyNoRoom } from './picture-room';

afterEach(() => Object.assign(window, { ManuscriptCore: undefined, TintenkateChapterMode: undefined }));

test('a photo that would make the book too large to be opened again is refused, and the photos of all chapters count once', () => {
  const src = `data:image/png;base64,${'A'.repeat(978)}`;
  const sheet = readHtml(buildSchema(), `<p>Am Meer</p><img src="${src}">`);
  expect([whyNoRoom(sheet, 1000, 2000), whyNoRoom(sheet, 1001, 2000)]).toEqual([null, expect.stringContaining('zusammen zu groß')]);

  const blocks = [src, src, src].map(src => ({ id: '', type: 'image', src }));
  Object.assign(window, {
    ManuscriptCore: { getState: () => ({ blocks }) },
    TintenkateChapterMode: { mountedBlocks: () => blocks.slice(1, 2) },
  });
  expect([whyNoRoom(sheet, 1000, 4000), whyNoRoom(sheet, 1001, 4000)]).toEqual([null, expect.stringContaining('zusammen zu groß')]);
  expect(whyNoRoom(sheet, 0, 10)).toBeNull();
});
