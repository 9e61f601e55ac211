import type { Readable, Writable } from 'node:stream';

// biome-ignore lint/suspicious/noExplicitAny: the browser's messages are described by its protocol, not by types of ours
type Fields = any;

export interface BrowserEvent {
  method: string;
  params: Fields;
  sessionId?: string;
}

export interface Pipe {
  /** Rejects with the browser's message, and when the browser ends before it has answered. */
  send(method: string, params?: Fields, sessionId?: string): Promise<Fields>;
}

/** Speaks with a browser through its debugging pipe: JSON messages that end in a zero byte. */
export function openPipe(toBrowser: Writable, fromBrowser: Readable, receive: (event: BrowserEvent) => void): Pipe {
  const waiting = new Map<number, { resolve(result: Fields): void; reject(error: Error): void }>();
  let count = 0;
  let open = true;
  let rest: Buffer[] = [];

  fromBrowser.on('data', (chunk: Buffer) => {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      rest.push(chunk.subarray(start, end));
      take(JSON.parse(Buffer.concat(rest).toString()));
      rest = [];
      start = end + 1;
    }
    if (start < chunk.length) rest.push(chunk.subarray(start));
  });

  function take({ id, result, error, ...event }: Fields) {
    const call = waiting.get(id);
    if (!call) return event.method && receive(event);
    waiting.delete(id);
    if (error) call.reject(new Error(error.message));
    else call.resolve(result);
  }

  function end() {
    open = false;
    for (const call of waiting.values()) call.reject(closed());
    waiting.clear();
  }
  fromBrowser.once('close', end);
  toBrowser.on('error', end); // writing to a browser that has just ended

  return {
    send(method, params = {}, sessionId) {
      return new Promise((resolve, reject) => {
        if (!open) return reject(closed());
        waiting.set(++count, { resolve, reject });
        toBrowser.write(`${JSON.stringify({ id: count, method, params, sessionId })}\0`);
      });
    },
  };
}

function closed() {
  return new Error('Das Fenster hat sich geschlossen.');
}
