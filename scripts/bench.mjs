// Runs the benchmarks of bench/ on a fresh machine too, or only those named:
// node scripts/bench.mjs [--no-build] [name…]
import { spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { basename } from 'node:path';
import { fileURLToPath } from 'node:url';
import { buildIfOutdated } from './lib/build.mjs';
import { install } from './lib/packages.mjs';
import { tools } from './lib/tools.mjs';

const here = (path) => fileURLToPath(new URL(`../${path}`, import.meta.url));
const run = (script) => spawnSync(process.execPath, [here(script)], { stdio: 'inherit' }).status === 0;

const known = readdirSync(here('bench'))
  .filter((file) => file.endsWith('.ts'))
  .map((file) => basename(file, '.ts'));
const options = process.argv.slice(2);
const asked = options.filter((option) => option !== '--no-build');
const unknown = asked.filter((name) => !known.includes(name));
if (unknown.length > 0) {
  console.error(`No such benchmark: ${unknown.join(', ')}. There are: ${known.join(', ')}`);
  process.exit(1);
}
const names = asked.length > 0 ? asked : known;

install([tools.forRunning, tools.forVirtualDisplay, tools.forTesting]);
if (!options.includes('--no-build')) buildIfOutdated();

// Not at the top: it may have been installed only now.
const { build, loadConfigFromFile } = await import('vite');
const { config } = await loadConfigFromFile({ command: 'build', mode: 'production' }, here('vite.config.ts'));
await build({
  configFile: false,
  root: here('.'),
  resolve: config.resolve,
  logLevel: 'warn',
  build: {
    ssr: true,
    outDir: here('out/bench'),
    emptyOutDir: true,
    target: 'node20',
    rollupOptions: { input: Object.fromEntries(names.map((name) => [name, here(`bench/${name}.ts`)])) },
  },
});

for (const name of names) {
  console.log(`\n${name}`);
  const start = Date.now();
  if (!run(`out/bench/${name}.js`)) process.exitCode = 1;
  console.log(`(${Math.round((Date.now() - start) / 1000)} s)`);
}
