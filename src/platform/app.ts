import { spawn } from 'node:child_process';
import { appEvents } from './appEvents';
import { cancellable } from './cancellable';
import { InstanceLock } from './desktop/instanceLock';
import { writeLoginItem } from './desktop/loginItem';
import { openSafeStorage } from './desktop/safeStorage';
import { openScreen } from './desktop/screen';
import { engineLaunched, engineVersion, startEngine, stopEngine } from './engine';
import { openWindows } from './openWindows';
import { getPath, isPackaged, manifest, setUserData } from './paths';
import type { App } from './types';

/** The longest the services may take to stop before the process ends without them. */
const STOP_MS = 5000;
const REPEATED_MS = 500;

// The terminal that the application was started from may close long before it does.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {});

const args = process.argv.slice(2);
let ready: Promise<void> | null = null;
let lock: InstanceLock | null = null;
/** From the moment a quit has passed `before-quit` until the process ends or a window refuses. */
let ending = false;
let stopping = false;
let lastSignal = 0;
/** Since a later signal: no page can keep the run open any more. */
let insisting = false;
/** The arguments of the run that follows this one. */
let successor: string[] | null = null;

export const app: App = {
  args,
  isPackaged,
  getVersion: () => manifest.version,
  getPath,
  setPath: (_name, path) => setUserData(path),
  on: (event, listener) => appEvents.on(event, listener),
  quit,
  exit: (code) => process.exit(code),
  relaunch: (next = []) => setSuccessor(next),

  requestSingleInstanceLock() {
    lock ??= new InstanceLock(getPath('userData'), (start) => {
      appEvents.emit('second-instance', start.args, start.workingDirectory);
      appEvents.emit(
        'activate',
        openWindows.list().some((window) => window.isVisible()),
      );
    });
    const held = lock.acquire({ args, workingDirectory: process.cwd() });
    // The browser takes longest of all to start, so it does that beside everything else; `whenReady` reports.
    if (held) {
      startEngine().catch(() => {});
      tellLauncher({ opening: true });
    }
    return held;
  },

  whenLaunched: engineLaunched,

  whenReady() {
    if (!ready) {
      for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, quitBySignal);
      ready = Promise.all([startEngine(), openScreen(), openSafeStorage()]).then(() => {});
    }
    return ready;
  },

  setLoginItem(open, startArgs) {
    writeLoginItem(open ? [process.execPath, process.argv[1]!, ...startArgs] : null);
  },

  versions: () => ({ engine: engineVersion, node: process.versions.node, v8: process.versions.v8 }),
};

function quit(): void {
  if (ending) return;
  const event = cancellable();
  appEvents.emit('before-quit', event);
  if (!event.defaultPrevented) void closeAndEnd();
}

async function closeAndEnd(): Promise<void> {
  ending = true;
  // A start that comes from now on waits for this run to end, then opens its own.
  lock?.stopListening();
  for (const window of openWindows.list()) {
    if ((await window.requestClose()) || insisting) continue;
    ending = false;
    lock?.listen();
    setSuccessor(null);
    appEvents.emit('quit-cancelled');
    return;
  }
  await end();
}

async function end(): Promise<void> {
  if (stopping) return;
  stopping = true;
  appEvents.emit('will-quit');
  setTimeout(() => process.exit(), STOP_MS);
  await stopEngine().catch((error) => console.error('[platform] The page engine did not stop', error));
  process.exit();
}

/** A later signal ends a run that a page keeps open. Launchers repeat the terminal's signals at once. */
function quitBySignal(): void {
  const now = performance.now();
  const isLater = lastSignal > 0 && now - lastSignal > REPEATED_MS;
  insisting ||= isLater;
  if (ending && isLater) void end();
  else quit();
  lastSignal = now;
}

openWindows.onAllClosed(() => {
  if (!ending) appEvents.emit('window-all-closed');
});

/** A launcher that watches over this run starts the next one itself; without one, this run's end does. */
function setSuccessor(next: string[] | null): void {
  successor = next;
  tellLauncher({ relaunch: next });
}

function tellLauncher(message: { opening: true } | { relaunch: string[] | null }): void {
  if (process.connected) process.send?.(message);
}

process.on('exit', () => {
  if (!successor || process.connected) return;
  const command = [...process.execArgv, process.argv[1]!, ...successor];
  spawn(process.execPath, command, { detached: true, stdio: 'inherit' }).unref();
});
