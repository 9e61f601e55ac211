import type { Page } from '@playwright/test';

const words = 'Wind Meer Tang Lampe Fenster Deich Nacht Regen Brief Stuhl Hafen Wort Schritt Tür Glas Winter'.split(' ');

/** One million characters in forty chapters, every paragraph different. */
export function longBook(): string {
  let seed = 5;
  const word = () => words[(seed = (seed * 48_271) % 2_147_483_647) % words.length]!;
  const paragraph = (chapter: number, index: number) =>
    `<p>${chapter}.${index} ${Array.from({ length: 80 }, word).join(' ')}.</p>`.replace(/ (\S+) (\S+) (\S+)\./, ' <em>$1 $2</em> $3.');
  return Array.from(
    { length: 40 },
    (_, chapter) => `<h2>Kapitel ${chapter + 1}</h2>${Array.from({ length: 52 }, (_, index) => paragraph(chapter + 1, index)).join('')}`,
  ).join('');
}

/** Adds a work with this text to the library and opens it. */
export async function openWork(page: Page, id: string, html: string) {
  const isOpen = await page.evaluate(
    async ([id, html]) => {
      const work = {
        id,
        title: 'Das lange Buch',
        genre: 'Roman',
        goal: 80_000,
        createdAt: 1,
        updatedAt: 1,
        pageSize: 'a5' as const,
        orientation: 'portrait' as const,
      };
      await window.dbSet!(`work_data_${id}`, { ...work, pages: [html] });
      window.saveAllWorks!([...window.loadAllWorks!(), work]);
      return window.openWorkById!(id);
    },
    [id, html] as const,
  );
  if (!isOpen) throw new Error(`Das Werk ${id} ließ sich nicht öffnen.`);
}
