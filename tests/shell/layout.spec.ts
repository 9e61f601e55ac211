import { openWork } from '../support/library';
import { expect, letTimePass, test } from '../support/studio';

const edges = (selector: string) => {
  const { left, top, right, bottom } = document.querySelector(selector)!.getBoundingClientRect();
  return { left, top, right, bottom };
};

for (const [width, height] of [
  [1600, 1050],
  [1024, 700],
] as const) {
  test(`at every size of the controls bars, panel and sheet lie side by side in ${width} × ${height}`, async ({ studio }) => {
    await studio.setViewportSize({ width, height });
    for (let zoom = 0.9; zoom < 1.85; zoom += 0.1) {
      await studio.evaluate(factor => window.TintenkateLayout!.setZoom(factor), zoom);
      await letTimePass(studio, 400);
      const [top, ribbon, strip, side, paper, panel] = await Promise.all(
        ['.topbar', '.ribbon', '.document-strip', '.sidebar', '#pagesStack .paper', '.right-panel'].map(selector =>
          studio.evaluate(edges, selector),
        ),
      );
      const about = `bei ${Math.round(zoom * 100)} %`;
      expect(ribbon!.top, about).toBeCloseTo(top!.bottom, -0.5);
      expect(Math.abs(strip!.top - ribbon!.bottom), about).toBeLessThan(2);
      expect(Math.abs(ribbon!.left - side!.right), about).toBeLessThan(2);
      expect(paper!.top, about).toBeGreaterThan(strip!.bottom);
      expect(paper!.left, about).toBeGreaterThan(Math.max(side!.right, panel!.right));
      expect(paper!.right, about).toBeLessThanOrEqual(width);
      expect(paper!.right - paper!.left, about).toBeGreaterThan(360);
      if (width < 1200) continue;
      expect(Math.abs(panel!.left - side!.right - 18), about).toBeLessThanOrEqual(0.5);
      expect(Math.abs(panel!.top - strip!.bottom - 16), about).toBeLessThanOrEqual(0.5);
    }
  });
}

test('folded sidebar, size of the controls and panel width are there again after a restart', async ({ studio }) => {
  await studio.setViewportSize({ width: 1600, height: 1050 });
  const panelWidth = async () => Math.round((await studio.locator('.right-panel').boundingBox())!.width);
  const handle = studio.locator('.kt-resize-handle');
  const widen = async () => {
    await handle.hover();
    const { x, y } = (await handle.boundingBox())!;
    await studio.mouse.move(x + 8, y + 40);
    await studio.mouse.down();
    await studio.mouse.move(x + 88, y + 60, { steps: 4 });
    await studio.mouse.up();
    expect(await panelWidth()).toBe(380);
  };
  await widen();
  await studio.click('#novelNavBtn');
  await expect.poll(panelWidth).toBe(460);
  await studio.click('#worksNavBtn');
  await expect.poll(panelWidth).toBe(380);
  await studio.keyboard.press('Control+Alt+=');
  await studio.click('.kt-sidebar-tab');
  await expect(studio.locator('.sidebar')).toBeHidden();
  await studio.reload();
  await expect(studio.locator('.sidebar')).toBeHidden();
  await expect(studio.locator('.kt-zoom-label')).toHaveText('110%');
  await expect.poll(panelWidth).toBe(418);
  await studio.click('[data-act=reset]');
  await expect.poll(panelWidth).toBe(300);
  await widen();
  await studio.click('[data-act=smaller]');
  await handle.dblclick();
  await expect.poll(panelWidth).toBe(270);
});

test('in a small window a tool opens over the sheet and closes again', async ({ studio }) => {
  await studio.setViewportSize({ width: 1024, height: 700 });
  await expect(studio.locator('.right-panel')).toBeHidden();
  await studio.selectOption('#quickToolSelect', 'audio');
  await expect(studio.locator('#audioSidePanel')).toBeVisible();
  await expect(studio.locator('#audioNavBtn')).toHaveClass(/active/);
  await studio.click('.mobile-tools-close');
  await expect(studio.locator('.right-panel')).toBeHidden();
  await studio.click('#worksNavBtn');
  await studio.keyboard.press('Escape');
  await expect(studio.locator('.right-panel')).toBeHidden();
  await studio.click('#worksNavBtn');
  await expect(studio.locator('.right-panel')).toBeVisible();
  await studio.keyboard.press('Control+f');
  await expect(studio.locator('.right-panel')).toBeHidden();
});

