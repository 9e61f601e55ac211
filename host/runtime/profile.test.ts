/*
 * Puts small fake browser programs into a temporary folder and checks which profile folder each of
 * them leads to.
 */
import { mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { profileFolderFor } from './profile';

test.runIf(process.platform === 'linux')('a snap gets a folder that it may enter, every other browser the wanted one', () => {
  const bin = mkdtempSync(path.join(tmpdir(), 'browser-'));
  const at = (name: string) => path.join(bin, name);
  writeFileSync(at('snap'), '');
  // The link resolves to a file called `snap`, so its own name, `chromium`, is taken as the snap's
  // name.
  symlinkSync(at('snap'), at('chromium'));
  writeFileSync(at('wrapper'), '#!/bin/sh\nexec /snap/bin/chromium "$@"\n');
  // Here the snap path stands only in a comment, and the `exec` line leads elsewhere, so it does
  // not count.
  writeFileSync(at('plain'), '#!/bin/sh\n# not /snap/bin/chromium\nexec /usr/lib/chromium "$@"\n');
  const folders = ['chromium', 'wrapper', 'plain'].map(name => profileFolderFor(at(name), '/h/.config/t', '/h'));
  rmSync(bin, { recursive: true });
  expect(folders).toEqual(['/h/snap/chromium/common/die-tintenkate', '/h/snap/chromium/common/die-tintenkate', '/h/.config/t']);
});
