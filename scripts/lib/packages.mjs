// The packages of package-lock.json, installed when they are missing or have changed.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { installTools, tools } from './tools.mjs';

const root = fileURLToPath(new URL('../..', import.meta.url));
const wanted = join(root, 'package-lock.json');
const installed = join(root, 'node_modules', '.package-lock.json');

/**
 * Installs the packages, and first these groups of the system's programs: whoever may not install them hears of all
 * at once. With `onlyToRun`, the packages that only tests and checks use are left out.
 */
export function install(programs, { onlyToRun = false } = {}) {
  const present = existsSync(installed) ? packagesIn(installed) : null;
  const isCurrent = present && hasAll(present, onlyToRun);
  installTools(...programs, isCurrent ? {} : tools.forCompiling);
  if (isCurrent) return;
  console.log('Installing packages: the first time takes a few minutes');
  // Leaving them out would remove those that are there.
  const omits = onlyToRun && !Object.values(present ?? {}).some(({ dev }) => dev);
  const which = omits ? '--omit=dev' : '--include=dev';
  if ((!present && npm('ci', which)) || npm('install', which)) return;
  console.error('The packages could not be installed');
  process.exit(1);
}

const packagesIn = (file) => JSON.parse(readFileSync(file, 'utf8')).packages;

function hasAll(present, onlyToRun) {
  return Object.entries(packagesIn(wanted)).every(
    ([path, { version, optional, dev }]) =>
      path === '' || (present[path] ? present[path].version === version : optional || (dev && onlyToRun)),
  );
}

function npm(...args) {
  // One package is compiled, with the headers that came with this Node where there are any.
  const prefix = dirname(dirname(process.execPath));
  const headers = existsSync(join(prefix, 'include/node/node.h')) && { npm_config_nodedir: prefix };
  const env = { ...headers, ...process.env };
  return (
    spawnSync('npm', [...args, '--no-audit', '--no-fund'], { cwd: root, env, stdio: 'inherit' }).status === 0
  );
}
