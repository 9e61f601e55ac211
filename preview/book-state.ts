import { activeWorkId } from '../lib/store/key-value';
import { titleAndAuthor } from '../typesetting/published';
import { fontState } from './ready';

// What the pages depend on. As long as none of it has changed, they need not be laid out again.

const copied = ['font-family', 'font-size', 'font-weight', 'letter-spacing', 'word-spacing', 'text-align'];

/** How the writing sheet sets its text, as inline style for pages. */
export function sheetTypography(): string {
  const sheet = window.EditorBridge?.getElement() ?? document.querySelector<HTMLElement>('#pagesStack .page-editor');
  if (!sheet) return '';
  const style = getComputedStyle(sheet);
  const declarations = copied.map(name => `${name}: ${style.getPropertyValue(name)}`);
  // As a factor, because larger words within a line need more of it.
  const factor = Number.parseFloat(style.lineHeight) / Number.parseFloat(style.fontSize);
  return [...declarations, `line-height: ${factor ? Number(factor.toFixed(4)) : 'normal'}`].join('; ');
}

const numbers = new WeakMap<object, number>();
let lastNumber = 0;

/** Changes with every change of the text. Costs nothing while an editor is there, which makes a new document for each. */
export function contentKey(): string {
  const editor = window.EditorBridge?.getEditor();
  if (!editor) return window.serializePages?.().join('') ?? '';
  const { doc } = editor.state;
  if (!numbers.has(doc)) numbers.set(doc, ++lastNumber);
  const number = `${numbers.get(doc)}`;
  return window.TintenkateChapterMode?.isActive() ? `${number}/${window.ManuscriptCore?.getMetrics().revision}` : number;
}

const pageProperties = ['--page-w', '--page-h', ...['top', 'right', 'bottom', 'left'].map(side => `--page-margin-${side}`)];
const textProperties = ['--book-indent', '--book-hyphens', '--tk-default-space-before', '--tk-default-space-after'];

/** Changes with everything else that moves text from one page to another. */
export function layoutKey(stack: HTMLElement, typography: string, families: Iterable<string>): string {
  const page = getComputedStyle(stack);
  const { mirrored, insideMm, outsideMm, gutterMm } = window.TintenkateBookLayout?.load() ?? {};
  return JSON.stringify([
    activeWorkId(),
    window.TintenkateChapterMode?.isActive(),
    [...pageProperties, ...textProperties].map(name => page.getPropertyValue(name)),
    typography,
    window.TintenkateBookset?.settings,
    window.TintenkateBookMatter?.load(),
    [mirrored, insideMm, outsideMm, gutterMm],
    titleAndAuthor(),
    fontState(families),
  ]);
}
