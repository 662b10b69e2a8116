// Builds the core, the pages and the scripts that run beside them into out/, or only the parts named.
import { utimesSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { build, loadConfigFromFile } from 'vite';

const here = (path) => fileURLToPath(new URL(`../${path}`, import.meta.url));
const pages = (await loadConfigFromFile({ command: 'build', mode: 'production' }, here('vite.config.ts')))
  .config;
const common = { configFile: false, resolve: pages.resolve, logLevel: 'warn' };

const nodeScript = (entry, outDir) => ({
  ...common,
  root: here('.'),
  build: {
    ssr: here(entry),
    outDir: here(outDir),
    emptyOutDir: true,
    target: 'node20',
    sourcemap: true,
    // Beside each other, because code finds other files from its own place.
    rollupOptions: { output: { entryFileNames: 'index.js', chunkFileNames: '[name]-[hash].js' } },
  },
});

/** One self-contained script: it runs in a page, where nothing can be imported. */
const pageScript = (entry, outDir) => ({
  ...common,
  root: here('.'),
  build: {
    lib: { entry: here(entry), formats: ['iife'], name: 'script', fileName: () => 'index.js' },
    outDir: here(outDir),
    emptyOutDir: true,
    target: 'chrome120',
  },
});

const parts = {
  pages: () => build({ ...pages, configFile: false, logLevel: 'warn' }),
  core: () => build(nodeScript('src/main/index.ts', 'out/main')),
  backup: () => build(nodeScript('src/main/transfer/backup/backupThread.ts', 'out/backup')),
  capture: () => build(nodeScript('src/platform/capture/thread.ts', 'out/capture')),
  preload: () => build(pageScript('src/preload/index.ts', 'out/preload')),
  platform: () =>
    Promise.all([
      build(pageScript('src/platform/page/bridge.ts', 'out/platform/bridge')),
      build(pageScript('src/platform/page/page.ts', 'out/platform/page')),
    ]),
};
const started = new Date();
const named = process.argv.slice(2);
await Promise.all((named.length > 0 ? named : Object.keys(parts)).map((part) => parts[part]()));
if (named.length === 0) {
  // Whatever changed since is not in this build.
  writeFileSync(here('out/built'), '');
  utimesSync(here('out/built'), started, started);
}
