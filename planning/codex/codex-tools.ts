import { Pace } from '../../lib/async/pause';
import { RequestGuard } from '../../lib/async/request-guard';
import { germanNumber } from '../../lib/text';
import { busy } from '../../lib/ui/busy';
import { el, fill, setText } from '../../lib/ui/dom';
import { askToFill } from '../../lib/ui/missing';
import { drawRows } from '../../lib/ui/rows';
import {
  appendToBook,
  emptyFields,
  enterPresses,
  field,
  keepDraftWithWork,
  lines,
  onClick,
  part,
  tell,
  toolOfWork,
  typed,
} from '../controls';
import type { CodexData } from '../published';
import { onWorkLeft } from '../shown-work';
import { codex } from './codex-data';
import { characterForm, worldForm } from './entries';
import { setTextAt, textAt } from './form-fields';
import { atmosphereOf, profilePrompt, profileWishes, readInventions, worldPrompt, worldWishes } from './inventions';
import { countName } from './name-counts';

const worldBuilder = toolOfWork();
const profiler = toolOfWork();
const interviewer = toolOfWork();
const counts = new RequestGuard();

const inventing = { busyText: '⏳ Erfindet …', fail: (message: string) => tell('Fehler', message, '❌') };

function worldNotice(name: string, count: number): string {
  const all = Object.keys(worldWishes).length;
  if (!count) return `Worldbuilding für „${name}“: Was du inzwischen geschrieben hast, ist geblieben.`;
  if (count < all) return `✓ Worldbuilding für „${name}“: Die KI hat ${count} von ${all} Feldern ausgefüllt.`;
  return `✓ Worldbuilding für „${name}“ erfolgreich generiert!`;
}

/** Whether the model may put its own texts in the place of what the author has written. Otherwise it fills what is empty. */
async function askToReplace(name: string, count: number): Promise<boolean> {
  const fields = count === 1 ? 'ein Feld' : `${count} Felder`;
  const message = `Für „${name}“ hast du schon ${fields} beschrieben. Soll die KI deine Texte durch neue ersetzen?`;
  return !!(await window.customConfirm?.('KI-Weltenbauer', message, 'Meine Texte ersetzen', 'Nur leere Felder füllen', true, 'WELTENBAU'));
}

function buildWorld() {
  const entry = worldForm.entry;
  if (!entry) return;
  const entryIn = ({ worldEntities }: CodexData) => worldEntities.find(({ id }) => id === entry.id);
  const isWritten = (path: string) => !!textAt(entry, path).trim();
  const written = Object.keys(worldWishes).filter(isWritten);
  let mayReplace = true;
  return worldBuilder.run({
    ...inventing,
    button: part<HTMLButtonElement>('btnAiGenerateWorld'),
    async check() {
      mayReplace = !written.length || (await askToReplace(entry.name, written.length));
      return mayReplace || written.length < Object.keys(worldWishes).length;
    },
    ask: async ask => readInventions(await ask('codex', worldPrompt(entry)), worldWishes),
    show(texts, cutOff) {
      const now = entryIn(codex.read());
      if (!now) return;
      // What the author has typed while the model was at work stays.
      const untouched = texts.filter(
        ([path]) => textAt(now, path).trim() === textAt(entry, path).trim() && (mayReplace || !isWritten(path)),
      );
      const isStored = codex.change(data => {
        for (const [path, text] of untouched) setTextAt(entryIn(data)!, path, text);
      });
      if (worldForm.entry?.id === entry.id) worldForm.refill();
      if (isStored) void tell('Weltenbauer', lines(worldNotice(now.name, untouched.length), cutOff()), '✨');
    },
  });
}

function completeProfile() {
  const character = characterForm.entry;
  if (!character) return;
  const say = (message: string) => void tell('KI-Steckbrief', message, '✨');
  const complete = `Aussehen, Charakter und Hintergrund von „${character.name}“ sind schon ausgefüllt. Leere ein Feld, wenn du dafür einen Vorschlag möchtest.`;
  const wishes = profileWishes(character);
  if (!Object.keys(wishes).length) return say(complete);
  const characterIn = ({ chars }: CodexData) => chars.find(({ id }) => id === character.id);
  return profiler.run({
    ...inventing,
    button: part<HTMLButtonElement>('btnAiGenerateProfile'),
    ask: async ask => readInventions(await ask('codex', profilePrompt(character, wishes)), wishes),
    show(texts, cutOff) {
      const now = characterIn(codex.read());
      if (!now) return;
      // The author may have typed on meanwhile.
      const missing = texts.filter(([path]) => !textAt(now, path).trim());
      if (!missing.length) return say(`Für „${now.name}“ gab es nichts mehr zu ergänzen.`);
      const isStored = codex.change(data => {
        for (const [path, text] of missing) setTextAt(characterIn(data)!, path, text);
      });
      if (characterForm.entry?.id === character.id) characterForm.refill();
      const fields = missing.length === 1 ? 'ein leeres Feld' : `${missing.length} leere Felder`;
      if (isStored) say(lines(`✓ Für „${now.name}“ hat die KI ${fields} unter Aussehen, Charakter und Hintergrund ergänzt.`, cutOff()));
    },
  });
}

