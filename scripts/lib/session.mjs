// What a desktop session gives a program: a display with a window manager, and a message bus.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { createInterface } from 'node:readline';

const PATIENCE_MS = 10_000;

/**
 * Starts a program that ends with this process, however this process ends, and waits until it has written
 * its first line to the pipe `fd`.
 */
async function startService(command, args, { fd = 1, env = process.env, account = [] } = {}) {
  const stdio = ['ignore', 'ignore', 'ignore', 'ignore'];
  stdio[fd] = 'pipe';
  // Detached, so that Ctrl+C in a terminal leaves the display to the programs that still end.
  const options = { stdio, env, detached: true };
  const child = spawn('setpriv', [...account, '--pdeathsig', 'TERM', command, ...args], options);
  const pipe = child.stdio[fd];
  const line = await Promise.race([
    once(createInterface(pipe), 'line').then(([text]) => text),
    once(child, 'error').then(([error]) => Promise.reject(error)),
    once(child, 'exit').then(() => Promise.reject(new Error(`${command} ended as soon as it was started`))),
  ]);
  pipe.resume();
  pipe.unref();
  child.unref();
  const stop = async () => {
    if (child.exitCode !== null || child.signalCode !== null) return;
    child.ref();
    child.kill();
    // One that does not end when it is asked to would hold up everybody who waits for it.
    const insist = setTimeout(() => child.kill('SIGKILL'), PATIENCE_MS);
    await once(child, 'exit');
    clearTimeout(insist);
  };
  return { line, stop };
}

/** A display of its own that nobody sees, with a window manager. Answers its name, such as ":5". */
export async function startVirtualDisplay({ width = 1600, height = 1000 } = {}) {
  const server = await startService(
    'Xvfb',
    ['-displayfd', '3', '-screen', '0', `${width}x${height}x24`, '-nolisten', 'tcp', '-noreset'],
    { fd: 3 },
  );
  const display = `:${server.line.trim()}`;
  const env = { ...process.env, DISPLAY: display };
  const manager = await startService('openbox', ['--sm-disable', '--startup', 'echo ready'], { env });
  return {
    display,
    stop: async () => {
      await manager.stop();
      await server.stop();
    },
  };
}

/**
 * A session bus; answers its address. The services it starts show their windows on the display. `account` holds
 * options of `setpriv`, `config` the path of another configuration.
 */
export async function startSessionBus(display = process.env.DISPLAY, { account, config, env: given } = {}) {
  const env = { ...process.env, ...given, DISPLAY: display };
  const args = [config ? `--config-file=${config}` : '--session', '--nofork', '--print-address=1'];
  const bus = await startService('dbus-daemon', args, { env, account });
  return { address: bus.line.trim(), stop: bus.stop };
}

/**
 * Makes sure that this process has a display and a session bus, with ones of its own where the system gives
 * none. Answers whether the system gave both.
 */
export async function joinSession() {
  const { env } = process;
  const given = `${env.XDG_RUNTIME_DIR}/bus`;
  if (!env.DBUS_SESSION_BUS_ADDRESS && existsSync(given)) env.DBUS_SESSION_BUS_ADDRESS = `unix:path=${given}`;
  if (env.DISPLAY && env.DBUS_SESSION_BUS_ADDRESS) return true;
  if (!env.DISPLAY) env.DISPLAY = (await startVirtualDisplay()).display;
  // The services of a bus show their windows on the display it was started with.
  env.DBUS_SESSION_BUS_ADDRESS = (await startSessionBus()).address;
  return false;
}
