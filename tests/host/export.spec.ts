import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { Desktop, until } from '../support/desktop';
import { expect, test } from '../support/studio';

/** Writes a file in a worker and offers it, as the exports do. */
const html = `<!doctype html><title>Die Tintenkate</title><script>
  const worker = new Worker(URL.createObjectURL(new Blob(['postMessage("Ein Buch")'])));
  worker.onmessage = ({ data }) => {
    const link = document.createElement('a');
    link.href = URL.createObjectURL(new Blob([data]));
    link.download = 'Buch.txt';
    link.click();
    setTimeout(() => URL.revokeObjectURL(link.href), 2000);
  };
</script>`;

// Nothing may join the browser here: a test that does wakes workers that would sleep for the author.
test('a book that is exported in the desktop window goes where the author says, however long that takes', async () => {
  const desktop = await Desktop.open(html);
  try {
    desktop.startProgram();
    await until(() => desktop.run('xdotool', 'search', '--onlyvisible', '--name', '^(Save File|Datei speichern)$').trim());
    await new Promise(resolve => setTimeout(resolve, 3000));
    await desktop.press('^(Save File|Datei speichern)$', 'alt+s');
    const file = path.join(desktop.folder, 'heim/Downloads/Buch.txt');
    await until(() => existsSync(file));
    expect(readFileSync(file, 'utf8')).toBe('Ein Buch');
  } finally {
    await desktop.close();
  }
});
