/*
 * Feeds hand-made byte streams to `linesOf` and `followPull`. The download test moves a fake clock
 * between lines, so minutes of silence pass at once.
 */
import { expect, it, vi } from 'vitest';
import { followPull, linesOf } from './ollama';

it('lines come whole wherever the pieces end, the last also without a line break', async () => {
  async function* byteByByte(text: string) {
    // Single bytes also cut through the ü and the emoji.
    for (const byte of new TextEncoder().encode(text)) yield Uint8Array.of(byte);
  }
  const lines = [];
  for await (const line of linesOf(byteByByte('{"status":"prüfe 🦙"}\n\n{"status":"success"}'))) lines.push(line);
  expect(lines).toEqual(['{"status":"prüfe 🦙"}', '{"status":"success"}']);
});

it('a download that has lost pieces goes on, one that only says the same again is ended', async () => {
  const pull = async (seconds: number, ...loaded: number[]) => {
    vi.useFakeTimers();
    async function* lines() {
      for (const completed of loaded) {
        yield new TextEncoder().encode(`${JSON.stringify({ status: 'pulling 1', digest: '1', total: 900, completed })}\n`);
        vi.advanceTimersByTime(seconds * 1000);
      }
      yield new TextEncoder().encode('{"status":"verifying sha256 digest"}\n');
      // Ten minutes exceed the patience, yet a line without `total` starts the count anew.
      vi.advanceTimersByTime(600_000);
      yield new TextEncoder().encode('{"status":"writing manifest"}\n{"status":"success"}');
    }
    // Null room skips the check for free space.
    const watcher = { line() {}, room: async () => null, forget() {} };
    return followPull(lines(), watcher)
      .then(() => 'loaded', String)
      .finally(vi.useRealTimers);
  };
  expect(await pull(50, 800, 300, 400, 500, 600, 700, 900)).toBe('loaded');
  // The fourth 800 comes 180 seconds after the first, beyond the 120 allowed.
  expect(await pull(60, 800, 800, 800, 800, 900)).toContain('Es kommt nichts mehr an');
  // 300 is new only once, at 30 seconds; the 800 at 180 seconds ends it.
  expect(await pull(30, 800, 300, 800, 300, 800, 300, 800, 300, 900)).toContain('Es kommt nichts mehr an');
});
