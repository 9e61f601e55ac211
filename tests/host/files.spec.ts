import { execFileSync } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { sizes } from '../../frame/page-setup/page-formats';
import { Desktop } from '../support/desktop';
import { expect, test } from '../support/studio';

let desktop: Desktop;
test.beforeEach(async () => {
  desktop = await Desktop.open(
    '<!doctype html><html lang="de"><title>Die Tintenkate</title><style id="format"></style><h1>Kapitel</h1></html>',
  );
  desktop.startProgram();
});
test.afterEach(() => desktop.close());

test('a book goes where the native dialog says, whole', async () => {
  const page = await desktop.page();
  // Newer dialogs for opening mark the first entry of the folder, not the file that they are given.
  const file = path.join(desktop.folder, 'Bücher', 'Mein Buch – Teil 1');
  mkdirSync(path.dirname(file));
  const chosen = page.evaluate(
    defaultPath =>
      window.desktopAPI!.showSaveDialog({
        title: 'Werk speichern',
        defaultPath,
        filters: [{ name: 'Tintenkate-Werk', extensions: ['tintenkate'] }],
      }),
    file,
  );
  await desktop.press('Werk speichern', 'Return');
  expect(await chosen).toBe(`${file}.tintenkate`);

  const text = 'Größe, Weite, Licht.';
  await page.evaluate(([target, text]) => window.desktopAPI!.writeFile(target, text), [`${file}.tintenkate`, text] as const);
  expect(readFileSync(`${file}.tintenkate`, 'utf8')).toBe(text);

  const opened = page.evaluate(
    defaultPath => window.desktopAPI!.showOpenDialog({ title: 'Werk öffnen', defaultPath }),
    `${file}.tintenkate`,
  );
  await desktop.answer('Werk öffnen', 'Return');
  expect(await opened).toEqual({ canceled: false, filePaths: [`${file}.tintenkate`] });
  expect(await page.evaluate(target => window.desktopAPI!.readFile(target), `${file}.tintenkate`)).toBe(text);

  const cancelled = page.evaluate(() => window.desktopAPI!.showSaveDialog({ title: 'Werk speichern' }));
  await desktop.press('Werk speichern', 'Escape');
  expect(await cancelled).toBeNull();
});

test('a book that is longer than any single message may be goes to its file and comes back, letter for letter', async () => {
  test.setTimeout(400_000);
  const page = await desktop.page();
  const file = path.join(desktop.folder, 'Lang.tintenkate');
  desktop.willChoose(file);
  const [sentence, times] = ['Größe, "Weite",\nLicht 🌅. ', 2_300_000];
  const isSame = await page.evaluate(
    async ([sentence, times]) => {
      const { showSaveDialog, showOpenDialog, writeFile, readFile } = window.desktopAPI!;
      const text = sentence.repeat(times);
      await writeFile((await showSaveDialog())!, text);
      return (await readFile((await showOpenDialog()).filePaths[0]!)) === text;
    },
    [sentence, times] as const,
  );
  expect([isSame, readFileSync(file, 'utf8') === sentence.repeat(times)]).toEqual([true, true]);
});

test('a full disk leaves the earlier book as it was', async () => {
  const disk = path.join(desktop.folder, 'stick');
  mkdirSync(disk);
  try {
    execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=1m', 'tmpfs', disk], { stdio: 'ignore' });
  } catch {
    test.skip(true, 'Hier lässt sich kein kleiner Datenträger einhängen.');
  }
  try {
    const page = await desktop.page();
    const file = path.join(disk, 'Buch.pdf');
    writeFileSync(file, 'die alte Fassung');
    desktop.willChoose(file);
    const write = page.evaluate(async () =>
      window.desktopAPI!.writeFile((await window.desktopAPI!.showSaveDialog())!, new Uint8Array(2_000_000)),
    );
    await expect(write).rejects.toThrow('Auf dem Datenträger ist kein Platz mehr. (ENOSPC)');
    await page.evaluate(() => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 1000, height: 1000 });
      const pixels = new ImageData(1000, 1000);
      for (const i of pixels.data.keys()) pixels.data[i] = i % 4 === 3 ? 255 : Math.random() * 256;
      canvas.getContext('2d')!.putImageData(pixels, 0, 0);
      document.body.append(canvas); // noise can't be packed smaller than the disk
    });
    await expect(page.evaluate(() => window.desktopAPI!.exportPdf({ defaultPath: 'Buch.pdf' }))).rejects.toThrow('kein Platz mehr');
    expect(readFileSync(file, 'utf8')).toBe('die alte Fassung');
    expect(readdirSync(disk)).toEqual(['Buch.pdf']);
  } finally {
    execFileSync('umount', [disk]);
  }
});

test('the PDF has the size of the book, in every format and both orientations', async () => {
  const page = await desktop.page();
  const file = path.join(desktop.folder, 'Buch.pdf');
  desktop.willChoose(file);
  for (const [format, [width, height]] of Object.entries(sizes)) {
    for (const [wide, high] of [
      [width, height],
      [height, width],
    ]) {
      const saved = await page.evaluate(size => {
        document.querySelector('#format')!.textContent = `@page { size: ${size}; margin: 0 }`;
        return window.desktopAPI!.exportPdf({ defaultPath: 'Buch.pdf' });
      }, `${wide}mm ${high}mm`);
      expect(saved).toBe(file);
      const [, ...points] = /Page size: +([\d.]+) x ([\d.]+)/.exec(execFileSync('pdfinfo', [file]).toString())!.map(Number);
      for (const [i, millimetres] of [wide, high].entries())
        expect(Math.abs(points[i]! - (millimetres! / 25.4) * 72), format).toBeLessThan(1);
    }
  }
});
