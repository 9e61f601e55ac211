import { expect, it } from 'vitest';
import { linesOf } from './ollama';

it('lines come whole wherever the pieces end, the last also without a line break', async () => {
  async function* byteByByte(text: string) {
    for (const byte of new TextEncoder().encode(text)) yield Uint8Array.of(byte);
  }
  const lines = [];
  for await (const line of linesOf(byteByByte('{"status":"prüfe 🦙"}\n\n{"status":"success"}'))) lines.push(line);
  expect(lines).toEqual(['{"status":"prüfe 🦙"}', '{"status":"success"}']);
});
