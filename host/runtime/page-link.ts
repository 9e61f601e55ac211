import { randomUUID } from 'node:crypto';
import { type ChannelNames, openChannel } from './page-channel';
import type { BrowserEvent } from './pipe';
import type { PageRequest } from './window';
import { makeWire } from './wire';

interface Settings {
  /** Speaks with the browser about the page. */
  page(method: string, params?: unknown): Promise<BrowserEvent['params']>;
  /** Whether a frame with this id and origin is the program's own page in the main frame. */
  isTrusted(frameId: string, origin: string): boolean;
  answer(request: PageRequest): unknown;
}

/** One page that is loaded in some frame of the window. */
interface Context {
  trusted: boolean;
  read(line: string): void;
  /** The browser's id of the function that takes our lines; known once the page has announced itself. */
  receiver: Promise<string> | null;
}

const names: ChannelNames = { binding: '__tintenkateSend', receiver: '__tintenkateReceive' };

/** Opens the channel in the page; the text of an expression for a script that runs before the page's own. */
export const channelExpression = () => `(${openChannel})(${JSON.stringify(names)}, ${makeWire})`;

export const channelBinding = names.binding;

/** The browser compiles an argument like a script, with twenty times its size in memory. What is longer the page fetches instead. */
const longestArgument = 16_000;
const parcelLength = 1_000_000;

function* bundled(lines: Iterable<string>): Generator<string> {
  let bundle = '';
  for (const line of lines) {
    bundle += bundle ? `\n${line}` : line;
    if (bundle.length < parcelLength) continue;
    yield bundle;
    bundle = '';
  }
  if (bundle) yield bundle;
}

// These two run in the page, as text.
function takeLines(this: Context['read'], lines: string) {
  for (const line of lines.split('\n')) this(line);
}
async function fetchLines(this: Context['read'], path: string) {
  for (const line of (await (await fetch(path)).text()).split('\n')) this(line);
}

/** The host's end of the channel. It knows which page every line comes from and answers that very page. */
export function linkPages({ page, isTrusted, answer }: Settings) {
  const contexts = new Map<number, Context>();
  const parcels = new Map<string, string>();
  const wire = makeWire(
    bytes => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString('base64'),
    text => Buffer.from(text, 'base64'),
  );

  async function reply(context: Context, request: unknown) {
    const { id, name, args } = request as { id: number; name: string; args: unknown[] };
    const outcome = await (async () => answer({ name, args, trusted: context.trusted }))().then(
      value => ({ id, value }),
      error => ({ id, error: error instanceof Error ? error.message : String(error) }),
    );
    await send(context, outcome)
      .catch(error => send(context, { id, error: error.message }))
      .catch(() => {}); // the page that asked is gone
  }

  async function send(context: Context, message: object) {
    const objectId = await context.receiver;
    const call = (inPage: (value: string) => unknown, value: string) =>
      page('Runtime.callFunctionOn', {
        objectId,
        functionDeclaration: `${inPage}`,
        arguments: [{ value }],
        awaitPromise: true,
        silent: true,
      });
    for (const lines of bundled(wire.write(message))) {
      if (lines.length <= longestArgument) {
        await call(takeLines, lines);
        continue;
      }
      const path = `/paket/${randomUUID()}`;
      parcels.set(path, lines);
      const { exceptionDetails } = await call(fetchLines, path).finally(() => parcels.delete(path));
      if (exceptionDetails) throw new Error('Die Antwort hat das Schreibfenster nicht erreicht.');
    }
  }

  return {
    /** Takes the browser's events about pages and their lines; leaves all others alone. */
    receive({ method, params }: BrowserEvent) {
      if (method === 'Runtime.executionContextCreated') {
        const { id, origin, auxData } = params.context;
        const context: Context = {
          trusted: auxData.isDefault && isTrusted(auxData.frameId, origin),
          read: wire.reader(request => void reply(context, request)),
          receiver: null,
        };
        contexts.set(id, context);
      } else if (method === 'Runtime.executionContextDestroyed') contexts.delete(params.executionContextId);
      else if (method === 'Runtime.executionContextsCleared') contexts.clear();
      else if (method === 'Runtime.bindingCalled') {
        const context = contexts.get(params.executionContextId);
        if (params.payload) return context?.read(params.payload);
        if (!context || context.receiver) return;
        const expression = `{ const receive = ${names.receiver}; delete globalThis.${names.receiver}; receive }`;
        context.receiver = page('Runtime.evaluate', { expression, contextId: params.executionContextId }).then(
          ({ result }) => result.objectId,
        );
        context.receiver.catch(() => {});
      }
    },

    /** What waits for the page to fetch it under this path. */
    parcel: (path: string) => parcels.get(path),

    /** Sends an event into the program's page; rejects when that page is not there. */
    async push(event: string, payload: unknown) {
      const context = [...contexts.values()].find(({ trusted, receiver }) => trusted && receiver);
      if (!context) throw new Error('Schreibfenster ist nicht verfügbar');
      await send(context, { event, payload });
    },
  };
}
