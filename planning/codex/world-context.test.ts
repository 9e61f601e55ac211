import { expect, test } from 'vitest';
import type { CodexData } from '../published';
import { buildWorldCodexContext } from './world-context';

const codex = (parts: object) => ({ chars: [], worldEntities: [], relations: [], ...parts }) as CodexData;

test('a model is told characters, world and relations, and nothing of what is missing', () => {
  const marsh = codex({
    chars: [{ id: 'i', name: 'Ilse', age: '67', desc: 'Hüterin', tags: 'Siel' }, { id: 'n' }],
    worldEntities: [{ id: 's', name: 'Sielhaus', type: 'place', location: 'Koog', rules: 'Licht an.', leader: 'Ilse', secrets: 'Heft' }],
    relations: [
      { from: 'i', to: 's', label: 'bewohnt' },
      { from: 'i', to: 'fort', label: 'vermisst' },
    ],
  });
  expect(buildWorldCodexContext(marsh).split('\n')).toEqual([
    'FIGUREN:',
    '- Ilse · 67: Hüterin [Siel]',
    '- (unbenannt)',
    '',
    'WELT & SCHAUPLÄTZE:',
    '- Sielhaus (place), Koog Regeln: Licht an.. Anführer/in: Ilse. Geheimnisse: Heft.',
    '',
    'BEZIEHUNGEN:',
    '- Ilse → Sielhaus: bewohnt',
  ]);
  expect(buildWorldCodexContext(codex({ relations: marsh.relations }))).toBe('');
});

test('a context is cut only when it is longer than allowed', () => {
  const one = codex({ chars: [{ name: 'Ilse' }] });
  expect([15, 14].map(length => buildWorldCodexContext(one, length))).toEqual(['FIGUREN:\n- Ilse', 'FIGUREN:\n- Ils …']);
});
