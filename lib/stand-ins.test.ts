// @vitest-environment jsdom
import { Blob as NodeBlob } from 'node:buffer';
import { expect, test } from 'vitest';
import { readWithStandIns, withPictures } from './stand-ins';

test('wherever a file is cut while it is read, its photos come out of the text whole and go back to their places', async () => {
  const photo = (sign: string) => `data:image/jpeg;base64,${sign.repeat(100_000)}`;
  const text = `\ufeffä🌊 data:image/ "${photo('A')}" \\"${photo('B')}\\" data:image/png;base64,kurz" ${photo('<')}" 🌊"${photo('C')}`;
  const file = new NodeBlob([text]) as unknown as Blob;
  for (const piece of [1009, 33_333, 100_020, 1_000_000]) {
    const read = await readWithStandIns(file, piece);
    expect(read.pictures.map(picture => picture[30])).toEqual(['A', 'B', 'C']);
    expect(String(withPictures(read.text, read.pictures)) === text.slice(1)).toBe(true);
  }
});
