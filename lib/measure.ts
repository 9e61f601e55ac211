import { workKeys } from './store/stored-keys';

/** One figure of `npm run bench`: a time against the best that the same machine can do, or milliseconds. */
export interface Measure {
  name: string;
  value: number;
  limit: number;
  unit: '×' | 'ms';
}

/**
 * Runs work and gives the longest time for which it kept the thread busy. Looking all the time leaves the thread no idle moment; for
 * work that waits for one, `everyFewMilliseconds` looks by a timer instead, whose delay is then part of the figure.
 */
export async function longestBlock(work: () => unknown, { everyFewMilliseconds = false } = {}): Promise<number> {
  const { port1, port2 } = new MessageChannel();
  let last = performance.now();
  let longest = 0;
  const look = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
  };
  port1.onmessage = () => {
    look();
    if (everyFewMilliseconds) setTimeout(() => port2.postMessage(0), 4);
    else port2.postMessage(0);
  };
  port2.postMessage(0);
  await work();
  look();
  port1.close();
  return longest;
}

/** The middle one of some figures. */
export const median = (values: readonly number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!;

/** The longest block of work that can be done again, as the median of some rounds: another process may spoil single ones. */
export async function typicalBlock(work: (round: number) => unknown, rounds = 5): Promise<number> {
  const blocks: number[] = [];
  while (blocks.length < rounds) blocks.push(await longestBlock(() => work(blocks.length)));
  return median(blocks);
}

/** The bytes that the page holds after a garbage collection, byte arrays included. `npm run bench` puts it on the window. */
export const memoryInUse = (): Promise<number> => Reflect.get(window, 'memoryInUse')();

/** How long the work took, in milliseconds. */
export async function duration(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** A novel of about so many characters as a sheet's HTML: paragraphs of all lengths, a chapter every sixty. */
export function inventBook(characters: number): string {
  const words = 'Der Nebel kam in jenem Herbst früher als sonst über die Marsch und legte sich auf Deiche und Gräben'.split(' ');
  const parts: string[] = [];
  for (let block = 0, length = 0; length < characters; block++) {
    if (block % 60 === 0) parts.push(`<h2>Kapitel ${1 + block / 60}</h2>`);
    const text = Array.from({ length: 10 + ((block * 37) % 70) }, (_, index) => words[(block + index * (1 + (block % 7))) % words.length]);
    parts.push(`<p>${text.join(' ')}.</p>`);
    length += parts.at(-1)!.length;
  }
  return parts.join('');
}

export const pause = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds));

/** Adds a work with this text to the library and opens it as an author would: a long one in chapter mode, unless `whole` is set. */
export async function openBook(html: string, { id = 'messung', whole = false } = {}) {
  const work = {
    id,
    title: 'Messung',
    genre: 'Roman',
    goal: 0,
    createdAt: 1,
    updatedAt: 1,
    pageSize: 'a5',
    orientation: 'portrait',
  } as const;
  await window.dbSet!(workKeys.firstText.key(id), { ...work, pages: [html] });
  window.saveAllWorks!([...window.loadAllWorks!(), work]);
  if (whole) localStorage.setItem(workKeys.chapterMode.key(id), 'off');
  if (!(await window.openWorkById!(id))) throw new Error('Das Buch ließ sich nicht öffnen.');
}
