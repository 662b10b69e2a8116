// Builds the application when a source is newer than the last build.
import { spawnSync } from 'node:child_process';
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('../..', import.meta.url));

export function buildIfOutdated() {
  const built = changed('out/built');
  const sources = readdirSync(join(root, 'src'), { recursive: true })
    .filter((path) => !/\.test\.tsx?$/.test(path))
    .map((path) => join('src', path));
  const others = ['package.json', 'package-lock.json', 'vite.config.ts', 'scripts/build.mjs'];
  if ([...others, ...sources].every((path) => changed(path) < built)) return;
  console.log('Building');
  const { status } = spawnSync(process.execPath, ['scripts/build.mjs'], { cwd: root, stdio: 'inherit' });
  if (status !== 0) process.exit(1);
}

function changed(path) {
  return statSync(join(root, path), { throwIfNoEntry: false })?.mtimeMs ?? 0;
}
