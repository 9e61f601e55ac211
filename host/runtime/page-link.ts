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

/** The host's end of the channel. It knows which page every line comes from and answers that very page. */
export function linkPages({ page, isTrusted, answer }: Settings) {
  const contexts = new Map<number, Context>();
  const wire = makeWire(
    bytes => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString('base64'),
    text => new Uint8Array(Buffer.from(text, 'base64')),
  );

  async function reply(context: Context, request: unknown) {
    const { id, name, args } = request as { id: number; name: string; args: unknown[] };
    const outcome = await (async () => answer({ name, args, trusted: context.trusted }))().then(
      value => ({ id, value }),
      error => ({ id, error: error instanceof Error ? error.message : String(error) }),
    );
    await send(context, outcome).catch(() => {}); // the page that asked is gone
  }

  async function send(context: Context, message: object) {
    const objectId = await context.receiver;
    const functionDeclaration = 'function (line) { this(line) }';
    const underWay: Promise<unknown>[] = [];
    for (const line of wire.write(message)) {
      const sent = page('Runtime.callFunctionOn', { objectId, functionDeclaration, arguments: [{ value: line }], silent: true });
      sent.catch(() => {});
      underWay.push(sent);
      if (underWay.length > 3) await underWay.shift();
    }
    await Promise.all(underWay);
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

    /** Sends an event into the program's page; rejects when that page is not there. */
    async push(event: string, payload: unknown) {
      const context = [...contexts.values()].find(({ trusted, receiver }) => trusted && receiver);
      if (!context) throw new Error('Schreibfenster ist nicht verfügbar');
      await send(context, { event, payload });
    },
  };
}
