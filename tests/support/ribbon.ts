import type { Page } from '@playwright/test';

/** Opens a tab of the ribbon over a sheet with this text. */
export async function openTab(page: Page, tab: 'start' | 'insert' | 'layout', html: string) {
  await page.evaluate(html => window.EditorBridge!.setContent(html), html);
  const isOpen = await page.locator(`.ribbon-open [data-ribbon-tab=${tab}].active`).count();
  if (!isOpen) await page.click(`[data-ribbon-tab=${tab}]`); // another click would fold the ribbon
  await page.locator(`[data-ribbon-panel=${tab}]`).locator('button').last().waitFor();
}

/** The sheet's text, with signs for what stands between the paragraphs. */
export async function sheetHtml(page: Page): Promise<string> {
  const html = await page.evaluate(() => window.EditorBridge!.getHTML());
  return html
    .replace(/<div[^>]*page-break[^>]*>.*?<\/div>/g, '┼')
    .replace(/<div[^>]*blank-page[^>]*>.*?<\/div>/g, '▱')
    .replace(/<div[^>]*section-break[^>]*><\/div>/g, '§')
    .replace(/<div[^>]*scene-divider[^>]*>(.*?)<\/div>/g, '($1)')
    .replace(/<img src="data:[^"]*"[^>]*>/g, '▣')
    .replaceAll('<p><br></p>', '¶');
}

/** Selects with the keyboard, from before one text to behind another. Without the second the caret stands before the first. */
export async function select(page: Page, from: string, to?: string) {
  await page.evaluate(
    ([from, to]) => {
      const { view, state } = window.EditorBridge!.getEditor()!;
      const find = (text: string) => {
        let found = -1;
        state.doc.descendants((node, position) => {
          const index = node.isText ? node.text!.indexOf(text) : -1;
          if (index >= 0 && found < 0) found = position + index;
        });
        return found;
      };
      const start = find(from!);
      const end = to === undefined ? start : find(to) + to.length;
      view.focus();
      view.dispatch(state.tr.setSelection(window.EditorKit!.TextSelection.create(state.doc, start, end)));
    },
    [from, to],
  );
}
