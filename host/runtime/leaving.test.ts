import { expect, test } from 'vitest';
import { watchLeaving } from './leaving';

type Watch = Omit<ReturnType<typeof watchLeaving>, 'unanswered'>;

/** Plays what the browser reports and tells how many wishes to close were heard, and whether the page may be left. */
function play(...steps: (keyof Watch | 'link' | 'ownReload')[]) {
  let closes = 0;
  const answers: boolean[] = [];
  const watch: Watch = watchLeaving({ ownPage: url => url === 'own', closeRequested: () => closes++ });
  for (const step of steps) {
    if (step === 'link') watch.pageNavigates('https://fremd.example');
    else if (step === 'ownReload') watch.pageNavigates('own');
    else if (step === 'question') answers.push(watch.question());
    else watch[step]('');
  }
  return [closes, ...answers];
}

test.each<[string, (number | boolean)[], Parameters<typeof play>]>([
  ['a click on the close button counts once', [1, false], ['question', 'note']],
  ['so does one whose note comes first', [1, false], ['note', 'question']],
  ['and one on a page that hangs, even when the page wakes up later', [1, false], ['note', 'question']],
  ['two clicks count twice', [2, false, false], ['question', 'note', 'note', 'question']],
  ['also where no notes come', [2, false, false], ['question', 'question']],
  ['the reload key closes nothing and reloads nothing', [0, false], ['browserNavigates', 'question', 'note', 'stayed']],
  ['nor does it when its note is late', [0, false], ['browserNavigates', 'question', 'stayed', 'note']],
  ['a close after a refused reload is heard', [1, false, false], ['browserNavigates', 'note', 'question', 'stayed', 'question', 'note']],
  ['a link stays without effect', [0, false], ['link', 'question', 'stayed']],
  ['the page may reload itself', [0, true], ['ownReload', 'question', 'browserNavigates', 'note', 'arrived']],
  ['a late note of that closes nothing', [0, true], ['ownReload', 'question', 'browserNavigates', 'stayed', 'note', 'arrived']],
  ['and can be closed afterwards', [1, true, false], ['ownReload', 'question', 'browserNavigates', 'note', 'arrived', 'question', 'note']],
])('%s', (_, expected, steps) => {
  expect(play(...steps)).toEqual(expected);
});
