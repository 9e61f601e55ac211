import { duration, inventBook, longestBlock, type Measure, openBook, pause, typicalBlock } from '../../lib/measure';
import { runFullStyleAnalysis } from './cockpit';

/** A novel with speech, passives and filler words in nearly every paragraph. */
const novel = (characters: number) => inventBook(characters).replaceAll('.</p>', '. „Das wurde doch längst gesagt“, rief sie.</p>');

/** The button takes the focus from the sheet. With the focus there, the browser would read the whole text for input methods in some rounds. */
function pressButton() {
  document.getElementById('runStyleCockpitBtn')!.focus();
  return runFullStyleAnalysis();
}

/** Analyses a very long novel that is on the sheet as a whole, and one of half its length. */
export async function measureStyleCockpit(): Promise<Measure[]> {
  window.setRightSidebarView?.('lektor');
  const times: number[] = [];
  for (const characters of [800_000, 1_600_000]) {
    await openBook(novel(characters), { id: `stil${characters}`, whole: true });
    await pause(3000);
    const rounds: number[] = [];
    for (let round = 0; round < 3; round++) rounds.push(await duration(pressButton));
    times.push(Math.min(...rounds));
  }
  const analysing = await typicalBlock(pressButton, 3);
  window.EditorBridge?.focus(null);
  await pause(500);
  const chip = document.querySelector('.fw-chip')!;
  const visiting = await longestBlock(() => chip.dispatchEvent(new MouseEvent('click', { detail: 1 })));
  return [
    { name: 'Fenster steht im Stil-Cockpit', value: analysing, limit: 50, unit: 'ms' },
    { name: 'Fenster steht beim Sprung zu einem Füllwort', value: visiting, limit: 50, unit: 'ms' },
    { name: 'Stil-Cockpit: doppelter Text gegen einfachen', value: times[1]! / times[0]!, limit: 2.3, unit: '×' },
  ];
}
