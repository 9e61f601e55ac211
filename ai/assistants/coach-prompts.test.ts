import { expect, test } from 'vitest';
import { coachRequests, withoutCourtesies, withoutHeading } from './coach-prompts';

test.each([
  ['Trägt die Szene?', 'Text', 'chat'],
  ['Kannst du kürzen', '', 'chat'],
  ['Kürzer bitte', 'Text', 'rewrite'],
  ['Ein Gewitter zieht auf', '', 'continue'],
  ['', 'Text', undefined],
])('%j with the selection %j is sent as %s', (typed, selected, mode) => {
  expect(coachRequests.coachSendBtn(typed, selected)?.mode).toBe(mode);
});

test.each([
  ['## Kapitel 4: Die Nacht\n\n--- Szene ---\nEs zog.', 'Es zog.'],
  ['## Kapitel 4: Die Nacht', '## Kapitel 4: Die Nacht'],
  ['Gerne! Hier ist die Fortsetzung:\n\nEs zog.\n\nIch hoffe, das hilft.', 'Es zog.'],
  ['Natürlich zog es.', 'Natürlich zog es.'],
  ['Natürlichkeit lag ihr fern.\nEs zog.', 'Natürlichkeit lag ihr fern.\nEs zog.'],
])('of %j only the prose reaches the book', (reply, prose) => {
  expect(withoutCourtesies(withoutHeading(reply))).toBe(prose);
});
