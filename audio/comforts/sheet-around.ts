/** The editor element of the writing sheet that a node lies in. The boxes of the page view don't count. */
export function sheetAround(target: EventTarget | null | undefined): HTMLElement | null {
  const element = target instanceof Element ? target : target instanceof Node ? target.parentElement : null;
  return element?.closest<HTMLElement>('#pagesStack .page-editor') ?? null;
}
