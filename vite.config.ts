import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

export const alias = {
  '@shared': here('src/shared'),
  '@platform': here('src/platform/index.ts'),
  '@': here('src/renderer/src'),
};

/** The pages. The core and the bridge script are built by scripts/build.mjs with the same aliases. */
export default defineConfig({
  root: here('src/renderer'),
  base: './',
  plugins: [react()],
  resolve: { alias },
  build: {
    outDir: here('out/renderer'),
    emptyOutDir: true,
    target: 'chrome120',
    modulePreload: { polyfill: false },
    // Pages load from the disk.
    chunkSizeWarningLimit: Infinity,
  },
});
