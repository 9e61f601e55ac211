import { expect, test } from 'vitest';
import { readContinuityReply } from './continuity-request';
import { finalRequest } from './critique-prompts';
import { proposedChanges } from './suggestion-request';

const issue = '{"pillar":"Time","severity":"critical","page":12,"issue":"Zu früh"}';

test.each([
  [`Gern!\n\`\`\`json\n{"issues":[${issue}],"passed":[{"pillar":"char"}]}\n\`\`\``, 1, 1],
  [`Hier die Liste: [${issue},${issue}]`, 2, 0],
  [`{"issues":${issue},"passed":[]}`, 1, 0],
  ['{"issues":[]}', 0, 0],
  ['```json\n[]\n```', 0, 0],
])('a continuity report is read out of %s', (reply, issues, passed) => {
  const report = readContinuityReply(reply, 'Es war zu früh.');
  expect([report.issues.length, report.passed.length]).toEqual([issues, passed]);
  for (const each of report.issues) expect(each).toMatchObject({ pillar: 'time', page: '12', issue: 'Zu früh', quote: '' });
});

test.each([
  'Ich kann das leider nicht prüfen.',
  'Noch zu tun:\n- [ ] Figuren prüfen',
  '{"fehler":[]}',
  '{"issues":[7,null]}',
  '{"passed":[],"issues":[{"pillar":"ti',
])('nothing counts as passed after the reply %s', reply => {
  expect(() => readContinuityReply(reply, '')).toThrow('nicht lesbar');
});

test('sentences of the book are no check that was passed, a single one may be', () => {
  const text = 'Sie nahm den Mantel vom Haken. Draußen schlug die Brandung gegen die Mole.';
  const reply = (...summaries: string[]) => JSON.stringify({ issues: [], passed: summaries.map(summary => ({ pillar: 'item', summary })) });
  const [first] = text.split(/(?<=\.) /);
  expect(readContinuityReply(reply(text, first!, 'Der Mantel bleibt an.'), text).passed.map(({ summary }) => summary)).toEqual([
    first,
    'Der Mantel bleibt an.',
  ]);
  expect(() => readContinuityReply(reply(text), text)).toThrow('nicht lesbar');
});

test('a finding may quote loosely or retell two sentences, but not both, and it quotes nothing that the author never wrote', () => {
  const text = 'Der Mantel hing am Haken. Als sie den Steg betrat, trug er den nassen Mantel wieder um die Schultern.';
  const loose = 'Als sie den Steg betrat, trug [Marcus] den nassen Mantel wieder um die Schultern. (Absatz 1)';
  const issues = [
    { issue: 'Der Mantel', quote: loose },
    { issue: 'Der Mantel hing am Haken. Trotzdem trug er den nassen Mantel wieder.', quote: 'trug er den nassen Mantel wieder' },
    { issue: text, quote: loose },
    { issue: 'Der Mantel', quote: 'Der Graf trug um Mitternacht den Mantel des Toten.' },
  ];
  expect(readContinuityReply(JSON.stringify({ issues }), text).issues).toMatchObject(issues.slice(0, 2));
});

test('corrections are read out of chatter, and a reply without them says what is wrong with it', () => {
  expect(proposedChanges('Bitte [sehr]:\n```json\n{"changes":[1]}\n``` Fertig.')).toEqual([1]);
  expect(() => proposedChanges('Alles gut.')).toThrow('Es wurde nichts geändert');
  expect(() => proposedChanges('{"changes":[{"original":"ab"},{"orig')).toThrow('starte die Prüfung noch einmal');
});

test.each([
  ['Marsch', '2', '- Serienkontext: Reihe: „Marsch“ (Band 2)\n'],
  ['Marsch', '', '- Serienkontext: Reihe: „Marsch“\n'],
  ['', '2', ''],
])('a critique is told of the series %j, volume %j, and of nothing invented', (series, volume, line) => {
  const [prompt] = finalRequest('Notizen', 'alles', new Date(2026, 2, 5), { title: 'Siel', genre: 'Roman', series, volume });
  expect(prompt).toContain(`- Genre: Roman\n${line}- Datum: 05. März 2026\n`);
});
