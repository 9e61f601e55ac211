import { inventBook, type Measure, openBook, pause, typicalBlock } from '../lib/measure';
import { byId } from '../lib/ui/dom';

/** Searches a book of a million characters, for words that stand everywhere and for some that stand nowhere. */
export async function measureSearch(): Promise<Measure[]> {
  await openBook(inventBook(1_000_000), { whole: true });
  await window.openFindReplace!();
  await pause(2000);
  const field = byId<HTMLInputElement>('findInput')!;
  const list = byId('searchResultsList')!;
  const search = (word: string) =>
    new Promise(resolve => {
      field.value = word;
      field.dispatchEvent(new InputEvent('input'));
      const drawn = new MutationObserver(() => {
        drawn.disconnect();
        resolve(pause(300));
      });
      drawn.observe(list, { childList: true });
    });
  const value = await typicalBlock(async round => {
    await search(['Nebel', 'Marsch', 'e'][round]!);
    await search(`Quitte${round}`);
  }, 3);
  return [{ name: 'Fenster steht: im ganzen Buch suchen', value, limit: 50, unit: 'ms' }];
}
