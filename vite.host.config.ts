import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vite';
import { collectNotices } from './scripts/notices.mjs';

const root = fileURLToPath(new URL('.', import.meta.url));

/** The programs that run in Node.js, each one file beside the page, without any package at run time. */
export default defineConfig({
  root,
  cacheDir: resolve(root, '.cache/vite-host'),
  publicDir: false,
  plugins: [collectNotices()],
  ssr: { noExternal: true },
  build: {
    ssr: true,
    outDir: resolve(root, 'dist'),
    emptyOutDir: false,
    target: 'node20',
    rolldownOptions: {
      input: {
        host: resolve(root, 'host/main.ts'),
        'dictation-worker': resolve(root, 'host/speech/dictation-worker.ts'),
        'voice-worker': resolve(root, 'host/speech/voice-worker.ts'),
        'local-service/server': resolve(root, 'local-service/server.ts'),
      },
      output: { entryFileNames: '[name].mjs', chunkFileNames: 'host-[name].mjs' },
    },
  },
});
