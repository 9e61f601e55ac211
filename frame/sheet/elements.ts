import { byId } from '../../lib/ui/dom';

let activeEditor: HTMLElement | null = null;

/** The editor element of the live sheet, or null on a plain one. */
export function liveElement(): HTMLElement | null {
  return window.EditorBridge?.getEditor()?.view.dom ?? null;
}

/** The sheet's editor element that a node lies in. The boxes of the page view don't count. */
export function sheetAround(target: EventTarget | null | undefined): HTMLElement | null {
  const element = target instanceof Element ? target : target instanceof Node ? target.parentElement : null;
  return element?.closest<HTMLElement>('#pagesStack .page-editor') ?? null;
}

/** The innermost editor elements of the sheet, in order. */
export function editors(): HTMLElement[] {
  const stack = byId('pagesStack');
  if (!stack) return [];
  // The live sheet is one element. Searching it would walk the whole book.
  const live = liveElement();
  if (live && stack.contains(live)) return [live];
  return [...stack.querySelectorAll<HTMLElement>('.page-editor')].filter(element => !element.querySelector('.page-editor'));
}

/** The page boxes of the sheet, in order. */
export function papers(): HTMLElement[] {
  return [...(byId('pagesStack')?.children ?? [])].filter((child): child is HTMLElement => child.classList.contains('paper'));
}

/** Makes an editor element the active one and marks its page box. Cheap when it is already, so it may run at every keystroke. */
export function setActive(editor: HTMLElement | null | undefined) {
  if (!editor) return;
  const paper = editor.closest('.paper');
  if (editor === activeEditor && paper?.classList.contains('active-page')) return;
  activeEditor = editor;
  for (const other of papers()) other.classList.toggle('active-page', other === paper);
}

/** The editor element that tools work on: the focused one, else the last active one, else the first. */
export function currentEd(): HTMLElement | null {
  const stack = byId('pagesStack');
  const inSheet = (element: Element | null | undefined) => (element && stack?.contains(element) ? (element as HTMLElement) : null);
  return inSheet(document.activeElement?.closest('.page-editor')) ?? inSheet(activeEditor) ?? editors()[0] ?? null;
}
