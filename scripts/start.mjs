// Opens the application, after doing whatever a fresh machine or changed sources still need.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { fileURLToPath } from 'node:url';
import { buildIfOutdated } from './lib/build.mjs';
import { install } from './lib/packages.mjs';
import { joinSession } from './lib/session.mjs';
import { tools } from './lib/tools.mjs';

const entry = fileURLToPath(new URL('../out/main/index.js', import.meta.url));
const args = process.argv.slice(2);
// npm runs this in the project's folder, and files are named from where the person is.
const folder = (process.env.npm_lifecycle_event === 'start' && process.env.INIT_CWD) || process.cwd();
const hasDisplay = Boolean(process.env.DISPLAY);

install([tools.forRunning, hasDisplay ? {} : tools.forVirtualDisplay], { onlyToRun: true });
buildIfOutdated();

if (await joinSession()) {
  process.chdir(folder);
  process.argv = [process.execPath, entry, ...args];
  await import(entry);
} else {
  await watchOver(args, () => {
    if (!hasDisplay)
      console.log(`There is no display here: Dovra runs on a virtual one, ${process.env.DISPLAY}`);
  });
}

/** The session ends with this process, so it stays until the application has ended, and restarts it if asked. */
async function watchOver(args, onOpening = () => {}) {
  // In a group of its own, so that the terminal's signals arrive once, from here.
  const command = ['--pdeathsig', 'TERM', process.execPath, entry, ...args];
  const app = spawn('setpriv', command, {
    cwd: folder,
    detached: true,
    stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
  });
  let next = null;
  app.on('message', ({ opening, relaunch }) => {
    if (opening) onOpening();
    else next = relaunch;
  });
  const passOn = (signal) => app.kill(signal);
  const signals = ['SIGINT', 'SIGTERM', 'SIGHUP'];
  for (const signal of signals) process.on(signal, passOn);
  const [code, signal] = await once(app, 'exit');
  for (const each of signals) process.off(each, passOn);
  if (next) await watchOver(next);
  else if (signal) process.kill(process.pid, signal);
  else process.exit(code);
}
