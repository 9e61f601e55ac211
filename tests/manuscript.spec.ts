import { randomBlocks } from '../core/model/random-blocks';
import { renderBlocks } from '../core/model/write-block';
import { expect, test } from './studio';

test('a book that was only looked at is the same book, whatever it holds', async ({ studio }) => {
  for (let seed = 1; seed <= 60; seed++) {
    const blocks = randomBlocks(seed, 80);
    const html = renderBlocks(blocks);
    expect(await studio.evaluate(text => window.ManuscriptCore!.modelFromHtml(text), html)).toEqual(blocks);
    const changed = await studio.evaluate(text => {
      const core = window.ManuscriptCore!;
      const before = core.updateFromHtml(text, 'import').blocks;
      window.EditorBridge!.mountContinuousEditor(document.getElementById('pagesStack'), core.toContinuousHtml());
      const after = core.updateFromBlocks(window.EditorBridge!.getEditor()!.getBlocks()).blocks;
      const index = before.findIndex((block, i) => block !== after[i]);
      return index < 0 && before.length === after.length
        ? null
        : { was: before.slice(index, index + 2), is: after.slice(index, index + 2) };
    }, html);
    expect(changed, `Buch ${seed}`).toBeNull();
  }
});
