import { expect, test } from 'vitest';
import { UnreadableReply } from '../../ai/published';
import type { WorldEntity } from '../published';
import { atmosphereOf, readInventions, worldWishes } from './inventions';

test('senses count also when the model has grouped them', () => {
  expect(readInventions('{"senses": {"smell": "**Teer**"}, "rules": null}', worldWishes)).toEqual([['senses.smell', 'Teer']]);
});

test.each(['Das kann ich nicht.', '{"error": "voll"}', '{"desc": "Einzeiler-Zusammenfassung"}'])('„%s“ is no success', reply => {
  expect(() => readInventions(reply, worldWishes)).toThrow(UnreadableReply);
});

test.each([
  [{}, 'Sielhaus:'],
  [{ smell: 'feuchtes Moos und Teer', touch: 'rau', sound: 'Die See …' }, 'Sielhaus: \nFeuchtes Moos und Teer. Die See …'],
])('the atmosphere has a sentence for each sense that is heard, seen or smelled', (senses, text) => {
  expect(atmosphereOf({ name: 'Sielhaus', desc: '', senses } as WorldEntity)).toBe(text);
});
