// People don't run Dovra as root, and only for them is Chromium's sandbox on. Tests that run as root lend
// the account "nobody" for that; for anybody else, their own will do.
import { execFileSync, spawnSync } from 'node:child_process';
import { copyFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('../..', import.meta.url));

export const NOBODY = 65534;
/** Options of `setpriv`. */
export const AS_NOBODY = [`--reuid=${NOBODY}`, `--regid=${NOBODY}`, '--clear-groups'];

const isRoot = process.getuid?.() === 0;

/** Containers often forbid the user namespaces that the sandbox is made of. */
export const mustStayRoot = () =>
  isRoot && spawnSync('setpriv', [...AS_NOBODY, 'unshare', '--user', 'true']).status !== 0;

export const becomesNobody = () => isRoot && !mustStayRoot();

/** Writes the configuration of a session bus that also lets the test in, and returns its path. */
export function sharedBusConfig(folder: string): string {
  const path = join(folder, 'bus.conf');
  const policy = '<policy context="default"><allow user="root"/></policy>';
  writeFileSync(path, `<busconfig><include>/usr/share/dbus-1/session.conf</include>${policy}</busconfig>`);
  execFileSync('chmod', ['a+r', path]);
  return path;
}

/** Copies Node and the built application to where everybody can read them, and returns the command that starts it. */
export function readableCopy(folder: string): string[] {
  const lock: { packages: Record<string, { dev?: boolean }> } = JSON.parse(
    readFileSync(join(root, 'package-lock.json'), 'utf8'),
  );
  const packages = Object.entries(lock.packages)
    .filter(
      ([path, { dev }]) => path.lastIndexOf('node_modules') === 0 && !dev && existsSync(join(root, path)),
    )
    .map(([path]) => path);
  const built = ['main', 'renderer', 'preload', 'platform', 'capture', 'backup'].map((part) => `out/${part}`);
  // Without a folder of sources it would count as installed, and shut the test's debugger out.
  mkdirSync(join(folder, 'src'), { recursive: true });
  const files = ['package.json', 'build', ...built, ...packages];
  execFileSync('cp', ['-RH', '--reflink=auto', '--parents', ...files, folder], { cwd: root });
  copyFileSync(process.execPath, join(folder, 'node'));
  execFileSync('chmod', ['-R', 'a+rX', folder]);
  return [join(folder, 'node'), join(folder, 'out/main/index.js')];
}
