// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { sampleBudget } from '../../tests/support/relay-bridge';
import helpChat from '../markup/help-chat.html?raw';
import systemPanel from '../markup/system-panel.html?raw';

/**
 * Written out, not imported: a new GEMINI_VALUE in routes.ts fails these tests until this line
 * follows.
 */
const standard = 'gemini:gemini-4-duriziva';
/**
 * Puts the standard model first, because acceptCatalogue throws without it.
 */
const catalogue = (...ids: string[]) => ({ models: ['gemini-4-duriziva', ...ids].map(id => ({ id, label: id })) });
/**
 * These mocks outlive each test, so beforeEach has to give them their answers anew.
 */
const relay = { domain: vi.fn(), models: vi.fn(), budget: vi.fn(), generate: vi.fn() };
const localServer = vi.fn();

const stored = (name: string) => localStorage.getItem(`tintenkate.${name}`);
const routes = () => JSON.parse(stored('aiRouting')!);
const text = (id: string) => document.getElementById(id)!.textContent;
const select = (task: string) => document.querySelector<HTMLSelectElement>(`[data-task=${task}]`)!;

/**
 * Setting a select's value by script fires no event, so the change event is sent by hand. A route
 * that the select doesn't offer would leave its value empty.
 */
function choose(task: string, route: string) {
  select(task).value = route;
  select(task).dispatchEvent(new Event('change'));
}

/** Starts the room on a new page with these entries in the store. */
async function start(entries: Record<string, unknown> = { geminiDefaultV1: '1' }) {
  // Strings go in raw, which lets a test store broken JSON. start({}) adds nothing and so acts
  // like reopening the window on the same store.
  for (const [name, value] of Object.entries(entries))
    localStorage.setItem(`tintenkate.${name}`, typeof value === 'string' ? value : JSON.stringify(value));
  document.body.innerHTML = `${systemPanel}${helpChat}<span id="activeCoachBadge"></span>`;
  // Gives every module fresh state, such as the loaded models, the open consent question and the
  // note that there is no relay. The imports below must come after it; they share one set of
  // modules, so the returned functions work on the state that installAiRouting has set up.
  vi.resetModules();
  window.aiChoiceFor = undefined;
  (await import('./install')).installAiRouting();
  return { ...(await import('./relay')), ...(await import('./budget-box')) };
}

beforeEach(() => {
  localStorage.clear();
  // Drops the mocks' implementations too, hence it runs before any answer is set.
  vi.resetAllMocks();
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  relay.domain.mockResolvedValue('ki.example');
  relay.budget.mockResolvedValue(sampleBudget());
  relay.generate.mockResolvedValue('online');
  // Echoes the model that the request names, so that a test can read from the answer which one was
  // asked. "done" ends the reply after one line.
  localServer.mockImplementation(async (_, { body }) =>
    Response.json({ message: { content: `lokal: ${JSON.parse(body).model}` }, done: true }),
  );
  const dialogs = { customConfirm: vi.fn(async () => true), customAlert: vi.fn() };
  // requestIdleCallback never runs what it is given; tests that need a catalogue call
  // refreshGeminiCatalog themselves.
  Object.assign(window, { tintenkateGemini: relay, fetch: localServer, requestIdleCallback: () => {}, ...dialogs });
});
// Also takes back the spy on Storage.prototype, without which the next test couldn't store
// anything.
afterEach(() => void vi.restoreAllMocks());

