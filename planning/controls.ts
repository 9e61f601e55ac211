import { AiTool } from '../ai/published';
import { byId, el } from '../lib/ui/dom';
import { keepDraftWithWork as keepDraft } from '../lib/ui/drafts';
import { mayChangePlans, onWorkLeft, shownWork } from './shown-work';

export type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/** An element of this room's own markup. */
export const part = <T extends HTMLElement = HTMLElement>(id: string) => byId<T>(id)!;

export const field = (id: string) => part<Field>(id);

/** What stands in a field, trimmed. */
export const typed = (id: string) => field(id).value.trim();

export function emptyFields(...ids: string[]) {
  for (const id of ids) field(id).value = '';
}

/** Gives buttons their actions, by id. */
export function onClick(actions: Record<string, () => unknown>) {
  for (const [id, action] of Object.entries(actions)) part(id).addEventListener('click', () => void action());
}

/** Lets Enter in one of the element's single-line fields press a button. */
export function enterPresses(buttonId: string, element: HTMLElement) {
  element.addEventListener('keydown', event => {
    const isLine = event.target instanceof HTMLInputElement && event.target.type !== 'color';
    if (event.key !== 'Enter' || event.isComposing || !isLine) return;
    event.preventDefault();
    part(buttonId).click();
  });
}

/** A button that shows only a sign; its tooltip is its name. */
export function signButton(sign: string, title: string, attributes: Parameters<typeof el>[1]): HTMLButtonElement {
  return el('button', { type: 'button', class: 'btn-card-micro', title, 'aria-label': title, ...attributes }, sign);
}

/** Makes an element that is no button act like one, also for the keyboard. */
export function pressable<T extends HTMLElement>(element: T, action: () => void): T {
  element.role = 'button';
  element.tabIndex = 0;
  element.addEventListener('click', action);
  element.addEventListener('keydown', event => {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    event.preventDefault();
    action();
  });
  return element;
}

/** Gives an element the colour of its data; the styles fit it to the theme. */
export function coloured<T extends HTMLElement>(element: T, colour: string): T {
  element.style.setProperty('--data', colour);
  return element;
}

/** Calls back whenever the panel becomes visible. */
export function whenShown(panel: HTMLElement, action: () => void) {
  const look = () => {
    if (!panel.hidden) action();
  };
  new MutationObserver(look).observe(panel, { attributeFilter: ['hidden'] });
  look();
}

/** What there is to say, each on its own line. */
export const lines = (...parts: (string | number | false)[]) => parts.filter(Boolean).join('\n');

export const tell = (title: string, message: string, icon: string, kicker?: string) => window.customAlert?.(title, message, icon, kicker);

/** The examples have the same ids in every work, so an answer counts only in the work in which its question was asked. */
async function inSameWork<T>(question: Promise<T> | undefined): Promise<T | null> {
  const workId = shownWork();
  const answer = await question;
  return shownWork() === workId ? (answer ?? null) : null;
}

/** Asks for a line of text; null when the author cancelled or another work is open by then. */
export const askFor = (title: string, message: string, proposal: string, kicker: string) =>
  inSameWork(window.customPrompt?.(title, message, proposal, kicker));

/** True when the author confirmed and the same work is still open. */
export const confirmDeletion = async (title: string, message: string, deed: string, kicker: string) =>
  !!(await inSameWork(window.customConfirm?.(title, message, `🗑️ ${deed}`, 'Abbrechen', true, kicker)));

/** Appends text to the shown work's manuscript, or says that it could not. */
export function appendToBook(text: string): boolean {
  if (mayChangePlans() && window.insertTextIntoManuscript?.(text)) return true;
  void tell('Nicht eingefügt', 'Der Text konnte gerade nicht eingefügt werden. Dein Manuskript ist unverändert.', '⚠️');
  return false;
}

/** A tool whose answer is dropped once the work that it was asked about has been left. */
export function toolOfWork(): AiTool {
  const tool = new AiTool();
  onWorkLeft(() => tool.cancel());
  return tool;
}

/** Like the helper in `lib/`, in step with what the planning shows. */
export const keepDraftWithWork = (form: HTMLElement) => keepDraft(form, onWorkLeft);
