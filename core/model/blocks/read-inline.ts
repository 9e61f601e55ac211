import { safeHref } from '../../../lib/text';
import { commentsOn, type Marks, type TextRun } from '../records';
import { inlineStyle } from './inline-css';

const markNames = ['bold', 'italic', 'underline', 'strike', 'sup', 'sub', 'href', 'commentId', 'dropCap', 'style'] as const;

function sameMarks(a: Marks, b: Marks): boolean {
  return a === b || markNames.every(name => a[name] === b[name]);
}

/** Line ends as an HTML parser leaves them. */
export function cleanText(text: string): string {
  return text.includes('\r') ? text.replace(/\r\n?/g, '\n') : text;
}

/** Gathers text into runs, so that neighbouring runs always differ in their marks. */
export class RunBuilder {
  #runs: { text: string; marks: Marks }[] = [];

  add(text: string, marks: Marks) {
    if (!text) return;
    const last = this.#runs.at(-1);
    if (last && sameMarks(last.marks, marks)) last.text += text;
    else this.#runs.push({ text, marks });
  }

  /** Hands out what was gathered and begins anew. A line break alone only keeps an empty line open: that is no text. */
  take(): TextRun[] {
    const runs = this.#runs;
    this.#runs = [];
    return runs.length === 1 && runs[0]!.text === '\n' ? [] : runs;
  }

  get isBlank(): boolean {
    return this.#runs.every(run => !/\S/.test(run.text));
  }
}

const tagMarks: Record<string, keyof Marks> = {
  ...{ B: 'bold', STRONG: 'bold', I: 'italic', EM: 'italic', U: 'underline' },
  ...{ S: 'strike', STRIKE: 'strike', DEL: 'strike', SUP: 'sup', SUB: 'sub' },
};

/** The marks that hold inside an inline element: its own on top of those around it. */
export function marksInside(element: Element, around: Marks): Marks {
  // Marks that the live analysis drew belong to the window, not to the book.
  if (element.classList.contains('rep-inline-mark') || element.classList.contains('spell-inline-mark')) return around;
  const marks: Record<string, unknown> = { ...around };
  const name = tagMarks[element.tagName];
  if (name) marks[name] = true;
  const href = element.tagName === 'A' && safeHref(element.getAttribute('href') ?? '');
  if (href) marks.href = href;
  const comment = element.tagName === 'MARK' && element.getAttribute('data-comment-id');
  if (comment) marks.commentId = [...new Set([...commentsOn(around), comment])].join(' ');
  if (element.classList.contains('drop-cap')) marks.dropCap = true;
  const style = inlineStyle(element.getAttribute('style'));
  if (style) marks.style = around.style ? `${around.style};${style}` : style;
  return marks;
}
