import { ModelServer } from './model-server';
import { test as base, reachModelServer } from './studio';

export { busy, crashed, late, ModelServer, messy, refused } from './model-server';
export { expect } from './studio';

/**
 * The journeys' `test` with `models`: a stand-in for the local server, which every task and the help chat ask.
 * `models.answer('gut', messy([…]), refused, busy, late('spät'))` lines up answers; `models.chats` is what was asked.
 */
export const test = base.extend<{ models: ModelServer }>({
  models: async ({ context }, use) => {
    const server = await new ModelServer().start();
    await reachModelServer(context, server);
    const chooseLocalModel = () => {
      if (origin !== 'http://localhost' || sessionStorage.getItem('lokales Modell')) return;
      sessionStorage.setItem('lokales Modell', 'gewählt');
      const tasks = ['novel', 'lektor', 'codex', 'continuity', 'drama', 'research', 'ghostwriter', 'chat'];
      localStorage.setItem('tintenkate.aiRouting', JSON.stringify(Object.fromEntries(tasks.map(task => [task, 'ollama:qwen3.5:9b']))));
      localStorage.setItem('tintenkate.helpAiModel', 'ollama:qwen3.5:9b');
      localStorage.setItem('tintenkate.geminiDefaultV1', '1');
    };
    await context.addInitScript(chooseLocalModel);
    await use(server);
    await server.stop();
  },
  // The routes have to be stored before the page starts.
  studio: async ({ models: _, studio }, use) => use(studio),
});