function insertAtmosphere() {
  const entry = worldForm.entry;
  if (!entry) return;
  worldForm.close();
  appendToBook(`\n${atmosphereOf(entry)}\n`);
}

/** Offers the characters for the interview, with none of them chosen. */
export function updateVerhoerDropdown({ chars }: CodexData) {
  const select = part('verhoerCharSelect') as HTMLSelectElement;
  const choices = [{ id: '', name: 'Wähle Figur…' }, ...chars.map(({ id, name }) => ({ id, name }))];
  drawRows(select, choices, ({ id, name }) => new Option(name, id));
  select.selectedIndex = 0;
}

function interview() {
  const character = codex.read().chars.find(({ id }) => id === field('verhoerCharSelect').value);
  const question = typed('verhoerInput');
  if (!character) return askToFill(field('verhoerCharSelect'), 'Bitte wähle eine Figur.');
  if (!question) return askToFill(field('verhoerInput'), 'Bitte gib eine Frage ein.');
  const { name, role } = character;
  return interviewer.run({
    wait() {
      part('verhoerAnswerWrap').hidden = false;
      setText('verhoerSpeaker', `${name}:`);
      setText('verhoerAnswerText', 'Überlegt und antwortet …');
    },
    ask: ask =>
      ask('codex', question, `Du bist die Romanfigur "${name}" (${role || 'Figur'}). Antworte im Rollenspiel in der Ich-Form auf Deutsch.`),
    show(reply, cutOff) {
      setText('verhoerAnswerText', lines(reply.trim() || '…', cutOff()));
      if (typed('verhoerInput') === question) emptyFields('verhoerInput');
    },
    fail: message => setText('verhoerAnswerText', `Fehler: ${message}`),
  });
}

async function countScreenTime() {
  const isWanted = counts.begin();
  const text = window.fullText?.() ?? '';
  const pace = new Pace();
  const figures: { name: string; count: number }[] = [];
  const names = codex.read().chars.map(({ name }) => name);
  for (const [index, name] of names.entries()) {
    figures.push({ name, count: countName(text, name, names.toSpliced(index, 1)) });
    await pace.next();
    if (!isWanted()) return;
  }
  const scale = Math.max(1, ...figures.map(({ count }) => count));
  const rows = figures.map(({ name, count }) => {
    const bar = el('div', { class: 'matrix-bar-fill' });
    bar.style.width = `${(100 * count) / scale}%`;
    return el(
      'div',
      { class: 'matrix-bar-row' },
      el('span', { class: 'matrix-bar-name', title: name }, name),
      el('div', { class: 'matrix-bar-track' }, bar),
      el('span', {}, `${germanNumber(count)}x`),
    );
  });
  fill(part('matrixResultBox'), ...rows);
  part('matrixResultBox').hidden = false;
  // Of many figures the first ones are seen.
  for (const id of ['matrixResultBox', 'calcMatrixBtn']) part(id).scrollIntoView({ block: 'nearest' });
}

/** World builder, profile, atmosphere, interview and name counts. */
export function installCodexTools() {
  onClick({
    btnAiGenerateWorld: buildWorld,
    btnAiGenerateProfile: completeProfile,
    insertWorldToTextBtn: insertAtmosphere,
    verhoerSendBtn: interview,
    calcMatrixBtn: () => busy(part<HTMLButtonElement>('calcMatrixBtn'), null, countScreenTime),
  });
  enterPresses('verhoerSendBtn', part('verhoerInput'));
  keepDraftWithWork(part('verhoerInput').parentElement!);
  onWorkLeft(() => {
    counts.cancel();
    part('verhoerAnswerWrap').hidden = true;
    part('matrixResultBox').hidden = true;
  });
}
