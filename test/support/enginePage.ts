import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { ipcMain } from '../../src/platform/bridge/ipcMain';
import { startEngine, stopEngine } from '../../src/platform/engine';
import type { Session } from '../../src/platform/engine/connection';
import { setUserData } from '../../src/platform/paths';
import type { WindowOptions } from '../../src/platform/types';
import { BrowserWindow } from '../../src/platform/window/browserWindow';
import { Desktop, whenFileEnds } from '../e2e/desktop';

const preload = `
bridgeHost.expose('core', {
  invoke: (channel, ...args) => bridgeHost.invoke(channel, args),
  send: (channel, ...args) => bridgeHost.send(channel, args),
  on(channel, listener) {
    if (!channel) throw new Error('Which channel?');
    return bridgeHost.on(channel, listener);
  },
  pathForFile: (file) => bridgeHost.pathForFile(file),
});`;

const html = `<!doctype html><meta charset="utf-8"><title>Test page</title><p>Ready</p><script>
core.on('run', async ({ id, code, args }) => {
  try { core.send('ran', id, await (0, eval)(code)(...args)); }
  catch (error) { core.send('ran', id, undefined, String(error)); }
});
core.send('loaded', location.hash);
</script>`;

declare global {
  /** What a test's page can ask of the core. */
  var core: {
    invoke(channel: string, ...args: unknown[]): Promise<unknown>;
    send(channel: string, ...args: unknown[]): void;
    on(channel: string, listener: (payload: unknown) => void): () => void;
    pathForFile(file: File): Promise<string>;
  };
}

const running = new Map<number, (result: unknown, error?: string) => void>();
let lastRun = 0;

/** The page engine on a desktop of its own, until the test file ends. */
export async function startPageEngine(): Promise<Desktop> {
  const desktop = await Desktop.start();
  setUserData(join(desktop.folder, 'user-data'));
  ipcMain.on('ran', (_, id, result, error) => running.get(id)?.(result, error));
  await startEngine();
  whenFileEnds(stopEngine);
  return desktop;
}

/** A window whose page runs functions of the test. */
export class EnginePage {
  private constructor(readonly window: BrowserWindow) {}

  static async open(desktop: Desktop, options: WindowOptions = {}): Promise<EnginePage> {
    const folder = join(desktop.folder, 'pages');
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, 'preload.js'), preload);
    writeFileSync(join(folder, 'index.html'), html);
    const page = { preload: join(folder, 'preload.js'), ...options.page };
    const window = new BrowserWindow({ width: 600, height: 400, ...options, page });
    await window.loadFile(join(folder, 'index.html'), { hash: '/start' });
    return new EnginePage(window);
  }

  /** The function gets its arguments and nothing else of the test. */
  run<A extends unknown[], R>(work: (...args: A) => R, ...args: A): Promise<Awaited<R>> {
    return new Promise((resolve, reject) => {
      const id = ++lastRun;
      running.set(id, (result, error) => {
        running.delete(id);
        if (error) reject(new Error(error));
        else resolve(result as Awaited<R>);
      });
      this.window.webContents.send('run', { id, code: `(${work})`, args });
    });
  }

  /** Chooses a file in the page's file field. */
  async choose(path: string): Promise<void> {
    const { session } = this.window.webContents as unknown as { session: Session };
    const expression = 'document.querySelector("input[type=file]")';
    const { result } = await session.send('Runtime.evaluate', { expression });
    await session.send('DOM.setFileInputFiles', { files: [path], objectId: result.objectId });
  }
}
