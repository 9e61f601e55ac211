import type { BrowserContext } from '@playwright/test';
import type { RelayBudget } from '../../host/published';

/** What the stand-in for the host's relay answers; a test changes it as it goes. */
export class RelayBridge {
  domain: string | null = 'ki.example';
  /** Null: the relay can't be reached. */
  catalogue: { id: string; label: string }[] | null = [
    { id: 'gemini-4-duriziva', label: 'Gemini 4 Duriziva' },
    { id: 'gemini-4-pro', label: 'Gemini 4 Pro' },
  ];
  budget = sampleBudget();
  /** Every text that has left the machine. */
  readonly sent: { model: string; prompt: string }[] = [];

  /** Gives the pages of this browser a `tintenkateGemini`, as the desktop window does. */
  static async open(context: BrowserContext) {
    const relay = new RelayBridge();
    const members: Record<string, (...args: string[]) => unknown> = {
      domain: () => relay.domain,
      models: () => (relay.catalogue ? { models: relay.catalogue } : Promise.reject(new Error('Kein Netz.'))),
      budget: () => relay.budget,
      generate: (model, prompt) => relay.sent.push({ model: model!, prompt: prompt! }) && 'Antwort von draußen',
    };
    await context.exposeFunction('askRelay', (name: string, ...args: string[]) => members[name]!(...args));
    await context.addInitScript(names => {
      const ask = (name: string) => [name, (...args: string[]) => Reflect.get(window, 'askRelay')(name, ...args)];
      window.tintenkateGemini = Object.fromEntries(names.map(ask));
    }, Object.keys(members));
    return relay;
  }
}

/** Ten euros a month, of which one is spent. */
export function sampleBudget(changes: Partial<RelayBudget> = {}): RelayBudget {
  return {
    currency: 'EUR',
    estimate: true,
    month: '2026-01',
    resetAt: '2026-01-31T23:00:00Z',
    globalBlocked: false,
    paused: false,
    limitMicros: 10_000_000,
    spentMicros: 1_000_000,
    reservedMicros: 0,
    remainingMicros: 9_000_000,
    requests: 87,
    inputTokens: 0,
    outputTokens: 0,
    thinkingTokens: 0,
    legacyMicros: 0,
    ...changes,
  };
}
