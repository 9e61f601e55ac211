// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { whatEndsWithWindow } from '../lib/long-work';
import { Job, type JobPart, type JobRun } from './job';
import type { AiRequest } from './published';

/** The dialog: what it shows, and whether it is open. */
let dialog: { isOpen: boolean; text: string };
/** What the model answers to a prompt. */
let answer: (prompt: string, request: AiRequest) => Promise<string> | string;
let asked: string[];

const line = () => document.querySelector('.job-line')?.textContent;
const press = (label: string) => [...document.querySelectorAll('button')].find(({ textContent }) => textContent === label)!.click();

function aJob() {
  const draw = (job: Job, isAsked: boolean) => {
    if (!isAsked && !dialog.isOpen) return false;
    dialog = { isOpen: !!job.view, text: job.view ? [...job.view.content, ...job.view.notes].join(' | ') : '' };
    return dialog.isOpen;
  };
  return new Job({ buttonId: 'start', task: 'lektor', draw });
}

const aPart = (name: string): JobPart => ({ name, progress: `Lese ${name} …`, prompt: name, systemPrompt: '' });
const reading = (...names: string[]): JobRun => ({
  title: 'Gutachten',
  waiting: 'Beginne …',
  async work({ ask, askAll }) {
    const notes = await askAll(names.map(aPart));
    return { title: 'Gutachten', content: [await ask(notes.map(({ answer }) => answer).join('+'), '')] };
  },
});

beforeEach(() => {
  document.body.innerHTML = '<div class="tk-group"><button id="start">Start</button></div>';
  dialog = { isOpen: false, text: '' };
  asked = [];
  answer = prompt => prompt.toUpperCase();
  window.callAiTask = async (_task, prompt, _system, request) => {
    asked.push(prompt);
    return answer(prompt, request!);
  };
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => void vi.restoreAllMocks());

it('whose dialog was closed goes on, stays closed, and has its result waiting where it was started', async () => {
  const job = aJob();
  let release!: (text: string) => void;
  answer = prompt => (prompt === 'b' ? new Promise(resolve => (release = resolve)) : prompt.toUpperCase());
  const run = job.start(reading('a', 'b'));
  expect(dialog.text).toContain('Lese a …');
  // The line says so a moment before the model is asked.
  await vi.waitFor(() => expect(asked).toContain('b'), 10_000);
  expect(line()).toContain('Lese b …');
  expect(whatEndsWithWindow()).toBe('• Gutachten (1 von 2 Teilen fertig)');
  dialog.isOpen = false;
  release('B');
  await run;
  expect([dialog.isOpen, line(), whatEndsWithWindow()]).toEqual([false, expect.stringContaining('✓ Fertig: Gutachten'), '']);
  // The next click doesn't throw away what nobody has read.
  expect([job.reopen(), dialog.text, job.reopen()]).toEqual([true, 'A+B', false]);
});

it('asks a part that fails once more, names it when that fails too, and loses none of the others', async () => {
  const failures = [new Error('Leer'), new Error('Leer'), new Error('Leer')];
  answer = prompt => (/[ac]/.test(prompt) && failures.length ? Promise.reject(failures.pop()) : prompt.toUpperCase());
  await aJob().start(reading('a', 'b', 'c', 'd'));
  expect(dialog.text).toBe('B+C+D | Ohne Antwort blieb trotz zweier Versuche: a.');
});

it('gives up when the model is gone, and goes on there when it is started again', async () => {
  const job = aJob();
  answer = prompt => (prompt > 'b' ? Promise.reject(new Error('Kein Server.')) : prompt.toUpperCase());
  await job.start(reading(...'abcdefg'));
  expect(dialog.text).toMatch(/^Fehler: Kein Server\..*fertigen Teile bleiben/);
  expect(asked).toEqual(['a', 'b', 'c', 'c', 'd', 'd', 'e', 'e']);
  answer = prompt => prompt.toUpperCase();
  asked = [];
  await job.start(reading(...'abcdefg'));
  expect([dialog.text, asked.join('')]).toEqual(['A+B+C+D+E+F+G', 'cdefgA+B+C+D+E+F+G']);
});

it('says of its report that it broke off, but not of a part that went into it', async () => {
  const cut =
    (broken: string) =>
    (prompt: string, { onCutOff }: AiRequest) => {
      if (prompt === broken) onCutOff!('✂');
      return prompt.toUpperCase();
    };
  const shown = [];
  for (const broken of ['a', 'A+B']) {
    answer = cut(broken);
    await aJob().start(reading('a', 'b'));
    shown.push(dialog.text);
  }
  expect(shown).toEqual(['A+B', 'A+B | ✂']);
});

it('asks anew for an answer that could not be read', async () => {
  const job = aJob();
  const unreadable = () => Promise.reject(new Error('Unlesbar.'));
  for (const _ of [1, 2]) await job.start({ title: 'Prüfung', waiting: '', work: ({ ask }) => ask('Frage', '').then(unreadable) });
  expect([dialog.text, asked]).toEqual(['Fehler: Unlesbar.', ['Frage', 'Frage']]);
});

it('can be ended, down to the model, from where it was started', async () => {
  const job = aJob();
  let signal: AbortSignal | undefined;
  answer = (_, request) => {
    signal = request.signal;
    return new Promise(() => {});
  };
  const run = job.start(reading('a'));
  await vi.waitFor(() => expect(signal).toBeDefined(), 10_000);
  expect(job.reopen()).toBe(true);
  press('Beenden');
  await run;
  expect([signal!.aborted, job.isRunning, dialog.isOpen, job.reopen()]).toEqual([true, false, false, false]);
  expect(document.querySelector<HTMLElement>('.job-line')!.hidden).toBe(true);
});
