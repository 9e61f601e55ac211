/*
 * Sends values through the writer and reader of one wire, their lines interleaved, and compares
 * what comes out.
 */
import { expect, test } from 'vitest';
import { makeWire } from './wire';

const wire = makeWire(
  bytes => Buffer.from(bytes).toString('base64'),
  text => new Uint8Array(Buffer.from(text, 'base64')),
);

test('large books, fonts and sound arrive as they were sent, also when their pieces mix', () => {
  // The sentence is 23 units long, so the cut at 420,000, after ten pieces of 42,000, falls
  // between the halves of an emoji.
  const text = `${'Ein Satz mit ä und 😀. '.repeat(200_000)}Ende`;
  const bytes = Uint8Array.from({ length: 7_000_001 }, (_, i) => i);
  const values = [
    { id: 1, args: ['Buch.txt', text] },
    { id: 2, args: [bytes.subarray(1), new Float32Array([0.5, -1])], nothing: null },
    'kurz',
    undefined,
  ];
  const received: unknown[] = [];
  const read = wire.reader(value => received.push(value));
  const lines = values.map(value => [...wire.write(value)]);
  bytes.fill(0); // the sender may go on using it
  expect(Math.max(...lines.flat().map(line => line.length))).toBeLessThan(64 * 1024);
  while (lines.some(rest => rest.length)) for (const rest of lines) if (rest.length) read(rest.shift()!);

  // Each of these is a single line, so the first round completes them before the large values.
  expect(received.slice(0, 2)).toEqual(['kurz', undefined]);
  const [book, sound] = received.slice(2).sort((a, b) => (a as { id: number }).id - (b as { id: number }).id) as typeof values;
  expect(book).toEqual({ id: 1, args: ['Buch.txt', text] });
  const { args } = sound as unknown as { args: [Uint8Array, Float32Array] };
  // The view began at index 1, so its last byte is source index 7,000,000, which wraps to 192.
  expect([args[0].length, args[0][0], args[0][6_999_999], args[1]]).toEqual([7_000_000, 1, 7_000_000 % 256, new Float32Array([0.5, -1])]);
});
