import { expect, test } from 'vitest';
import { readSynonyms } from './synonyms';

test.each([
  ['1. schreiten\n2) wandeln, Wandeln; „eilen“', ['schreiten', 'wandeln', 'eilen']],
  ['```text\n- "Tritte" | • Schritte | x\n```', ['Tritte']],
  ['aa, bb, cc, dd, ee, ff, gg', ['aa', 'bb', 'cc', 'dd', 'ee']],
  ['1. **Tritte**\n* **Gänge**', ['Tritte', 'Gänge']],
  ['Hier sind 6 Vorschläge:\n1) **Tor**\n2) «Pforte»\nEingang.', ['Tor', 'Pforte', 'Eingang']],
  ['Synonyme: Tor, Pforte', ['Tor', 'Pforte']],
  [' KEINE. ', []],
  ['', []],
])('the answer %j gives usable alternatives only', (reply, alternatives) => {
  expect(readSynonyms(reply, 'schritte')).toEqual(alternatives);
});
