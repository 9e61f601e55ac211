import { duration, longestBlock, type Measure, median, pause } from '../lib/measure';
import { control } from './controls';
import { completeCover } from './design/record';
import { encode, renderCoverCanvas } from './drawing/canvas';
import { loadPicture } from './drawing/pictures';

const nextFrame = () => new Promise(requestAnimationFrame);

async function openCover() {
  const blurb = 'Der Nebel kam in jenem Herbst früher als sonst über die Marsch. '.repeat(10);
  await window.TintenkateCoverStudio!.applyStateSnapshot({
    title: 'Das Licht am Siel',
    blurb,
    isbn: '9783161484100',
    image: 'images/thriller.png',
  });
  control('coverNavBtn').click();
  while (control('coverImageLayer').hidden) await pause(50);
  await pause(1500);
}

/** From the press to the saved step, with the layout that each move causes. */
async function drag(element: HTMLElement) {
  const { left, top } = element.getBoundingClientRect();
  // A made-up pointer can't be captured.
  element.setPointerCapture = () => {};
  const send = async (type: string, way: number) => {
    element.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX: left + way, clientY: top + way }));
    await nextFrame();
  };
  await send('pointerdown', 0);
  for (let way = 1; way <= 40; way++) await send('pointermove', way);
  await send('pointerup', 40);
}

export async function measureCoverDrag(): Promise<Measure[]> {
  await openCover();
  control('coverImageMoveBtn').click();
  const longest = { previewTitle: [], previewBlurb: [], coverMockup: [] } as Record<string, number[]>;
  for (let round = 0; round < 5; round++) {
    for (const [id, blocks] of Object.entries(longest)) blocks.push(await longestBlock(() => drag(control(id))));
  }
  return [
    {
      name: 'Fenster steht: Text auf dem Cover ziehen',
      value: median([...longest.previewTitle!, ...longest.previewBlurb!]),
      limit: 16,
      unit: 'ms',
    },
    { name: 'Fenster steht: Coverbild verschieben', value: median(longest.coverMockup!), limit: 16, unit: 'ms' },
  ];
}

/** No export can be faster than the browser draws and encodes the picture alone. */
export async function measureCoverExport(): Promise<Measure[]> {
  await openCover();
  const bare = async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 3743, height: 2550 });
    canvas.getContext('2d')!.drawImage((await loadPicture('images/thriller.png'))!, 0, 0, canvas.width, canvas.height);
    await new Promise(resolve => canvas.toBlob(resolve));
  };
  const whole = async () => {
    await window.TintenkateCoverExtras!.printCheck();
    const cover = completeCover(await window.TintenkateCoverStudio!.getStateSnapshot());
    await encode((await renderCoverCanvas(cover)).canvas, 'image/png');
  };
  const ratios: number[] = [];
  for (let round = 0; round < 5; round++) ratios.push((await duration(whole)) / (await duration(bare)));
  return [{ name: 'A5-Cover mit 300 dpi prüfen und ausgeben', value: median(ratios), limit: 1.5, unit: '×' }];
}
