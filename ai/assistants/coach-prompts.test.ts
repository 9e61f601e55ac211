/*
 * Pins how the send button sorts a typed request by its wording and by whether text is selected.
 */
import { expect, test } from 'vitest';
import { coachRequests } from './coach-prompts';

// “Kürze” contains a stem of revising, while the “zum” in the second row is not the separate word
// “um”.
test.each([
  ['Kürze den letzten Absatz', '', true],
  ['Schreibe weiter bis zum Streit', '', false],
  ['Mehr Nebel', 'Text', true],
])('%j with the selection %j may come back as a revision: %s', (typed, selected, isRevision) => {
  expect(coachRequests.coachSendBtn(typed, selected)?.isRevision).toBe(isRevision);
});

test.each([
  ['Trägt die Szene?', 'Text', 'chat'],
  ['Kannst du kürzen', '', 'chat'],
  ['Kürzer bitte', 'Text', 'rewrite'],
  ['Ein Gewitter zieht auf', '', 'continue'],
  ['', 'Text', undefined],
])('%j with the selection %j is sent as %s', (typed, selected, mode) => {
  expect(coachRequests.coachSendBtn(typed, selected)?.mode).toBe(mode);
});
