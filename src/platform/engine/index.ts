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
/** After a window has opened, when it and the core have settled. */
const LEISURE_MS = 1000;
/** An engine that dies more often than this will not live the next time either. */
const DEATHS = { most: 3, within: 60_000 };

/** A page of the engine, and its X window, which waits off the screen. */
export interface EnginePage {
  targetId: string;
  session: Session;
  window: number;
}

interface Engine {
  browser: BrowserProcess;
  server: WindowServer;
  catcher: WindowCatcher;
  pages: PageFinder;
  blankPage: string;
}

export const engineEvents = new Emitter<{ gone: []; restarted: []; 'given-up': [] }>();

/** Empty until the engine runs. */
export let engineVersion = '';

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
  const [{ product }] = await Promise.all([
    session.send('Browser.getVersion'),
    session.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
    session.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
  ]);
  engineVersion = product.replace(/^.*\//, '');
  const engine = { browser, server, catcher, pages, blankPage };
  opening = Promise.resolve();
  spare = openBlankPage(engine, false);
  return engine;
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
/** A blank page that waits for the next window: the engine opens one as it starts, later ones follow at leisure. */
let spare: Promise<EnginePage> | null = null;

export function openPage(): Promise<EnginePage> {
  const page = spare ?? currentEngine().then((engine) => openBlankPage(engine, true));
  spare = null;
  page.then(
    () => setTimeout(prepareSpare, LEISURE_MS).unref(),
    () => {},
  );
  return page;
}

function prepareSpare(): void {
  if (spare || stopping) return;
  const page = currentEngine().then((engine) => openBlankPage(engine, true));
  spare = page;
  page.catch(() => {
    if (spare === page) spare = null;
  });
}

let opening: Promise<unknown> = Promise.resolve();

/** Pages open one after the other, so that each finds its own window. */
function openBlankPage(engine: Engine, ask: boolean): Promise<EnginePage> {
  const page = opening.then(async () => {
    const { browser, catcher, pages, blankPage } = engine;
    if (ask) {
      catcher.forgetCaught();
      browser.openWindow(`${blankPage}#${++lastPage}`);
    }
    const [targetId, window] = await Promise.all([pages.find(`${blankPage}#${lastPage}`), catcher.next()]);
    return { targetId, window, session: await attach(browser, targetId) };
  });
  opening = page.catch(() => {});
  return page;
}

async function attach({ connection }: BrowserProcess, targetId: string): Promise<Session> {
  const { sessionId } = await connection.browser.send('Target.attachToTarget', { targetId, flatten: true });
  return connection.session(sessionId);
}
