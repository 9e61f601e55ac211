import type { Readable } from 'node:stream';
import { ask, type Servers, send } from './outside';
import { handleChat, handleImage } from './providers';
import { type Fields, readSettings, saveKeys } from './settings';
import { startOllama, stopOllama, systemStatus } from './system';

export interface Call {
  body: Fields;
  settingsFile: string;
  servers: Servers;
  /** Aborts when the caller has gone; that frees the model. */
  signal: AbortSignal;
}

/** The service's own JSON, or what the local model server has said, passed on as it comes. */
export type Answer = { status?: number; json: object } | { status: number; type: string; content: Readable };

const asking = ({ settingsFile, servers, signal }: Call) => ({ settings: readSettings(settingsFile), servers, signal });

/** Newer servers want `model`, older ones `name`. */
const modelOf = ({ name }: Fields) => ({ name, model: name });

/** By method and exact path. Whatever a route throws is answered as `{error}`. */
export const routes: Record<string, (call: Call) => Answer | Promise<Answer>> = {
  'GET /system/status': async ({ servers }) => ({ json: await systemStatus(servers.ollama) }),
  'POST /system/start-ollama': async ({ servers }) => ({ json: { message: await startOllama(servers.ollama) } }),
  'POST /system/stop-ollama': async ({ servers }) => ({ json: { message: await stopOllama(servers.ollama) } }),
  'GET /system/settings': ({ settingsFile }) => ({ json: { ...readSettings(settingsFile), keys: undefined } }),
  'POST /system/save-keys'({ settingsFile, body }) {
    saveKeys(settingsFile, body);
    return { json: { ok: true, message: 'Gespeichert.' } };
  },
  'POST /ai/chat': async call => ({ json: { reply: await handleChat(call.body, asking(call)) } }),
  'POST /ai/image': async call => ({ json: { image: await handleImage(call.body, asking(call)) } }),
  async 'GET /ollama/models'({ servers }) {
    const content = await send(`${servers.ollama}/api/tags`, { signal: AbortSignal.timeout(5000) });
    return { status: content.statusCode!, type: 'application/json', content };
  },
  async 'POST /ollama/pull'({ servers, body, signal }) {
    const content = await send(`${servers.ollama}/api/pull`, { body: { ...modelOf(body), stream: true }, signal });
    return { status: content.statusCode!, type: 'application/x-ndjson', content };
  },
  async 'DELETE /ollama/delete'({ servers, body, signal }) {
    const { ok, status, text } = await ask(`${servers.ollama}/api/delete`, { method: 'DELETE', body: modelOf(body), signal });
    return { status, json: ok ? { ok } : { error: text } };
  },
};
