import { expect, it } from 'vitest';
import { environmentFor, searchedPaths } from './places';

const system = (platform: string, home: string, env: NodeJS.ProcessEnv, file = '') => ({
  platform,
  home,
  env,
  exists: (place: string) => place === file,
});

it('on Windows an Ollama in a quoted folder of the search path is found, and runs with its own folder', () => {
  const windows = system('win32', 'C:\\Users\\Ilse', { Path: 'C:\\Windows;;"d:\\ki"' }, 'd:\\ki\\ollama.exe');
  expect(searchedPaths(windows)).toEqual([
    'C:\\Users\\Ilse\\AppData\\Local\\Programs\\Ollama\\ollama.exe',
    'C:\\Users\\Ilse\\AppData\\Local\\Ollama\\ollama.exe',
    'C:\\Program Files\\Ollama\\ollama.exe',
    'C:\\Program Files (x86)\\Ollama\\ollama.exe',
    'd:\\ki\\ollama.exe',
  ]);
  expect(environmentFor(windows, 'D:\\KI\\ollama.exe')).toEqual({ PATH: 'C:\\Windows;;"d:\\ki"' });
  expect(environmentFor(windows, 'E:\\Ollama\\ollama.exe')).toEqual({ PATH: 'E:\\Ollama;C:\\Windows;;"d:\\ki"' });
});

it('the studio’s own Ollama is looked for last on Linux, with its libraries, and never on a Mac', () => {
  const linux = system('linux', '/home/ilse', { PATH: '/usr/bin' }, '/usr/bin/ollama');
  const own = '/home/ilse/.local/share/tintenkate/ollama';
  expect(searchedPaths(linux)).toEqual(['/usr/bin/ollama', '/usr/local/bin/ollama', '/home/ilse/.local/bin/ollama', `${own}/bin/ollama`]);
  expect(environmentFor(linux, `${own}/bin/ollama`)).toEqual({ PATH: `${own}/bin:/usr/bin`, LD_LIBRARY_PATH: `${own}/lib/ollama` });
  expect(environmentFor(linux, '/usr/bin/ollama')).toEqual({ PATH: '/usr/bin' });
  expect(searchedPaths({ ...linux, platform: 'darwin' }).join()).not.toContain('tintenkate');
});
