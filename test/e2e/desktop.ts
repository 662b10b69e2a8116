import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { chownSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { afterAll, afterEach, expect } from 'vitest';
import { startSessionBus, startVirtualDisplay } from '../../scripts/lib/session.mjs';
import { elementAt } from '../../src/platform/capture/programs/element';
import { findElements } from '../../src/platform/capture/programs/findElements';
import {
  type DesktopWindow,
  openWindows,
  windowAt,
  windowByHandle,
  windowOf,
} from '../../src/platform/capture/screen/windows';
import { topLevelOf } from '../../src/platform/capture/screen/windowTree';
import { within } from '../../src/platform/capture/within';
import { connectX11 } from '../../src/platform/x11/connection';
import { readCardinals } from '../../src/platform/x11/properties';
import type { Point } from '../../src/shared/geometry';
import { eventually } from '../support/eventually';
import { AS_NOBODY, becomesNobody, NOBODY, sharedBusConfig } from './ordinaryUser';

const run = promisify(execFile);

/** Only programs that hang take so long to answer. */
export const ANSWER_MS = 10_000;

const cleanups: (() => unknown)[] = [];

/** Hooks can only be added while a file is read; this can be called at any time. */
export function whenFileEnds(cleanup: () => unknown): void {
  cleanups.unshift(cleanup);
}

afterAll(async () => {
  for (const cleanup of cleanups) await cleanup();
});

let latest: Desktop | null = null;

afterEach(async ({ task }) => {
  const name = `failed ${task.name.replaceAll('/', ' ')}`;
  if (task.result?.state === 'fail') await latest?.screenshot(name).catch(() => {});
});

const screenshots = fileURLToPath(new URL('../../out/e2e', import.meta.url));

/** Whatever file manager or viewer this machine has would open over the windows of the test. */
function keepOpenersAway(runtime: string): void {
  const services = join(runtime, 'dbus-1/services');
  const name = 'org.freedesktop.FileManager1';
  mkdirSync(services, { recursive: true });
  writeFileSync(join(services, `${name}.service`), `[D-BUS Service]\nName=${name}\nExec=/bin/false\n`);
  mkdirSync(join(runtime, 'bin'));
  writeFileSync(join(runtime, 'bin/xdg-open'), '#!/bin/sh\n', { mode: 0o755 });
  process.env.PATH = `${join(runtime, 'bin')}${delimiter}${process.env.PATH}`;
}

interface MessageBox {
  pid: number;
  text: string;
  buttons: string[];
}

/** A desktop session of its own: display, window manager and message bus. It ends with the test file. */
export class Desktop {
  private constructor(
    readonly env: NodeJS.ProcessEnv,
    /** An empty folder for the files of the test. */
    readonly folder: string,
    /** The options with which `setpriv` starts its programs; empty when they run as the test does. */
    readonly account: string[],
  ) {}

  /** With `ordinaryUser`, its programs have no privileges even when the test runs as root. */
  static async start({ ordinaryUser = false } = {}): Promise<Desktop> {
    const display = await startVirtualDisplay();
    const folder = mkdtempSync(join(tmpdir(), 'dovra-e2e-'));
    // Services of several sessions would share the account's own, and one waits there for the other.
    const runtime = mkdtempSync(join(tmpdir(), 'dovra-session-'));
    process.env.XDG_RUNTIME_DIR = runtime;
    keepOpenersAway(runtime);
    const account = ordinaryUser && becomesNobody() ? AS_NOBODY : [];
    const lent = account.length > 0;
    if (lent) for (const made of [folder, runtime]) chownSync(made, NOBODY, NOBODY);
    const home = lent ? { HOME: folder } : {};
    const config = lent ? sharedBusConfig(runtime) : undefined;
    const bus = await startSessionBus(display.display, { account, config, env: home });
    whenFileEnds(async () => {
      await bus.stop();
      await display.stop();
      // Programs that have just been ended may still write their last files.
      for (const made of [folder, runtime])
        await eventually(() => rmSync(made, { recursive: true, force: true }));
    });
    const env = { DISPLAY: display.display, DBUS_SESSION_BUS_ADDRESS: bus.address };
    // What the test itself does on this desktop finds it the same way.
    Object.assign(process.env, env);
    latest = new Desktop({ ...process.env, ...home }, folder, account);
    return latest;
  }

  /** Moves the pointer, presses keys, finds windows: see the manual page of xdotool. */
  async xdotool(...args: string[]): Promise<string> {
    const { stdout } = await run('xdotool', args, { env: this.env });
    return stdout.trim();
  }

  /** As a hand does it: it rests on what it is about to click, and holds the button for a moment. */
  async click({ x, y }: Point, button = 1): Promise<void> {
    await this.xdotool('mousemove', String(x), String(y), 'sleep', '0.2');
    // A capture asks the same meanwhile, and a busy program answers late.
    const window = await windowAt(await connectX11(), { x, y });
    if (window) await within(ANSWER_MS, elementAt(window, { x, y }), null).catch(() => null);
    const press = ['mousedown', String(button), 'sleep', '0.08', 'mouseup', String(button)];
    await this.xdotool('sleep', '0.4', ...press);
  }

  /** Drags as a hand does: from where it rests, and not at once to the end. */
  async drag(from: Point, to: Point): Promise<void> {
    const between = { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 };
    const move = ({ x, y }: Point, pause: string) => ['mousemove', String(x), String(y), 'sleep', pause];
    const drag = ['mousedown', '1', ...move(between, '0.1'), ...move(to, '0.1'), 'mouseup', '1'];
    await this.xdotool(...move(from, '0.6'), ...drag);
  }

  /** Ends a drag. Its source hears only with later moves that the place accepts, and a hand makes many. */
  async drop(): Promise<void> {
    const moves = ['1', '-1', '1', '-1', '1', '-1'].flatMap((by) => [
      'mousemove_relative',
      '--',
      by,
      '0',
      'sleep',
      '0.2',
    ]);
    await this.xdotool(...moves, 'mouseup', '1');
  }

  async type(text: string): Promise<void> {
    await this.xdotool('type', '--delay', '5', text);
  }

  async press(...keys: string[]): Promise<void> {
    await this.xdotool('key', ...keys);
  }

  /** The title of the window that has the keyboard. */
  async focusedWindow(): Promise<string> {
    const connection = await connectX11();
    const { focus } = await connection.request<{ focus: number }>('GetInputFocus');
    const window = await topLevelOf(connection, focus)
      .then((topLevel) => windowOf(connection, topLevel))
      .catch(() => null);
    return window?.title ?? '';
  }

  /** Keys go to this window from then on. A page is there before its window shows. */
  async waitForFocus(title: string): Promise<void> {
    await eventually(async () => expect(await this.focusedWindow()).toBe(title));
  }

  /** Presses Return, or another key that closes it, in a file dialog that opens in the test's folder. */
  async confirmFileDialog(title: string, key = 'Return'): Promise<void> {
    await this.waitForFocus(title);
    // The dialog ignores keys until it has read the folder, and shows the way to it then.
    const way = () => findElements(basename(this.folder), 'Button', 1, ANSWER_MS);
    await eventually(async () => expect(await way()).toHaveLength(1));
    await this.press(key);
    await eventually(async () => expect(await this.focusedWindow()).not.toBe(title));
  }

  /** Does this to the window with the title: see the manual page of xdotool. */
  toWindow(title: string, ...action: string[]): Promise<void> {
    return this.toWindowThat((window) => window.title === title, ...action);
  }

  /** xdotool could find the window too, but fails when any other one closes meanwhile. */
  private async toWindowThat(fits: (window: DesktopWindow) => boolean, ...action: string[]): Promise<void> {
    const connection = await connectX11();
    const handle = await eventually(async () => {
      // The oldest first, minimised ones too.
      const managed = await readCardinals(connection, connection.root, '_NET_CLIENT_LIST');
      const windows = await Promise.all(managed.map((one) => windowByHandle(connection, one)));
      const window = windows.find((one) => one && fits(one));
      return window?.handle ?? Promise.reject(new Error('The window is not open'));
    });
    const [command = '', ...rest] = action;
    const options = rest.filter((word) => word.startsWith('--'));
    const values = rest.filter((word) => !word.startsWith('--'));
    await this.xdotool(command, ...options, String(handle), ...values);
  }

  /** The titles of the windows that show now. */
  async windows(): Promise<string[]> {
    const open = await openWindows(await connectX11());
    // A menu stands for its window.
    return open.flatMap(({ title, popup }) => (popup ? [] : title || []));
  }

  /** Waits for a message box that says this, and presses the button. */
  async answer(text: string, button: string): Promise<void> {
    const box = await eventually(() => {
      const found = this.messageBoxes().find((open) => open.text.includes(text));
      if (!found) throw new Error(`No message box says “${text}”`);
      return found;
    });
    const place = box.buttons.indexOf(button);
    if (place < 0) throw new Error(`“${button}” is not one of ${box.buttons.join(', ')}`);
    await this.toWindowThat(({ pid }) => pid === box.pid, 'windowactivate', '--sync');
    await this.press(...Array(place).fill('Tab'), 'Return');
  }

  messageBoxes(): MessageBox[] {
    return readdirSync('/proc').flatMap((pid) => {
      try {
        const [program, ...args] = readFileSync(`/proc/${pid}/cmdline`, 'utf8').split('\0');
        const env = readFileSync(`/proc/${pid}/environ`, 'utf8').split('\0');
        if (program !== 'yad' || !env.includes(`DISPLAY=${this.env.DISPLAY}`)) return [];
        const values = (name: string) =>
          args.filter((arg) => arg.startsWith(`--${name}=`)).map((arg) => arg.slice(name.length + 3));
        const text = values('text')
          .join()
          .replace(/<[^>]+>/g, '')
          .replace(/\s+/g, ' ')
          .trim();
        const buttons = values('button').map((value) => value.replace(/:\d+$/, ''));
        // The tray icon is shown by the same program.
        return buttons.length > 0 ? [{ pid: Number(pid), text, buttons }] : [];
      } catch {
        return [];
      }
    });
  }

  /** Keeps a picture of the whole screen in out/e2e, for a person to look at, and returns its path. */
  async screenshot(name: string): Promise<string> {
    mkdirSync(screenshots, { recursive: true });
    const path = join(screenshots, `${name}.png`);
    await run('import', ['-window', 'root', path], { env: this.env });
    return path;
  }

  /** Starts another program, which ends with the test file at the latest. */
  program(command: string, ...args: string[]): ChildProcess {
    const child = spawn('setpriv', [...this.account, command, ...args], { env: this.env, stdio: 'ignore' });
    whenFileEnds(() => child.kill());
    return child;
  }
}
