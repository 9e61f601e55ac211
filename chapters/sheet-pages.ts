/**
 * Measures the page lines that the sheet shows. The result tells on which of its pages, from 1, a height of the window lies, until
 * the next scroll. Null without such lines: a sheet of one page, a very long one and the zen view have none.
 */
export function measureSheetPages(): ((top: number) => number) | null {
  const lines = [...document.querySelectorAll('.continuous-page-guide')].flatMap(line => line.getClientRects()[0]?.top ?? []);
  return lines.length ? top => lines.filter(line => line <= top + 1).length + 1 : null;
}
