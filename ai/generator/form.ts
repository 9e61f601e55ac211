/** The generator's fields: idea, style, senses, tones and the scene planner. */
import { Debounce } from '../../lib/async/clock';
import { activeWorkId } from '../../lib/store/key-value';
import { byId, setText } from '../../lib/ui/dom';
import { keepDraftWithWork, nameDraft, settleDraft, whenWorkChanges } from '../../lib/ui/drafts';

const selects = {
  style: 'novelStyle',
  pacing: 'novelPacing',
  era: 'novelEra',
  dialogue: 'novelDialog',
  perspective: 'novelPOV',
  tense: 'novelTense',
};
const texts = { idea: 'novelIdea', goal: 'sceneGoal', conflict: 'sceneConflict' };

export type Wishes = Record<keyof typeof selects | keyof typeof texts, string> & { tones: string[]; senses: string[] };

const field = (id: string) => byId<HTMLInputElement>(id)!;
const textFields = () => Object.values(texts).map(field);
const pills = (selector = '.novel-chip, .novel-pill') => [...document.querySelectorAll<HTMLElement>(selector)];

export function readWishes(): Wishes {
  const values = Object.entries({ ...selects, ...texts }).map(([name, id]) => [name, field(id).value.trim()]);
  const chosen = (selector: string) => pills(`${selector}.active`).map(pill => pill.dataset.val!);
  return { ...Object.fromEntries(values), tones: chosen('.novel-pill'), senses: chosen('.novel-chip') };
}

/** What a chapter has been made of has done its work and may end with the window. */
export const settleIdea = () => textFields().forEach(settleDraft);

function switchPill(pill: HTMLElement, isOn: boolean) {
  pill.classList.toggle('active', isOn);
  pill.setAttribute('aria-pressed', String(isOn));
}

/** The senses and tones that are on belong to the work, as the fields do. */
function keepPillsWithWork() {
  const states = () => pills().map(pill => pill.classList.contains('active'));
  const atStart = states();
  const byWork = new Map<string, boolean[]>();
  whenWorkChanges(workId => {
    byWork.set(workId, states());
    const kept = byWork.get(activeWorkId()) ?? atStart;
    for (const [index, pill] of pills().entries()) switchPill(pill, kept[index]!);
  });
}

function countIdea() {
  const { value, maxLength } = field(texts.idea);
  setText('novelIdeaCount', `${value.length}/${maxLength}`);
}

function wireReset(button: HTMLElement) {
  const label = button.textContent;
  const showDone = (isDone: boolean) => {
    button.textContent = isDone ? '✓ Alles auf Standard zurückgesetzt' : label;
    button.classList.toggle('tk-done', isDone);
    button.classList.toggle('tk-quiet', !isDone);
  };
  const labelBack = new Debounce(() => showDone(false));
  button.addEventListener('click', () => {
    for (const each of textFields()) each.value = '';
    for (const id of Object.values(selects)) byId<HTMLSelectElement>(id)!.selectedIndex = 0;
    for (const pill of pills()) switchPill(pill, pill.dataset.val === 'Spannend');
    countIdea();
    showDone(true);
    labelBack.start(1500);
  });
}

export function wireForm() {
  for (const pill of pills()) pill.addEventListener('click', () => switchPill(pill, !pill.classList.contains('active')));
  field(texts.idea).addEventListener('input', countIdea);
  for (const each of textFields()) {
    keepDraftWithWork(each);
    nameDraft(each, 'Angefangene Kapitelidee');
  }
  for (const id of Object.values(selects)) keepDraftWithWork(field(id));
  keepPillsWithWork();
  addEventListener('tintenkate:work-changed', countIdea);
  countIdea();
  wireReset(field('resetNovelSettingsBtn'));
}
