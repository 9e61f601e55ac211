// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { AiTool, type Ask, type CutOff, type ToolRun } from './tool';

/** The questions that have reached the model, each waiting for its answer. */
let asked: { resolve(reply: string): void; reject(error: Error): void; signal?: AbortSignal }[];
/**
 * `expect.unreachable` throws while the entry is missing, so `waitFor` keeps trying until that
 * question, counted from 0, has reached the model.
 */
const question = (number: number) => vi.waitFor(() => asked[number] ?? expect.unreachable());

// Tests here leave `zweites` as the active work in `localStorage`, so the id has to be set back
// along with the list.
beforeEach(() => {
  asked = [];
  localStorage.setItem('tintenkate.activeWorkId', 'erstes');
  // The promise stays open until a test settles it, which lets a test change the work or start a
  // newer run in between.
  window.callAiTask = (_task, _prompt, _system, { signal } = {}) =>
    new Promise((resolve, reject) => asked.push({ resolve, reject, signal }));
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

/**
 * `more` is spread last and replaces the spies; even `fail: undefined` counts and sends the tool
 * to its own notice.
 */
const aRun = (more: Partial<ToolRun<string>> = {}) =>
  ({
    ask: ask => ask('chat', 'Frage'),
    show: vi.fn(),
    fail: vi.fn(),
    drop: vi.fn(),
    ...more,
  }) satisfies ToolRun<string>;

// The second run must be turned away before it reaches `#answer`, which cancels the run before it.
// Otherwise the first would end as `dropped` and not as `failed`.
it('a second click asks nothing, and the button is itself again after a failure', async () => {
  const button = Object.assign(document.createElement('button'), { textContent: 'Fragen' });
  const [tool, run] = [new AiTool(), aRun({ button, busyText: 'Denkt nach …' })];
  const first = tool.run(run);
  const waiting = await question(0);
  expect([button.disabled, button.textContent]).toEqual([true, 'Denkt nach …']);
  expect(await tool.run(run)).toBe('declined');
  waiting.reject(new Error('Nicht erreichbar.'));
  expect(await first).toBe('failed');
  expect(run.fail).toHaveBeenCalledExactlyOnceWith('Nicht erreichbar.', expect.any(Error));
  expect([asked.length, button.disabled, button.textContent]).toEqual([1, false, 'Fragen']);
});

// The phase is read once as the answer begins, and `ask` then throws before it calls the model.
// This run is still the newest, so its waiting sign is taken away.
it('asks nothing about the old book in the name of the work that is being opened', async () => {
  vi.stubGlobal('TintenkateSession', { phase: 'loading' });
  const run = aRun();
  const outcome = await new AiTool().run(run).finally(vi.unstubAllGlobals);
  expect([outcome, asked]).toEqual(['dropped', []]);
  expect(run.drop).toHaveBeenCalledOnce();
});

// Without a button nothing blocks the second run, and its start aborts the first. By the time the
// older one ends, `#newest` is no longer its own, so `drop` is left out and the sign stays for the
// newer.
it('a late answer neither replaces the newer one nor takes its waiting sign away', async () => {
  const [tool, older, newer] = [new AiTool(), aRun(), aRun()];
  const outcomes = Promise.all([tool.run(older), tool.run(newer)]);
  (await question(0)).resolve('alt');
  (await question(1)).resolve('neu');
  expect(await outcomes).toEqual(['dropped', 'shown']);
  expect(newer.show).toHaveBeenCalledExactlyOnceWith('neu', expect.any(Function));
  expect(older.show).not.toHaveBeenCalled();
  expect(older.drop).not.toHaveBeenCalled();
});

// The change comes while the first question is open. No event is sent for the new work, so the
// first row rests on the comparison of ids alone. The rejected chain counts as `dropped`, not
// `failed`, because `#answer` looks at whether it is wanted before it looks at the error.
it.each([
  ['another work is open', () => localStorage.setItem('tintenkate.activeWorkId', 'zweites')],
  ['its dialog was closed', (tool: AiTool) => tool.cancel()],
])('a chain of questions ends in silence when %s', async (_, change) => {
  const tool = new AiTool();
  const run = aRun({ ask: async ask => (await ask('lektor', 'Kapitel 1')) + (await ask('lektor', 'Kapitel 2')) });
  const outcome = tool.run(run);
  const first = await question(0);
  change(tool);
  first.resolve('gut');
  expect([await outcome, asked.length]).toEqual(['dropped', 1]);
  expect(run.drop).toHaveBeenCalledOnce();
  expect(run.show).not.toHaveBeenCalled();
  expect(run.fail).not.toHaveBeenCalled();
});

// The event alone proves nothing: the listener compares the ids, so the first dispatch, with
// `erstes` still active, must leave the signal alone.
it('a question that still waits for its answer is taken back when another work is open, and only then', async () => {
  const outcome = new AiTool().run(aRun());
  const { signal } = await question(0);
  dispatchEvent(new Event('tintenkate:work-changed'));
  expect(signal!.aborted).toBe(false);
  localStorage.setItem('tintenkate.activeWorkId', 'zweites');
  dispatchEvent(new Event('tintenkate:work-changed'));
  expect(signal!.aborted).toBe(true);
  expect(await outcome).toBe('dropped');
});

// `run` reads the id before the check and again after it. The outcome is `declined` and not
// `dropped`, since `#answer` never begins.
it('nothing is sent when the check says no, or the work changes while it asks the author', async () => {
  const switching = async () => {
    localStorage.setItem('tintenkate.activeWorkId', 'zweites');
    return true;
  };
  for (const check of [() => false, switching]) expect(await new AiTool().run(aRun({ check }))).toBe('declined');
  expect(asked).toEqual([]);
});

// `show` is awaited, so its rejection reaches the `catch` in `run` just as one from `ask` does.
it('a result that could not be stored is a failure, told by a notice', async () => {
  window.customAlert = vi.fn();
  const outcome = new AiTool().run(aRun({ show: () => Promise.reject(new Error('Speicher voll.')), fail: undefined }));
  (await question(0)).resolve('gut');
  expect(await outcome).toBe('failed');
  expect(window.customAlert).toHaveBeenCalledWith('Fehler', 'Speicher voll.', '⚠️', 'KI');
});

// The last column is the number of notices expected. Calling `cutOff` marks the note as said; a
// `show` that leaves it out makes the tool raise the notice itself.
it.each([
  ['the tool says so beside the result', (_: string, cutOff: CutOff) => cutOff(), 0],
  ['a notice does, where the tool forgets it', () => {}, 1],
])('of an answer that broke off the author hears: %s', async (_, show, notices) => {
  window.customAlert = vi.fn();
  window.callAiTask = async (_task, _prompt, _system, { onCutOff } = {}) => {
    onCutOff!('✂ Hier bricht sie ab.');
    return 'Es zog, und';
  };
  expect(await new AiTool().run(aRun({ show }))).toBe('shown');
  expect(window.customAlert).toHaveBeenCalledTimes(notices);
});

// The first reply is no valid JSON, so `read` fails and asks `Liste` again. Notes are kept by
// prompt and deleted on each asking, so the note of the first try is gone and `cutOff` answers an
// empty string.
it('of a question that was asked again only the second answer counts', async () => {
  const replies = ['[{"a": 1', '[1]'];
  window.callAiTask = async (_task, _prompt, _system, { onCutOff } = {}) => {
    if (replies.length === 2) onCutOff!('✂ Hier bricht sie ab.');
    return replies.shift()!;
  };
  const show = vi.fn((_: string, cutOff: CutOff) => cutOff());
  const read = async (ask: Ask) => JSON.stringify(JSON.parse(await ask('lektor', 'Liste')));
  await new AiTool().run(aRun({ ask: ask => read(ask).catch(() => read(ask)), show }));
  expect(show).toHaveReturnedWith('');
});
