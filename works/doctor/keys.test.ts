/*
 * Checks how a stored key is traced to its work, to the whole studio, or to nothing. The ids
 * passed in matter as much as the key, since they decide where an id ends.
 */
import { expect, test } from 'vitest';
import { allWorkKeys } from '../../lib/store/stored-keys';
import { identifyKey } from './keys';

test('every key of a work leads back to that work and its own line', () => {
  for (const line of allWorkKeys) {
    // `work_17_ab` is not in the list and is recognised by its form; `alt.1` must win over `alt`,
    // which is also a prefix of it.
    for (const workId of ['work_17_ab', 'alt.1']) expect(identifyKey(line.key(workId), ['alt', 'alt.1'])).toMatchObject({ line, workId });
  }
});

test.each([
  ['tintenkate.ignore.spelling.global.v1', undefined, false],
  ['tintenkate.cover.customTemplates.v2', undefined, false],
  ['tintenkate.manuscriptModel.active', undefined, false],
  ['tintenkate.journal.12', undefined, false],
  ['tintenkate.works.unlesbar.17', undefined, true],
  ['tintenkate.codex.work_1.unlesbar.17', 'work_1', true],
  ['tintenkate.vault.work_1.vault_9', 'work_1', false],
  ['tintenkate.workCover.work_12.17', 'work_12', false],
])('%s belongs to %s', (key, workId, isSetAside) => {
  const known = identifyKey(key, ['work_1'])!;
  expect([known.workId, known.isSetAside]).toEqual([workId, isSetAside]);
});

// A known id or a set-aside suffix does not make up for a name or an ending that the table lacks.
test.each(['fremd', 'tintenkate.neu.work_1', 'tintenkate.cover.palettes.v1', 'tintenkate.codex.work_1.v9', 'fremd.unlesbar.17'])(
  'the unknown key %s is not taken for anybody’s',
  key => expect(identifyKey(key, ['work_1'])).toBeNull(),
);
