import { duration, inventBook, type Measure, median, pause, typicalBlock } from '../lib/measure';
import { readStrict, writeStrict } from '../lib/store/indexed-store';
import { activeWorkId, writeJson } from '../lib/store/key-value';
import { studioKeys, workKeys } from '../lib/store/stored-keys';

const find = <T extends HTMLElement>(selector: string) => document.querySelector<T>(selector)!;

async function until(isDone: () => unknown) {
  while (!isDone()) await pause(10);
}

/** The longest block of one step and its drawing. */
async function stepBlock(name: string, step: (round: number) => unknown): Promise<Measure> {
  const value = await typicalBlock(round => Promise.all([step(round), pause(200)]), 9);
  return { name: `Fenster steht: ${name}`, value, limit: 50, unit: 'ms' };
}

function planMuch() {
  const text = 'Schreibt auf, was andere vergessen wollen. Stellt jeden Abend die Lampe ins Fenster.';
  const many = <T>(length: number, make: (index: number) => T) => Array.from({ length }, (_, index) => make(index));
  const groups = { appearance: { build: text, features: text }, psychology: { traits: text, fears: text }, goals: { want: text } };
  writeJson(workKeys.codex.key(activeWorkId()), {
    chars: many(200, at => ({ id: `c${at}`, name: `Figur ${at}`, desc: text, x: (at * 37) % 210, y: (at * 53) % 180, ...groups })),
    worldEntities: [],
    relations: many(400, at => ({ from: `c${at % 200}`, to: `c${(at * 7 + (at >> 7) + 1) % 200}`, label: 'kennt' })),
  });
  const cards = many(500, at => ({
    id: `s${at}`,
    title: `Szene ${at}`,
    text,
    subplotId: 'sp_main',
    pov: 'Figur 1',
    turningPoint: 'Krise',
  }));
  writeJson(workKeys.storycards.key(activeWorkId()), cards);
}

/** Dragging and typing among 200 figures, 400 relations and 500 story cards, with both docks pinned. */
export async function measurePlanning(): Promise<Measure[]> {
  planMuch();
  find('#dramaNavBtn').click();
  await until(() => find('.storycard-item'));
  find('#pinStorycardsDockBtn').click();
  await pause(1000);
  const dropCard = (round: number) => {
    const cards = find('#storycardsList').children;
    const init = { bubbles: true, cancelable: true, dataTransfer: new DataTransfer() };
    cards[round]!.dispatchEvent(new DragEvent('dragstart', init));
    for (const type of ['dragover', 'drop']) cards[round + 3]!.dispatchEvent(new DragEvent(type, init));
  };
  const measures = [await stepBlock('Storykarte ziehen', dropCard)];

  find('#codexNavBtn').click();
  await until(() => find('.char-node'));
  find('#pinDenkbrettBtn').click();
  await pause(1000);
  const dragNode = async (round: number) => {
    const node = find(`#node_denkbrettBoard_c${round}`);
    // A made-up pointer can't be captured.
    node.setPointerCapture = () => {};
    for (const [step, type] of ['pointerdown', 'pointermove', 'pointermove', 'pointermove', 'pointerup'].entries()) {
      // As the browser delivers them: a move within a frame, press and release in a task of their own.
      await (type === 'pointermove' ? new Promise(requestAnimationFrame) : pause(0));
      node.dispatchEvent(new PointerEvent(type, { clientX: 5 * step, clientY: 4 * step }));
    }
  };
  measures.push(await stepBlock('Karte auf dem Denkbrett ziehen', dragNode));

  find('#node_denkbrettBoard_c20').click();
  await pause(500);
  return [...measures, await stepBlock('im Steckbrief tippen', () => document.execCommand('insertText', false, 'n'))];
}

/** No search through ten novels can be faster than reading them from the store. */
export async function measureUniverse(): Promise<Measure[]> {
  const [first] = window.loadAllWorks!();
  const works = Array.from({ length: 10 }, (_, index) => ({ ...first!, pages: undefined, id: `band${index}`, title: `Band ${index}` }));
  const blocks = window.ManuscriptCore!.modelFromHtml(`${inventBook(700_000)}<p>Die Quitte fiel.</p>`);
  const writeBooks = async (revision: number) => {
    for (const { id } of works) await writeStrict(workKeys.manuscript.key(id), { version: 1, workId: id, revision, updatedAt: 1, blocks });
  };
  window.saveAllWorks!([first!, ...works]);
  const assignments = Object.fromEntries(works.map(({ id }) => [id, { universeId: 'u' }]));
  writeJson(studioKeys.universes.name, { version: 1, universes: [{ id: 'u', name: 'Marsch', series: [] }], assignments });
  find('#openUniverseBtn').click();
  await until(() => find('#uv-query'));
  const search = (query: string) => {
    find<HTMLInputElement>('#uv-query').value = query;
    return duration(() => window.UniverseStudio!.search());
  };
  const times = { read: [] as number[], changed: [] as number[], indexed: [] as number[], common: [] as number[] };
  for (let round = 0; round < 5; round++) {
    await writeBooks(round);
    times.read.push(
      await duration(async () => {
        for (const { id } of works) await readStrict(workKeys.manuscript.key(id));
      }),
    );
    for (const [kind, query] of [
      ['changed', 'Quitte'],
      ['indexed', 'Quitte'],
      ['common', 'Nebel'],
    ] as const) {
      times[kind].push(await search(query));
      await pause(1500);
    }
  }
  const ratio = (name: string, own: number[]): Measure => ({ name, value: median(own) / median(times.read), limit: 3, unit: '×' });
  return [
    ratio('Zehn geänderte Romane durchsuchen gegen sie lesen', times.changed),
    ratio('Zehn unveränderte Romane durchsuchen gegen sie lesen', times.indexed),
    ratio('Dasselbe mit einem Wort, das überall steht', times.common),
  ];
}
