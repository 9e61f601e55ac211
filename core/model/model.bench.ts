import { longestBlock, type Measure, typicalBlock } from '../../lib/measure';
import { dbDelete } from '../../lib/store/indexed-store';
import { workKeys } from '../../lib/store/stored-keys';
import { renderBlocks } from './blocks/write-block';
import { createManuscriptCore } from './manuscript-core';
import type { ManuscriptBlock } from './records';

const sentence = 'Der Strom ging träge zwischen den Weiden hin, und sie sagte: „Nein, das glaube ich nicht – niemals.“ Er schwieg. ';

/** A novel of about so many characters: short paragraphs, a few words in italics, a chapter every sixty paragraphs. */
export function novel(chars: number): ManuscriptBlock[] {
  const blocks: ManuscriptBlock[] = [];
  for (let length = 0; length < chars; ) {
    const index = blocks.length;
    const text = `${index} ${sentence.slice(index % 40)}`;
    length += text.length;
    if (index % 60 === 0) blocks.push({ id: `k${index}`, type: 'h2', runs: [{ text: `Kapitel ${index / 60 + 1}`, marks: {} }] });
    else if (index % 8) blocks.push({ id: `k${index}`, type: 'paragraph', runs: [{ text, marks: {} }] });
    else {
      const runs = [
        { text: text.slice(0, 30), marks: {} },
        { text: text.slice(30, 50), marks: { italic: true } as const },
        { text: text.slice(50), marks: {} },
      ];
      blocks.push({ id: `k${index}`, type: 'paragraph', runs });
    }
  }
  return blocks;
}

/**
 * Measures in the page for how many milliseconds the manuscript of a book of one million characters blocks the window: when
 * it is opened, read ahead, saved and counted. None may take more than 50.
 */
export async function measureModel(): Promise<Measure[]> {
  const core = createManuscriptCore();
  const workId = 'messung';
  await core.loadForWork(workId, [renderBlocks(novel(1_000_000))]);
  // The sheet keeps the object of every block that is unchanged.
  const parts = core.getState()!.blocks.map(block => ({ html: renderBlocks([block]).replace(/ data-block-id="[^"]*"/, '') }));
  const result = {
    'Manuskript laden': await longestBlock(() => core.loadForWork(workId)),
    'Manuskript vorauslesen': await longestBlock(() => core.readAhead(() => parts), { everyFewMilliseconds: true }),
    'Wörter und Abschnitte zählen': await longestBlock(() => [core.getMetrics(), core.listEditingSections()]),
    'Manuskript speichern': await typicalBlock(async round => {
      for (let save = 4 * round; save < 4 * round + 4; save++) {
        parts[100 + save * 300] = { html: `<p>Ein neuer Satz, der ${save}. seiner Art.</p>` };
        core.updateFromBlocks([...parts]);
        await core.persistNow();
      }
    }),
  };
  await dbDelete(workKeys.manuscript.key(workId));
  return Object.entries(result).map(([name, value]) => ({ name: `Fenster steht: ${name}`, value, limit: 50, unit: 'ms' }));
}
