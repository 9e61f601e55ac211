/*
 * Checks which entries count as local: they need a size above zero, no remote mark or cloud name,
 * and a catalogue name or the GGUF format.
 */
import { expect, it } from 'vitest';
import { isLocalInstalledModel } from './catalogue';

const details = { format: 'GGUF' };

// "wort-clouds:7b" passes because "-cloud" counts only before a hyphen, a colon or the end.
it.each([
  [{ name: 'Mistral', size: 1 }, true],
  [{ name: 'eigenes:7b', size: 1, details }, true],
  [{ name: 'wort-clouds:7b', size: 1, details }, true],
  [{ name: 'eigenes:7b', size: 1 }, false],
  [{ name: 'mistral:latest', size: 0 }, false],
  [{ name: 'mistral:latest', size: 1, remote_host: 'https://cloud.invalid' }, false],
  [{ name: 'mistral:latest', size: 1, details: { remote_model: 'mistral' } }, false],
  [{ name: 'gross:120b-cloud', size: 1, details }, false],
  [{ name: 'kimi-k2:1t', size: 1, details }, false],
  [null, false],
])('%j counts as a model on this machine: %s', (entry, isLocal) => {
  expect(isLocalInstalledModel(entry)).toBe(isLocal);
});
