import { createManuscriptCore } from './manuscript-core';
import type { ManuscriptBlock } from './records';
import { renderBlocks } from './write-block';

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

/** The time that one call keeps the thread busy. */
function blocked(action: () => unknown): number {
  const start = performance.now();
  action();
  return performance.now() - start;
}

/** Measures in the page what a save of a book of one million characters costs the thread, in milliseconds. */
export async function measureModel(): Promise<Record<string, number>> {
  const core = createManuscriptCore();
  const html = renderBlocks(novel(1_000_000));
  const result: Record<string, number> = {};
  const measure = (name: string, action: () => unknown) => {
    result[name] = blocked(action);
  };
  await core.loadForWork('messung', [html]);

  // The sheet keeps the object of every block that is unchanged.
  const parts = core.getState()!.blocks.map(block => ({ html: renderBlocks([block]).replace(/ data-block-id="[^"]*"/, '') }));
  const marks: number[] = [];
  let last = performance.now();
  const timer = setInterval(() => {
    marks.push(performance.now() - last);
    last = performance.now();
  }, 1);
  await core.readAhead(() => parts);
  clearInterval(timer);
  result['model: longest block while reading ahead'] = Math.max(...marks);
  measure('model: first update after opening', () => core.updateFromBlocks(parts));

  const edited = [...parts];
  const times: Record<string, number[]> = { update: [], write: [], html: [], metrics: [], chapters: [] };
  for (let round = 0; round < 12; round++) {
    edited[100 + round * 300] = { html: `<p>Ein neuer Satz, der ${round}. seiner Art.</p>` };
    times.update!.push(blocked(() => core.updateFromBlocks([...edited])));
    let written: Promise<boolean> | undefined;
    times.write!.push(blocked(() => (written = core.persistNow())));
    await written;
    times.html!.push(blocked(() => core.toContinuousHtml()));
    times.metrics!.push(blocked(() => core.getMetrics()));
    times.chapters!.push(blocked(() => core.listEditingSections()));
  }
  for (const [name, list] of Object.entries(times)) result[`model: ${name} after an edit`] = Math.max(...list);
  const { state } = { state: core.getState()! };
  measure('model: clone for the store', () => structuredClone(state));
  measure('model: update from whole HTML', () => core.updateFromHtml(html));
  return result;
}
