// What stays behind when the work is done: memory, and work that nobody has asked for.
import { inStudio, whenLive } from './places.mjs';

/** Starts with the largest of ten stored books, then opens all ten in turn, the largest last: what stays must not have grown. */
export const measureMemory = () =>
  inStudio(async page => {
    await page.evaluate(async () => {
      const { inventBook } = await import('/bench.js');
      const library = JSON.parse(localStorage.getItem('tintenkate.works') ?? '[]');
      for (let book = 1; book <= 10; book++) {
        const work = {
          id: `messung${book}`,
          title: `Buch ${book}`,
          genre: 'Roman',
          goal: 80000,
          pageSize: 'a5',
          orientation: 'portrait',
          createdAt: book,
          updatedAt: book,
        };
        library.push(work);
        await window.dbSet(`work_data_${work.id}`, { ...work, pages: [inventBook(book * 100_000)] });
      }
      localStorage.setItem('tintenkate.works', JSON.stringify(library));
    });
    const session = await page.context().newCDPSession(page);
    const heap = async () => {
      for (let round = 0; round < 3; round++) await session.send('HeapProfiler.collectGarbage');
      return (await session.send('Runtime.getHeapUsage')).usedSize;
    };
    const open = async book => {
      const opened = await page.evaluate(book => window.openWorkById(`messung${book}`), book);
      if (!opened) throw new Error(`Buch ${book} ließ sich nicht öffnen.`);
      await page.waitForTimeout(1000);
    };
    for (let book = 1; book <= 10; book++) await open(book);
    await page.reload();
    await whenLive(page);
    // The first openings also load the code that opens books; only what comes after them tells of the books.
    for (const book of [1, 2, 10, 1, 2, 10]) await open(book);
    const alone = await heap();
    for (let book = 1; book <= 10; book++) await open(book);
    return [{ name: 'Speicher nach zehn Büchern gegen das größte allein', value: (await heap()) / alone, limit: 1.1, unit: '×' }];
  });
