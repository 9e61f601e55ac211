import type { makeWire } from './wire';

/** What the bridge in the page talks through. */
export interface PageChannel {
  request(name: string, ...args: unknown[]): Promise<unknown>;
  listen(event: string, listener: (payload: unknown) => void): void;
}

export interface ChannelNames {
  /** The function that the browser puts into every page for sending to the host. */
  binding: string;
  /** Where the host finds the function that takes its lines. */
  receiver: string;
}

/** Runs in the page before its own scripts, as text; takes the raw ways to the host out of the page's reach. */
export function openChannel({ binding, receiver }: ChannelNames, wireMaker: typeof makeWire): PageChannel {
  const scope = globalThis as unknown as Record<string, (line: string) => void>;
  const send = scope[binding]!;
  delete scope[binding];

  const wire = wireMaker(
    bytes => {
      if ('toBase64' in bytes) return (bytes.toBase64 as () => string)();
      let text = '';
      for (let at = 0; at < bytes.length; at += 32_768) text += String.fromCharCode(...bytes.subarray(at, at + 32_768));
      return btoa(text);
    },
    text => {
      if ('fromBase64' in Uint8Array) return (Uint8Array.fromBase64 as (text: string) => Uint8Array)(text);
      const letters = atob(text);
      const bytes = new Uint8Array(letters.length);
      for (let at = 0; at < bytes.length; at++) bytes[at] = letters.charCodeAt(at);
      return bytes;
    },
  );
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  const listeners = new Map<string, ((payload: unknown) => void)[]>();
  /** A wish to close the window that has come before the studio could hear it. */
  let earlyWish: unknown = null;
  let count = 0;

  const receive = wire.reader(message => {
    const { id, value, error, event, payload } = message as Record<string, unknown>;
    if (typeof event === 'string') {
      if (event === 'prepareClose' && !listeners.has(event)) earlyWish = payload;
      for (const listener of listeners.get(event) ?? []) Promise.resolve(payload).then(listener);
      return;
    }
    const request = waiting.get(id as number);
    waiting.delete(id as number);
    if (typeof error === 'string') request?.reject(new Error(error));
    else request?.resolve(value);
  });
  Object.defineProperty(scope, receiver, { value: receive, configurable: true });
  send('');

  /** A long book goes out in turns, so that typing goes on meanwhile. A timer would give one turn a second in a covered window. */
  function sendLines(lines: Iterator<string>) {
    const end = performance.now() + 6;
    do {
      const { value: line, done } = lines.next();
      if (done) return;
      send(line);
    } while (performance.now() < end);
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      sendLines(lines);
    };
    port2.postMessage(null);
  }

  return {
    request(name, ...args) {
      return new Promise((resolve, reject) => {
        const id = ++count;
        const lines = wire.write({ id, name, args })[Symbol.iterator]();
        waiting.set(id, { resolve, reject });
        sendLines(lines);
      });
    },
    listen(event, listener) {
      listeners.set(event, [...(listeners.get(event) ?? []), listener]);
      if (event !== 'prepareClose' || !earlyWish) return;
      listener(earlyWish);
      earlyWish = null;
    },
  };
}
