import { endsWithWindow } from '../long-work';
import { activeWorkId } from '../store/key-value';

// What is half typed into a form is stored nowhere. It waits there for the author, for its own work, and the question before closing names it.

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;
type TextField = HTMLInputElement | HTMLTextAreaElement;

/** The fields of a form, which may be one itself. */
function fieldsOf(form: HTMLElement): Field[] {
  const fields = 'input:not([type=file]),textarea,select';
  return form.matches(fields) ? [form as Field] : [...form.querySelectorAll<Field>(fields)];
}

const isTextField = (field: Field): field is TextField =>
  !(field instanceof HTMLSelectElement) && !/^(checkbox|color|hidden|radio|range)$/.test(field.type);

/** Takes what stands in a form now for text that is stored, proposed or given up: only what is written from now on is half written. */
export function settleDraft(form: HTMLElement) {
  for (const field of fieldsOf(form).filter(isTextField)) field.defaultValue = field.value;
}

/** Whether words stand in a form that would be lost with it. A dialog that the author has closed holds none. */
export function isHalfWritten(form: HTMLElement): boolean {
  if (form.closest('.char-modal-backdrop[hidden]')) return false;
  return fieldsOf(form).some(field => isTextField(field) && !!field.value.trim() && field.value !== field.defaultValue);
}

interface Draft {
  isHidden: HTMLElement['hidden'];
  values: string[];
  settled: string[];
  isHalfWritten: boolean;
}

/** What each form holds for the works that are not open, by their ids. */
const waiting = new Map<HTMLElement, Map<string, Draft>>();

/** Has the question before closing name a form while it is half written, for the open work or another one. */
export function nameDraft(form: HTMLElement, name: string) {
  endsWithWindow(() => isHalfWritten(form) && name);
  endsWithWindow(() => {
    const drafts = waiting.get(form);
    const works = drafts?.size ? (window.loadAllWorks?.() ?? []) : [];
    const others = works.filter(({ id }) => String(id) !== activeWorkId() && drafts!.get(String(id))?.isHalfWritten);
    return others.length > 0 && `${name} (${others.map(({ title }) => `„${title}“`).join(', ')})`;
  });
}

/** Calls `end` with the work that was open until now. */
export function whenWorkChanges(end: (workId: string) => void) {
  let shown = activeWorkId();
  addEventListener('tintenkate:work-changed', () => {
    const before = shown;
    shown = activeWorkId();
    if (before !== shown) end(before);
  });
}

/** What is half typed into a form beside the sheet waits for the author's return to its work, and no other work sees it. */
export function keepDraftWithWork(form: HTMLElement, onWorkLeft = whenWorkChanges) {
  const fields = fieldsOf(form);
  const texts = fields.filter(isTextField);
  const draft = (): Draft => ({
    isHidden: form.hidden,
    values: fields.map(({ value }) => value),
    settled: texts.map(({ defaultValue }) => defaultValue),
    isHalfWritten: isHalfWritten(form),
  });
  const blank = draft();
  const drafts = new Map<string, Draft>();
  waiting.set(form, drafts);
  onWorkLeft(workId => {
    drafts.set(workId, draft());
    const { isHidden, values, settled } = drafts.get(activeWorkId()) ?? blank;
    form.hidden = isHidden;
    for (const [index, each] of texts.entries()) each.defaultValue = settled[index]!;
    for (const [index, each] of fields.entries()) each.value = values[index]!;
  });
}
