import { spawn } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { chromium, type Page } from 'playwright-core';
import { removeProfile } from './removeProfile';

/** Different for every process: benchmarks of other copies of the project may run on this machine. */
const PORT = 20_000 + (process.pid % 30_000);

export interface RunningApp {
  /** The main window's page. */
  page: Page;
  /** Of the core's process. */
  pid: number;
  stop: () => Promise<void>;
}

/** The built application on the display of this process. Its library is empty unless `prepare` fills the folder. */
export async function startApp(prepare?: (userData: string) => void): Promise<RunningApp> {
  const userData = mkdtempSync(join(tmpdir(), 'dovra-bench-'));
  prepare?.(userData);
  const child = spawn(process.execPath, ['out/main/index.js'], {
    env: {
      ...process.env,
      VANTORELLE_USER_DATA: userData,
      VANTORELLE_DEVTOOLS_PORT: String(PORT),
      VANTORELLE_NO_AUTOSYNC: '1',
    },
    stdio: 'inherit',
  });
  const ended = new Promise((resolve) => child.once('exit', resolve));
  const page = await mainPage();
  const stop = async () => {
    child.kill();
    await ended;
    await removeProfile(userData);
  };
  return { page, pid: child.pid!, stop };
}

async function mainPage(): Promise<Page> {
  for (;;) {
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${PORT}`).catch(() => null);
    const pages = browser?.contexts().flatMap((context) => context.pages()) ?? [];
    const page = pages.find((open) => open.url().includes('/renderer/index.html'));
    if (page) {
      await page.getByRole('navigation').first().waitFor();
      return page;
    }
    await browser?.close();
    await setTimeout(50);
  }
}
