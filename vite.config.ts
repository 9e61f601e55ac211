import { cpSync, existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build, createLogger } from 'vite';
import { defineConfig, type Plugin } from 'vitest/config';
import { noteFirstKeys } from './lib/first-keys.ts';
import { contentPolicy } from './lib/node/content-policy.ts';
import { collectNotices, writeNotices } from './scripts/notices.mjs';
import { spellOut } from './scripts/spell-out.mjs';

const root = fileURLToPath(new URL('.', import.meta.url));

/** Joins the rooms' markup into the page: `<!-- #shell/markup/topbar.html -->` becomes that file's content, its own includes too. */
function joinMarkup(): Plugin {
  const join = (text: string): string =>
    text.replace(/<!-- #(\S+) -->/g, (_, file: string) => join(readFileSync(resolve(root, file), 'utf8').trimEnd()));
  return { name: 'join-markup', transformIndexHtml: { order: 'pre', handler: join } };
}

/** Writes the Content-Security-Policy into the page, ahead of everything that loads, and what notes the keys until that has loaded. */
function guardPage(): Plugin {
  const charset = '<meta charset="utf-8">';
  const policy = `<meta http-equiv="Content-Security-Policy" content="${contentPolicy}">`;
  const head = `${charset}\n${policy}\n<script>${noteFirstKeys}</script>`;
  return { name: 'guard-page', apply: 'build', transformIndexHtml: page => page.replace(charset, head) };
}

/** Empties `dist/`, except for the browser service's settings: they hold the author's keys. */
function clearProgram(): Plugin {
  const clear = (folder: string, spared: string) => {
    for (const name of existsSync(folder) ? readdirSync(folder) : [])
      if (!name.startsWith(spared)) rmSync(resolve(folder, name), { recursive: true });
  };
  return {
    name: 'clear-program',
    apply: 'build',
    renderStart() {
      clear(resolve(root, 'dist'), 'local-service');
      clear(resolve(root, 'dist/local-service'), 'settings.json');
    },
  };
}

/**
 * Copies what ships as files beside the page: fonts, pictures, the welcome work, the character maps for PDF files, the speech runtime's
 * lock file, the service's launchers.
 */
function shipFiles(): Plugin {
  return {
    name: 'ship-files',
    apply: 'build',
    closeBundle() {
      // Without a filter Node.js on Windows ends the build without a word in a folder with an umlaut in its path.
      const whole = { recursive: true, filter: () => true };
      for (const name of ['fonts', 'ui-fonts', 'images', 'startseite.json'])
        cpSync(resolve(root, name), resolve(root, 'dist', name), whole);
      // Without them the text of some PDF files stays unread.
      cpSync(resolve(root, 'node_modules/pdfjs-dist/cmaps'), resolve(root, 'dist/pdf-cmaps'), whole);
      cpSync(resolve(root, 'host/speech-runtime'), resolve(root, 'dist/speech-runtime'), whole);
      cpSync(resolve(root, 'local-service/launchers'), resolve(root, 'dist'), whole);
      cpSync(resolve(root, 'local-service/default-settings.json'), resolve(root, 'dist/local-service/settings.json'), { force: false });
    },
  };
}

/** Spares the browser from trying the whole house's rules on every paragraph of a book. */
const spellOutSelectors = {
  postcssPlugin: 'spell-out-selectors',
  Once(styles: { walkRules(visit: (rule: { selectors: string[] }) => void): void }) {
    styles.walkRules(rule => {
      rule.selectors = rule.selectors.flatMap(spellOut);
    });
  },
};

// Fonts lie beside the page as files, so the build can't resolve their addresses and needn't say so.
const logger = createLogger('warn');
const { warnOnce } = logger;
logger.warnOnce = (message, options) => {
  if (!message.includes("didn't resolve at build time")) warnOnce(message, options);
};

/** Builds the programs that run in Node.js into the same folder, so that one build makes everything that `npm start` needs. */
function hostPrograms(): Plugin {
  return {
    name: 'host-programs',
    apply: 'build',
    async closeBundle() {
      await build({ configFile: resolve(root, 'vite.host.config.ts'), logLevel: 'warn' });
      writeNotices(resolve(root, 'dist/LIZENZEN.txt'), root, ['pdfjs-dist']);
    },
  };
}

export default defineConfig({
  customLogger: logger,
  root: resolve(root, 'page'),
  cacheDir: resolve(root, '.cache/vite'),
  publicDir: false,
  plugins: [joinMarkup(), guardPage(), clearProgram(), shipFiles(), collectNotices(), hostPrograms()],
  worker: { plugins: () => [collectNotices()] },
  css: { postcss: { plugins: [spellOutSelectors] } },
  build: {
    outDir: resolve(root, 'dist'),
    emptyOutDir: false,
    target: 'es2023',
    chunkSizeWarningLimit: 4000,
    // A small worklet would become a data: URL, which the page may not run.
    assetsInlineLimit: file => (/\.[mc]?[jt]s$/.test(file) ? false : undefined),
  },
  test: {
    root,
    include: ['**/*.test.ts'],
    exclude: ['node_modules/**', 'dist/**', 'tests/**'],
    // Long enough for a machine that is busy with other work.
    testTimeout: 30_000,
    // Since version 25 Node.js has a `localStorage` of its own, which would hide the page's.
    execArgv: 'localStorage' in globalThis ? ['--no-experimental-webstorage'] : [],
  },
});
