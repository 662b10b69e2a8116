import { type ChildProcess, spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type Browser, chromium, type Page } from 'playwright-core';
import { expect, vi } from 'vitest';
import type { Point } from '../../src/shared/geometry';
import { eventually } from '../support/eventually';
import { type Desktop, whenFileEnds } from './desktop';
import { readableCopy } from './ordinaryUser';

const entry = fileURLToPath(new URL('../../out/main/index.js', import.meta.url));

/** Where the browser tells its port, from the folder of the library on. */
const BROWSER_PORT = 'engine/DevToolsActivePort';

const MAIN_PAGE = /\/renderer\/index\.html(?!#\/overlay)/;

interface StartOptions {
  args?: string[];
  env?: Record<string, string>;
  /** The folder it is started in. */
  cwd?: string;
  userData?: string;
}

/** The real application on a test's desktop, as it was built last. */
export class App {
  /** Marks this run's processes, whoever started them. */
  private readonly mark = randomUUID();
  private readonly child: ChildProcess;
  private readonly command: string[];
  private browser: Browser | null = null;
  readonly userData: string;
  /** Its exit code, once it has ended. */
  readonly ended: Promise<number | null>;

  private constructor(
    private readonly desktop: Desktop,
    options: StartOptions,
  ) {
    this.userData = options.userData ?? join(desktop.folder, 'user-data');
    this.command =
      desktop.account.length > 0 ? readableCopy(join(desktop.folder, '.dovra')) : [process.execPath, entry];
    this.child = this.launch(options);
    this.ended = once(this.child, 'exit').then(([code]) => code);
    whenFileEnds(async () => {
      await this.browser?.close();
      this.kill();
    });
  }

  static start(desktop: Desktop, options: StartOptions = {}): App {
    return new App(desktop, options);
  }

  private launch({ args = [], env, cwd = this.desktop.folder }: StartOptions): ChildProcess {
    // Should the test run be cut off, the application ends with it.
    return spawn('setpriv', [...this.desktop.account, '--pdeathsig', 'TERM', ...this.command, ...args], {
      cwd,
      env: {
        ...this.desktop.env,
        VANTORELLE_USER_DATA: this.userData,
        VANTORELLE_DEVTOOLS_PORT: '0',
        VANTORELLE_NO_AUTOSYNC: '1',
        DOVRA_TEST_RUN: this.mark,
        ...env,
      },
      stdio: ['ignore', 'inherit', 'inherit'],
    });
  }

  /** Starts the application once more, as the person might, and answers how that start ended. */
  async startAgain(options: StartOptions): Promise<number | null> {
    const [code] = await once(this.launch(options), 'exit');
    return code;
  }

  /** A second debugger that joins while a window is made can keep its page from loading. */
  private async connect(wanted = MAIN_PAGE): Promise<Browser> {
    // The browser chose the port itself. The path is its own, should another one have the port by now.
    const [port, path] = readFileSync(join(this.userData, BROWSER_PORT), 'utf8').split('\n');
    const pages = (await (await fetch(`http://127.0.0.1:${port}/json`)).json()) as { url: string }[];
    if (!pages.some(({ url }) => wanted.test(url))) throw new Error(`The browser has no page ${wanted}`);
    const browser = await chromium.connectOverCDP(`ws://127.0.0.1:${port}${path}`);
    // It would else let a page go whose window is asked to close, and that is for the core to say.
    for (const context of browser.contexts()) context.on('dialog', () => {});
    return browser;
  }

  /** The page of the main window, ready for the person, also after a restart. */
  async page(): Promise<Page> {
    return vi.waitFor(
      async () => {
        if (!this.browser?.isConnected()) this.browser = await this.connect();
        const pages = this.browser.contexts().flatMap((context) => context.pages());
        const main = pages.find((open) => MAIN_PAGE.test(open.url()));
        if (!main) throw new Error('The main window has no page yet');
        // Just after a restart, this may still be the page of the run before.
        await main.getByRole('navigation').first().waitFor();
        return main;
      },
      { timeout: 45_000, interval: 50 },
    );
  }

  /**
   * Leaves the application to itself until `page` is called again. While a test is connected, every page takes itself
   * for focused and seen, even in a hidden window.
   */
  async disconnect(): Promise<void> {
    await this.browser?.close();
  }

  /** The page of an overlay window, while it is open. */
  overlay(name: string): Page | undefined {
    return this.browser
      ?.contexts()
      .flatMap((context) => context.pages())
      .find((open) => open.url().endsWith(`/overlay/${name}`));
  }

  /** The test's debugger may hear of a page later than the core does, or never: then another one joins. */
  async openedOverlay(name: string): Promise<Page> {
    const find = () => this.overlay(name) ?? Promise.reject(new Error(`No overlay “${name}” is open`));
    try {
      return await eventually(find);
    } catch {
      this.browser = await this.connect(new RegExp(`/overlay/${name}$`));
      return find();
    }
  }

  /** The region picker, once it has the screen and the keyboard: it is drawn before its window shows. */
  async regionPicker(): Promise<Page> {
    const picker = await this.openedOverlay('region');
    await picker.getByText('Drag to choose').waitFor();
    const place = () => this.desktop.xdotool('getwindowfocus', 'getwindowgeometry');
    await expect.poll(place).toMatch(/Position: 0,0 .*1600x1000/s);
    return picker;
  }

  /** Moves the pointer there and answers what it calls the control below, or which window tells it nothing. */
  async labelAt({ x, y }: Point): Promise<string> {
    await this.desktop.xdotool('mousemove', String(x), String(y));
    const page = await this.page();
    const { element, windowAtCursor } = await page.evaluate(() => api.native.probe(0));
    return element?.label || `(nothing in the window "${windowAtCursor?.title}")`;
  }

  /** Asks it to quit, as the end of a session does. */
  async quit(): Promise<void> {
    this.child.kill();
    await this.ended;
  }

  /** Ends only the core, as the system does when memory runs out. */
  killCore(): void {
    this.child.kill('SIGKILL');
  }

  /** Ends all its processes at once, as a crash or a power cut would. */
  kill(): void {
    this.child.kill('SIGKILL');
    for (const pid of this.processes()) {
      try {
        process.kill(pid, 'SIGKILL');
      } catch {
        // It ended by itself meanwhile.
      }
    }
  }

  /** The ids of all its processes that still run. */
  processes(): number[] {
    const belongs = (pid: number) =>
      // The engine's processes write their names over their environment, and sandboxed ones hide it.
      readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(this.userData) ||
      readFileSync(`/proc/${pid}/environ`, 'latin1').includes(this.mark);
    return readdirSync('/proc')
      .map(Number)
      .filter((pid) => {
        try {
          return pid > 0 && belongs(pid);
        } catch {
          return false;
        }
      });
  }
}