describe('stored choices', () => {
  it('of earlier versions are moved once, and what the author chooses afterwards stays', async () => {
    // One entry for each case: an earlier default, a catalogue model that stays, two routes that
    // have to go, and a key that is no task. "lektor" is missing and gets filled in.
    const aiRouting = {
      novel: 'ollama:mistral:latest',
      codex: 'ollama:qwen3:8b',
      drama: 'ollama:gross:cloud',
      chat: 'openai:gpt-4o',
      x: 1,
    };
    await start({ aiRouting, helpAiModel: 'ollama:weg', activeProvider: 'ollama', activeModel: 'weg' });
    expect(routes()).toMatchObject({ novel: standard, codex: 'ollama:qwen3:8b', drama: standard, chat: standard, lektor: standard, x: 1 });
    expect(['helpAiModel', 'activeProvider', 'enableFallback'].map(stored)).toEqual([standard, 'gemini', 'false']);
    choose('novel', 'ollama:mistral:latest');
    // Only the chat is mirrored into the single choice, so a new route for the novel leaves the
    // provider alone.
    expect(stored('activeProvider')).toBe('gemini');
    choose('chat', 'ollama:qwen3:8b');
    // The second start finds the mark of the first. The novel therefore keeps
    // "ollama:mistral:latest", the very route that was moved before.
    await start({});
    expect([select('novel').value, stored('activeProvider'), stored('activeModel')]).toEqual([
      'ollama:mistral:latest',
      'ollama',
      'qwen3:8b',
    ]);
  });

  it('that can’t be read are put aside, and the defaults serve', async () => {
    await start({ aiRouting: '{"novel":"oll' });
    expect(window.aiChoiceFor!('novel').route).toBe(standard);
    // Looks under all keys, since it matters only that the text isn't lost.
    expect(Object.values(localStorage)).toContain('{"novel":"oll');
  });

  it('of an online model survive a time without network and a change of another task, until the relay withdraws it', async () => {
    const { refreshGeminiCatalog } = await start({ aiRouting: { novel: 'gemini:gemini-pro' }, helpAiModel: 'gemini:gemini-pro' });
    // First the network fails, then a catalogue arrives without the standard model. Both leave the
    // list unconfirmed, and so the stored route to gemini-pro stands.
    for (const answer of [() => Promise.reject(new Error('Kein Netz.')), async () => ({ models: [{ id: 'gemini-x', label: '' }] })]) {
      relay.models.mockImplementationOnce(answer);
      await refreshGeminiCatalog();
      expect(text('tkGeminiStatus')).toMatch(/Letzte Auswahl bleibt erhalten\. (Kein Netz|Standardmodell fehlt)/);
    }
    // A choice writes the whole map, so the novel's route could get lost here although only the
    // coach's task changes.
    choose('lektor', 'ollama:qwen3:8b');
    expect([routes().novel, text('activeCoachBadge')]).toEqual(['gemini:gemini-pro', 'OLLAMA: qwen3:8b']);

    // The first answer holds a duplicate and an id that the pattern refuses; the second no longer
    // has gemini-pro.
    relay.models.mockResolvedValueOnce(catalogue('gemini-pro', 'gemini-pro', 'Gemini Böse')).mockResolvedValueOnce(catalogue());
    // Both calls must share one load. A second load would already take the answer that withdraws
    // gemini-pro.
    await Promise.all([refreshGeminiCatalog(), refreshGeminiCatalog()]);
    const offered = [...select('novel').options].map(({ value }) => value);
    expect(offered.slice(0, 4)).toEqual([standard, 'gemini:gemini-pro', 'ollama:mistral:latest', 'ollama:qwen3.5:9b']);
    expect([select('novel').value, select('lektor').value]).toEqual(['gemini:gemini-pro', 'ollama:qwen3:8b']);
    await refreshGeminiCatalog();
    expect([routes().novel, routes().lektor, stored('helpAiModel')]).toEqual([standard, 'ollama:qwen3:8b', standard]);
  });

  it('never look local while a full store keeps them online', async () => {
    await start();
    // Comes after start, which itself has to write. unreachable() throws, and this makes the store
    // refuse.
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => expect.unreachable('voll'));
    choose('lektor', 'ollama:qwen3:8b');
    // The select must return to the stored route, or it would promise a local model while texts
    // still go online.
    expect(select('lektor').value).toBe(standard);
    expect(window.customAlert).toHaveBeenCalledOnce();
  });
});

