// Opens the studio: in its own window, or, where there is no display, as a page for the browser.
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { buildIfNeeded } from './build.mjs';
import { root, setupBrowser, setupDialogs } from './setup.mjs';

buildIfNeeded();
const display = process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
if (display) {
  setupBrowser();
  setupDialogs();
} else
  console.log(
    'Hier gibt es keinen Bildschirm für das Fenster der Tintenkate. Ihre Adresse öffnet nur ein Browser auf diesem Rechner; von einem ' +
      'anderen aus brauchst du dazu einen SSH-Tunnel mit derselben Portnummer.\n' +
      'Im Browser hat sie eine eigene Bibliothek: Die Bücher aus dem Fenster siehst du dort nicht, und was du dort schreibst, liegt nur in ' +
      'diesem Browser, ohne zweite Kopie. Mit einer Projektdatei bringst du ein Werk hinüber.',
  );
await import(pathToFileURL(path.join(root, 'dist', display ? 'host.mjs' : 'local-service/server.mjs')).href);
