import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vite';

const root = fileURLToPath(new URL('.', import.meta.url));

/** What `npm run bench` loads besides the finished studio. The mode names the file of `page/`: the measuring code or the bare editor. */
export default defineConfig(({ mode }) => ({
  root,
  cacheDir: resolve(root, '.cache/vite-bench'),
  publicDir: false,
  build: {
    outDir: resolve(root, '.cache/bench'),
    emptyOutDir: false,
    target: 'es2023',
    // One file, also when what is measured loads a room by `import()`.
    rolldownOptions: { output: { codeSplitting: false } },
    lib: { entry: resolve(root, `page/${mode}.ts`), formats: ['es'], fileName: mode },
  },
}));
