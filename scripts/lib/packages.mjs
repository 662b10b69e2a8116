// The packages of package-lock.json, installed when they are missing or have changed.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync, statSync, utimesSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { installTools, tools } from './tools.mjs';

const root = fileURLToPath(new URL('../..', import.meta.url));
const wanted = join(root, 'package-lock.json');
const installed = join(root, 'node_modules', '.package-lock.json');

export function installPackages() {
  if (existsSync(installed)) {
    if (statSync(installed).mtimeMs >= statSync(wanted).mtimeMs) return;
    if (sameVersions()) {
      const now = new Date();
      utimesSync(installed, now, now);
      return;
    }
  }
  installTools(tools.forCompiling);
  console.log('Installing packages: the first time takes a few minutes');
  if (existsSync(installed) ? npm('install') : npm('ci') || npm('install')) return;
  console.error('The packages could not be installed');
  process.exit(1);
}

function sameVersions() {
  const versions = (file) => JSON.parse(readFileSync(file, 'utf8')).packages;
  const present = versions(installed);
  return Object.entries(versions(wanted)).every(
    ([path, { version, optional }]) =>
      path === '' || (present[path] ? present[path].version === version : optional),
  );
}

function npm(command) {
  // One package is compiled, with the headers that came with this Node where there are any.
  const prefix = dirname(dirname(process.execPath));
  const headers = existsSync(join(prefix, 'include/node/node.h')) && { npm_config_nodedir: prefix };
  const env = { ...headers, ...process.env };
  return (
    spawnSync('npm', [command, '--no-audit', '--no-fund'], { cwd: root, env, stdio: 'inherit' }).status === 0
  );
}
