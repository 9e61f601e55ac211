import type { Page } from '@playwright/test';
import type { WorkRecord } from '../../works/published';
import { letTimePass } from './studio';

/** Puts a work into the library, without opening it. Its text is one heading with the title unless pages are given. */
export async function addWork(page: Page, work: Pick<WorkRecord, 'id' | 'title'> & Partial<WorkRecord>) {
  await page.evaluate(work => {
    const now = Date.now();
    const plain = { genre: 'Roman', goal: 0, createdAt: now, updatedAt: now, pageSize: 'a5', orientation: 'portrait' } as const;
    window.saveAllWorks!([...window.loadAllWorks!(), { ...plain, pages: [`<h1>${work.title}</h1><p></p>`], ...work }]);
  }, work);
}

/** Writes at the end of the sheet, as the author would. */
export async function typeAtEnd(page: Page, text: string) {
  // What is typed before an opened work has its caret waits for that, and a save that comes at once would miss it.
  await letTimePass(page, 180);
  await page.locator('#pagesStack .page-editor').click();
  await page.keyboard.press('Control+End');
  await page.keyboard.type(text);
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
