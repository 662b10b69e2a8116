import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { appEvents } from '../appEvents';
import { Emitter } from '../emitter';
import { getPath, isPackaged, manifest } from '../paths';
import { WindowCatcher } from '../window/windowCatcher';
import { openWindowServer, type WindowServer } from '../window/xWindow';
import { browserArguments } from './browserArguments';
import { BrowserProcess } from './browserProcess';
import type { Session } from './connection';
import { findBrowser } from './findBrowser';
import { PageFinder } from './pageFinder';
import { BLANK_PAGE, prepareProfile } from './profile';
import { interceptRequests } from './requests';

/** Odd on purpose: the catcher tells the engine's new windows from others by it. */
const NEW_WINDOW = { width: 1019, height: 743 };
const STOP_MS = 3000;
/** An engine that dies more often than this will not live the next time either. */
const DEATHS = { most: 3, within: 60_000 };

/** A page of the engine, and the window that shows it unless it is only printed. */
export interface EnginePage {
  targetId: string;
  session: Session;
  window: number | null;
}

interface Engine {
  browser: BrowserProcess;
  server: WindowServer;
  catcher: WindowCatcher;
  pages: PageFinder;
  blankPage: string;
}

export const engineEvents = new Emitter<{ gone: []; restarted: []; 'given-up': [] }>();

let running: Promise<Engine> | null = null;
let stopping = false;

export async function startEngine(): Promise<void> {
  running ??= launch();
  await running;
}

/** Resolves once the browser is gone. */
export async function stopEngine(): Promise<void> {
  stopping = true;
  const engine = await running?.catch(() => null);
  running = null;
  if (!engine) return;
  const last = setTimeout(() => engine.browser.kill(), STOP_MS);
  engine.browser.connection.browser.tell('Browser.close');
  await engine.browser.ended;
  clearTimeout(last);
  await engine.catcher.stop();
}

export async function currentEngine(): Promise<Engine> {
  if (!running) throw new Error('The page engine is not running');
  return running;
}

async function launch(): Promise<Engine> {
  stopping = false;
  const profile = join(getPath('userData'), 'engine');
  mkdirSync(profile, { recursive: true, mode: 0o700 });
  const catcher = new WindowCatcher(NEW_WINDOW);
  const [server] = await Promise.all([openWindowServer(), prepareProfile(profile)]);
  const debuggingPort = isPackaged ? undefined : process.env.VANTORELLE_DEVTOOLS_PORT;
  const args = browserArguments({
    profile,
    windowClass: manifest.productName,
    windowSize: NEW_WINDOW,
    scaleFactor: server.scaleFactor,
    debuggingPort,
  });
  const blankPage = pathToFileURL(join(profile, BLANK_PAGE)).href;
  const browser = new BrowserProcess(findBrowser(), args, `${blankPage}#${++lastPage}`);
  catcher.follow(browser.pid);
  browser.ended.then((reason) => {
    if (!stopping)
      restart(reason).catch((error) => {
        console.error('[platform] The page engine does not start', error);
        engineEvents.emit('given-up');
      });
  });
  const { browser: session } = browser.connection;
  interceptRequests(session);
  const pages = new PageFinder(session, blankPage, !debuggingPort);
  await Promise.all([
    session.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
    session.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
  ]);
  firstPageWaits = true;
  return { browser, server, catcher, pages, blankPage };
}

let deaths: number[] = [];

/** The browser has died: it comes back, and the windows with it. */
async function restart(reason: string): Promise<void> {
  const dead = await running?.catch(() => null);
  console.error(`[platform] The page engine ended (${reason})`);
  engineEvents.emit('gone');
  appEvents.emit('engine-gone', reason);
  await dead?.catcher.stop();
  deaths = [...deaths.filter((at) => at > Date.now() - DEATHS.within), Date.now()];
  if (deaths.length > DEATHS.most) {
    engineEvents.emit('given-up');
    return;
  }
  running = launch();
  await running;
  engineEvents.emit('restarted');
}

let lastPage = 0;
/** The window that the engine opens as it starts serves the first that is asked for. */
let firstPageWaits = false;
let opening: Promise<unknown> = Promise.resolve();

/** Pages open one after the other, so that each finds its own window. */
export function openPage(): Promise<EnginePage> {
  const page = opening.then(openNextPage);
  opening = page.catch(() => {});
  return page;
}

async function openNextPage(): Promise<EnginePage> {
  const { browser, catcher, pages, blankPage } = await currentEngine();
  if (!firstPageWaits) {
    catcher.forgetCaught();
    browser.openWindow(`${blankPage}#${++lastPage}`);
  }
  firstPageWaits = false;
  const [targetId, window] = await Promise.all([pages.find(`${blankPage}#${lastPage}`), catcher.next()]);
  return { targetId, window, session: await attach(browser, targetId) };
}

/** A page without any window. */
export async function openHiddenPage(): Promise<EnginePage> {
  const { browser } = await currentEngine();
  const { targetId } = await browser.connection.browser.send('Target.createTarget', {
    url: 'about:blank',
    hidden: true,
  });
  return { targetId, window: null, session: await attach(browser, targetId) };
}

async function attach({ connection }: BrowserProcess, targetId: string): Promise<Session> {
  const { sessionId } = await connection.browser.send('Target.attachToTarget', { targetId, flatten: true });
  return connection.session(sessionId);
}