test('a ribbon that a change of view has lost comes back; Ctrl+Alt+R leads out of everything', async ({ studio }) => {
  const ribbon = studio.locator('.ribbon');
  await studio.evaluate(() => {
    document.body.classList.add('cover-view');
    document.querySelector<HTMLElement>('.ribbon')!.style.display = 'none';
  });
  await expect(ribbon).toBeVisible();
  await expect(studio.locator('body')).not.toHaveClass(/cover-view/);
  await studio.click('#topbarZenBtn');
  await expect(ribbon).toBeHidden();
  await studio.keyboard.press('Control+Alt+r');
  await expect(ribbon).toHaveClass(/ribbon-open/);
  await expect(studio.locator('#zen')).toBeHidden();
});

test('dragged text shows no place for files and reaches its own target', async ({ studio }) => {
  const seen = await studio.evaluate(() => {
    const target = document.querySelector('.page-editor')!;
    let heard = 0;
    target.addEventListener('dragover', () => heard++);
    const drag = (type: string, data: string | File) => {
      const dataTransfer = new DataTransfer();
      if (typeof data === 'string') dataTransfer.setData('text/plain', data);
      else dataTransfer.items.add(data);
      target.dispatchEvent(new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer }));
      return !document.getElementById('dropzoneOverlay')!.hidden;
    };
    const file = new File(['x'], 'x.txt');
    return { text: drag('dragover', 'Wort'), heard, file: drag('dragover', file) };
  });
  expect(seen).toEqual({ text: false, heard: 1, file: true });
  await studio.mouse.move(300, 300);
  await expect(studio.locator('#dropzoneOverlay')).toBeHidden();
});

test('on a laptop screen no button slips away from the pointer, and nothing opens over the text or another notice', async ({ studio }) => {
  await studio.setViewportSize({ width: 1366, height: 768 });
  await openWork(studio, 'a', `<h2>Eins</h2>${'<p>Der Nebel kam eigentlich früh.</p>'.repeat(60)}`);
  const boxOf = async (selector: string) => (await studio.locator(selector).boundingBox())!;

  await studio.click('#codexNavBtn');
  await studio.click('#pinDenkbrettBtn');
  await studio.click('#dramaNavBtn');
  await studio.click('#pinStorycardsDockBtn');
  const expectDocksToLieFree = async () => {
    const [cards, board] = [await boxOf('#pinnedStorycardsDock'), await boxOf('#pinnedDenkbrettDock')];
    expect(Math.max(cards.x + cards.width, board.x + board.width)).toBeLessThan((await boxOf('#pagesStack .paper')).x);
    expect(cards.y).toBeGreaterThan(board.y + board.height);
    expect(cards.y + cards.height).toBeLessThan(768);
  };
  await expectDocksToLieFree();
  // The drawer sends the tools away, and the text moves to where they were.
  await studio.click('#rechercheToggleBtn');
  await expectDocksToLieFree();
  await studio.keyboard.press('Escape');
  await studio.click('#unpinStorycardsBtn');
  await studio.click('#unpinDenkbrettBtn');

  const bigger = await boxOf('[data-act=bigger]');
  for (const zoom of ['110%', '120%', '130%', '140%']) {
    await studio.mouse.click(bigger.x + bigger.width / 2, bigger.y + bigger.height / 2);
    await expect(studio.locator('.kt-zoom-label')).toHaveText(zoom);
  }
  await studio.click('[data-act=reset]');

  await studio.keyboard.press('Control+f');
  const replaceAll = await boxOf('#btnReplaceAll');
  await studio.fill('#findInput', 'e');
  await expect(studio.locator('#findCountLabel')).toContainText('Treffer in 1 Kapitel');
  expect((await boxOf('#btnReplaceAll')).y).toBe(replaceAll.y);
  await studio.keyboard.press('Escape');

  await studio.click('#viewMenuBtn');
  await studio.click('#menuViewPages');
  await studio.locator('#pagePreviewStack p').nth(3).dblclick();
  await expect(studio.locator('#tk2ReturnToPrintPage')).toBeVisible();
  await studio.click('#viewMenuBtn');
  await studio.click('.menu-entry:has-text("Röntgen")');
  const legend = await boxOf('.xray-legend-bar');
  expect(legend.y + legend.height).toBeLessThan((await boxOf('#tk2ReturnToPrintPage')).y);
});
