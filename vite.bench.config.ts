import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vite';

const root = fileURLToPath(new URL('.', import.meta.url));

/** The measuring code, loaded into the finished studio by `npm run bench`. */
export default defineConfig({
  root,
  cacheDir: resolve(root, '.cache/vite-bench'),
  publicDir: false,
  build: {
    outDir: resolve(root, '.cache/bench'),
    emptyOutDir: true,
    target: 'es2023',
    // One file, also when what is measured loads a room by `import()`.
    rolldownOptions: { output: { codeSplitting: false } },
    lib: { entry: resolve(root, 'page/bench.ts'), formats: ['es'], fileName: 'bench' },
  },
});
