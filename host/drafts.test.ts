import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { makeDrafts } from './drafts';

test('a file that was written in pieces takes its place whole, and one with a gap or without an end never', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'entwurf-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = path.join(folder, 'Hörbuch.wav');
  writeFileSync(file, 'alt');
  const drafts = makeDrafts();
  const state = () => [readdirSync(folder), readFileSync(file, 'utf8')];

  const broken = await drafts.begin(file);
  const steps = await Promise.allSettled([drafts.append(broken, 'eins'), drafts.append(broken, 2), drafts.finish(broken)]);
  expect(steps.map(step => step.status)).toEqual(['fulfilled', 'rejected', 'rejected']);
  await drafts.append(await drafts.begin(file), 'von einer Seite, die abgestürzt ist');
  await drafts.discardAll();
  expect(state()).toEqual([['Hörbuch.wav'], 'alt']);

  const whole = await drafts.begin(file);
  await Promise.all([drafts.append(whole, 'eins '), drafts.append(whole, Buffer.from('zwei')), drafts.finish(whole)]);
  expect(state()).toEqual([['Hörbuch.wav'], 'eins zwei']);
});