describe('a request', () => {
  it('goes online only after one consent for all that wait, and again not after it was taken back', async () => {
    const { resetConsent } = await start();
    // Only the first question is refused; later ones get the yes from beforeEach.
    const confirm = vi.mocked(window.customConfirm!).mockResolvedValueOnce(false);
    // Sends two requests at once and turns a rejection into its message, so that refusals and
    // answers compare alike.
    const askTwice = () => Promise.all(['a', 'b'].map(prompt => window.callAiTask!('novel', prompt).catch(error => error.message)));
    expect(await askTwice()).toEqual(['Online-KI-Anfrage abgebrochen.', 'Online-KI-Anfrage abgebrochen.']);
    expect(confirm).toHaveBeenCalledExactlyOnceWith(
      expect.any(String),
      expect.stringContaining('über ki.example an'),
      'Gemini verwenden',
      'Abbrechen',
      'consent',
    );
    expect(relay.generate).not.toHaveBeenCalled();
    // The refusal isn't stored, so the next pair asks once more. That yes is stored, and the third
    // pair asks nothing: two questions in all. The count is read last because array elements are
    // evaluated in order.
    expect([...(await askTwice()), ...(await askTwice()), confirm.mock.calls.length]).toEqual(['online', 'online', 'online', 'online', 2]);
    resetConsent();
    await askTwice();
    expect(confirm).toHaveBeenCalledTimes(3);
  });

  it('in a build without a relay asks nothing, sends nothing and leads to the local model', async () => {
    relay.domain.mockResolvedValue(null);
    await start();
    await expect(window.callAiTask!('chat', 'Text')).rejects.toThrow(/keinen Online-Dienst.*„System“/);
    expect(await window.aiReadiness!(standard)).toMatchObject({ isReady: false, cause: 'no relay' });
    // theRelay rejects before consent, budget and generate are reached, and the local server isn't
    // asked in its place either.
    for (const untouched of [window.customConfirm, relay.generate, relay.budget, localServer]) expect(untouched).not.toHaveBeenCalled();
  });

  it('finds its model however the route is written', async () => {
    await start();
    // Written past the selects, which works because the routing is read at every request. The
    // empty novel route takes the chat's, and "ollama" without a colon has an empty model, so the
    // fallback model answers.
    localStorage.setItem('tintenkate.aiRouting', JSON.stringify({ novel: '', chat: 'ollama:qwen3.5:9b', drama: 'ollama' }));
    const replies = [window.callAiTask!('novel', 'a'), window.callAiTask!('drama', 'a'), window.callAiModel!('', ' ollama:Mistral', 'a')];
    expect(await Promise.all(replies)).toEqual(['lokal: qwen3.5:9b', 'lokal: mistral:latest', 'lokal: Mistral']);
    await window.callAiModel!(' Gemini ', standard, 'a', '');
    expect(relay.generate).toHaveBeenCalledExactlyOnceWith('gemini-4-duriziva', 'a', '');
    // Refused by the catalogue check before anything is sent, which is why the count below stays
    // at three.
    await expect(window.callAiModel!('ollama', 'qwen3:235b-cloud', 'a')).rejects.toThrow('nicht im lokalen');
    expect(localServer).toHaveBeenCalledTimes(3);
  });

  it('to a server that ends in mid-answer brings what had come, and says so', async () => {
    await start();
    const ending = (...lines: string[]) =>
      localServer.mockResolvedValueOnce(
        new Response(
          new ReadableStream({
            // Hands out one line per pull and then breaks off with a TypeError, as fetch does on a
            // lost connection. Erroring a stream discards what is still queued, so the line must
            // have been read by then.
            pull: stream =>
              lines.length ? stream.enqueue(new TextEncoder().encode(lines.shift())) : stream.error(new TypeError('network error')),
          }),
        ),
      );
    ending('{"message":{"content":"Es zog, und"}}\n');
    expect(await window.callAiModel!('', 'mistral', 'a')).toMatch(/^Es zog, und\n\n✂ Hier bricht die Antwort ab: .*mittendrin beendet\.$/);
    // With no text at all there is nothing to keep, and ask rejects instead of marking a cut.
    ending();
    await expect(window.callAiModel!('', 'mistral', 'a')).rejects.toThrow(/mittendrin beendet.*noch einmal/);
  });

  it('is answered by the fallback model only for an old provider, and says so', async () => {
    // The default entries skip switchToRelayDefault, which would have stored "false" for the
    // fallback. It is therefore on until the checkbox is clicked below.
    await start();
    relay.generate.mockRejectedValue(new Error('Kontingent leer.'));
    await expect(window.callAiTask!('chat', 'a')).rejects.toThrow('Kontingent leer.');
    expect(localServer).not.toHaveBeenCalled();

    const askOld = () => window.callAiModel!('openai', 'gpt-4o', 'a');
    expect(await askOld()).toBe('lokal: mistral:latest');
    expect(window.lastAiFallbackReason).toBe('OPENAI / gpt-4o: Nicht unterstützter KI-Anbieter: openai');
    expect(text('activeCoachBadge')).toBe('OLLAMA: mistral:latest · Fallback');
    // Now both roads fail, and the error has to name both reasons. With the fallback off, only the
    // first is left.
    localServer.mockRejectedValue(new TypeError('Failed to fetch'));
    await expect(askOld()).rejects.toThrow(/^Online-KI \(OPENAI: Nicht unter.*Mistral-Fallback \(Der lokale Ollama-Server/);
    document.getElementById('checkEnableOllamaFallback')!.click();
    await expect(askOld()).rejects.toThrow(/^Nicht unterstützter/);
  });
});

describe('the budget', () => {
  it('warns once a month at 75 % and once at 90 %', async () => {
    const { refreshGeminiBudget } = await start();
    // Returns the alerts counted since the start of the test, not those of this call.
    const warningsAt = async (spentMicros: number, month = '2026-01') => {
      relay.budget.mockResolvedValue(sampleBudget({ spentMicros, reservedMicros: 600_000, month }));
      await refreshGeminiBudget(true);
      return vi.mocked(window.customAlert!).mock.calls.length;
    };
    // Reserved money counts towards the share: 6.0 and 0.6 million make 66 %, 7.0 and 0.6 make 76
    // % and bring the first warning.
    expect([await warningsAt(6_000_000), await warningsAt(7_000_000)]).toEqual([0, 1]);
    expect(text('tkBudgetSpent')).toBe('7,00\u00a0€');
    expect(text('tkBudgetDetails')).toBe(
      '76 % verbraucht/reserviert · 87 Anfragen · Erneuerung: 1.2.2026 · laufende oder unklare Anfragen',
    );
    // 86 % brings nothing new, 96 % the second warning, and 116 % no third.
    expect([await warningsAt(8_000_000), await warningsAt(9_000_000), await warningsAt(11_000_000)]).toEqual([1, 2, 2]);
    // A new month warns afresh. Its first reading is already at 96 % and brings one warning, not
    // one for each threshold.
    expect(await warningsAt(9_000_000, '2026-02')).toBe(3);
  });

  it('shows no figures that are older or can’t be right, and an empty one is not ready', async () => {
    const { refreshGeminiBudget } = await start();
    let answerLate!: (budget: unknown) => void;
    // The first request hangs until answerLate is called; the second gets a limit of zero, which
    // counts as invalid.
    relay.budget
      .mockReturnValueOnce(new Promise(resolve => (answerLate = resolve)))
      .mockResolvedValueOnce(sampleBudget({ limitMicros: 0 }));
    const older = refreshGeminiBudget();
    await refreshGeminiBudget();
    // A good answer to the older request arrives last and must not replace the newer result.
    answerLate(sampleBudget());
    await older;
    expect([text('tkBudgetLimit'), text('tkBudgetStatus')]).toEqual(['—', 'Verbrauch nicht abrufbar: Ungültige Verbrauchsdaten.']);
    // Both one-time answers are used up, so this gets the valid budget from beforeEach. Readiness
    // asks the relay itself and doesn't go by the figures on show.
    expect(await window.aiReadiness!(standard)).toEqual({ isReady: true });
    relay.budget.mockResolvedValue(sampleBudget({ remainingMicros: 0 }));
    expect(await window.aiReadiness!(standard)).toMatchObject({ cause: 'no budget', reason: expect.stringContaining('ausgeschöpft') });
  });
});
