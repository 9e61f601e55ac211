export interface Wire {
  /** Takes the value as it is now and gives the lines that carry it. */
  write(value: unknown): Iterable<string>;
  /** Takes lines in, also of several values at once, and hands each value on when it is complete. */
  reader(receive: (value: unknown) => void): (line: string) => void;
}

/**
 * Carries values between host and page as lines of moderate length: JSON, with long texts and byte arrays in pieces.
 * One message of 100 MB would break the connection. The page gets this function as text, so it uses nothing from outside.
 */
export function makeWire(toBase64: (bytes: Uint8Array) => string, fromBase64: (text: string) => Uint8Array): Wire {
  // Between the browser's processes a message of up to 64 KB travels several times as fast as a longer one, and ASCII twice as fast as
  // text with a single umlaut. So every piece is Base64, and stays below that.
  const pieceLength = 42_000;
  // As JSON, because UTF-8 has no form for the half of an emoji at which a piece may end.
  const packText = (text: string) => new TextEncoder().encode(JSON.stringify(text));
  const unpackText = (bytes: Uint8Array): string => JSON.parse(new TextDecoder().decode(bytes));
  let count = 0;

  return {
    write(value) {
      const message = ++count;
      const large: (string | Uint8Array)[] = [];
      const head = JSON.stringify({ value }, (_, part) => {
        if (typeof part === 'string' && part.length > pieceLength) return { $large: large.push(part) - 1 };
        if (!ArrayBuffer.isView(part)) return part;
        const bytes = new Uint8Array(part.buffer, part.byteOffset, part.byteLength).slice();
        return { $large: large.push(bytes) - 1, floats: part instanceof Float32Array };
      });
      return (function* () {
        for (const [index, whole] of large.entries()) {
          for (let at = 0; at < whole.length; at += pieceLength) {
            const end = at + pieceLength;
            const isText = typeof whole === 'string';
            yield JSON.stringify([message, index, toBase64(isText ? packText(whole.slice(at, end)) : whole.subarray(at, end)), isText]);
          }
        }
        yield JSON.stringify([message, head]);
      })();
    },

    reader(receive) {
      const open = new Map<number, Map<number, (string | Uint8Array)[]>>();
      return line => {
        const [message, index, piece, isText] = JSON.parse(line);
        const large = open.get(message) ?? new Map<number, (string | Uint8Array)[]>();
        if (typeof index === 'number') {
          open.set(message, large);
          if (!large.has(index)) large.set(index, []);
          const bytes = fromBase64(piece);
          large.get(index)!.push(isText ? unpackText(bytes) : bytes);
          return;
        }
        open.delete(message);
        const { value } = JSON.parse(index, (_, part) => {
          if (typeof part?.$large !== 'number') return part;
          const pieces = large.get(part.$large) ?? [];
          if (typeof pieces[0] === 'string') return pieces.join('');
          const whole = new Uint8Array(pieces.reduce((sum, bytes) => sum + bytes.length, 0));
          let at = 0;
          for (const bytes of pieces as Uint8Array[]) {
            whole.set(bytes, at);
            at += bytes.length;
          }
          return part.floats ? new Float32Array(whole.buffer) : whole;
        });
        receive(value);
      };
    },
  };
}
