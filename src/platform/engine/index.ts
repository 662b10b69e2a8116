// Starts and stops Chromium, the page engine, and drives it through the DevTools protocol.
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
import { BLANK_PAGE, keepNoMetrics, prepareProfile } from './profile';
import { interceptRequests } from './requests';

/** Odd on purpose: the catcher tells the engine's new windows from others by it. */
const NEW_WINDOW = { width: 1019, height: 743 };
const STOP_MS = 3000;
/** After a window has opened, when it and the core have settled. */
const LEISURE_MS = 1000;
const LAUNCH_TRIES = 3;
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
  profile: string;
  blankPage: string;
}

export const engineEvents = new Emitter<{
  launched: [];
  gone: [];
  restarted: [];
}>();

/** The browser is on its way, and needs this thread no more until it answers. */
const launched = new Promise<void>((resolve) => engineEvents.once('launched', resolve));
export const engineLaunched = (): Promise<void> => Promise.race([launched, startEngine().catch(() => {})]);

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
  const program = findBrowser();
  for (let tries = 1; ; tries++) {
    const catcher = new WindowCatcher(NEW_WINDOW);
    try {
      return await launchBrowser(program, profile, catcher);
    } catch (error) {
      await catcher.stop();
      // A browser that was left behind can take the place of the new one until it has ended.
      if (tries === LAUNCH_TRIES) throw error;
    }
  }
}

async function launchBrowser(program: string, profile: string, catcher: WindowCatcher): Promise<Engine> {
  const [server] = await Promise.all([openWindowServer(), prepareProfile(profile)]);
  const debuggingPort = isPackaged ? undefined : process.env.VANTORELLE_DEVTOOLS_PORT;
  const args = browserArguments({
    profile,
    windowClass: manifest.productName,
    windowSize: NEW_WINDOW,
    scaleFactor: server.scaleFactor,
    localServer: !isPackaged && !!process.env.VANTORELLE_PAGE_SERVER,
    debuggingPort,
    microphoneFile: isPackaged ? undefined : process.env.VANTORELLE_MICROPHONE_FILE,
  });
  const blankPage = pathToFileURL(join(profile, BLANK_PAGE)).href;
  const firstPage = `${blankPage}#${++lastPage}`;
  const browser = new BrowserProcess(program, args, firstPage);
  catcher.follow(browser.pid, server.scaleFactor);
  engineEvents.emit('launched');
  const { browser: session } = browser.connection;
  interceptRequests(session, blankPage);
  const pages = new PageFinder(session, blankPage, !debuggingPort);
  const [{ product }] = await Promise.all([
    session.send('Browser.getVersion'),
    session.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
    session.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
  ]).catch(async (error) => {
    const reason = (await browser.abandon()) || `${error.message} (${await browser.ended})`;
    throw new Error(`The browser ${program} did not start: ${reason}`);
  });
  engineVersion = product.replace(/^.*\//, '');
  const engine = { browser, server, catcher, pages, profile, blankPage };
  spare = findBlankPage(engine, firstPage);
  browser.ended.then((reason) => {
    if (!stopping)
      restart(engine, reason).catch((error) => {
        console.error('[platform] The page engine does not start', error);
        appEvents.emit('engine-lost');
      });
  });
  return engine;
}

let deaths: number[] = [];

/** The browser has died: it comes back, and the windows with it. */
async function restart(dead: Engine, reason: string): Promise<void> {
  // Whoever asks for a page from now on waits for the next engine.
  running = relaunch(dead);
  spare = null;
  opening = Promise.resolve();
  console.error(`[platform] The page engine ended (${reason})`);
  engineEvents.emit('gone');
  await running;
  engineEvents.emit('restarted');
}

async function relaunch(dead: Engine): Promise<Engine> {
  await dead.catcher.stop();
  deaths = [...deaths.filter((at) => at > Date.now() - DEATHS.within), Date.now()];
  if (deaths.length > DEATHS.most) throw new Error('The page engine ended too often');
  return launch();
}

let lastPage = 0;
/** A blank page that waits for the next window: the engine opens one as it starts, later ones follow at leisure. */
let spare: Promise<EnginePage> | null = null;

/** With `moreFollow`, the next window's page opens at once, while this one is in use. */
export async function openPage({ moreFollow }: { moreFollow: boolean }): Promise<EnginePage> {
  const engine = await currentEngine();
  const page = spare ?? openBlankPage(engine);
  spare = null;
  page.then(
    () => setTimeout(() => prepareSpare().catch(() => {}), moreFollow ? 0 : LEISURE_MS).unref(),
    () => {},
  );
  return page;
}

async function prepareSpare(): Promise<void> {
  const engine = await currentEngine();
  if (spare || stopping) return;
  const page = openBlankPage(engine);
  spare = page;
  page.catch(() => {
    if (spare === page) spare = null;
  });
}

let opening: Promise<unknown> = Promise.resolve();

/** Pages open one after the other, so that each finds its own window. */
function openBlankPage(engine: Engine): Promise<EnginePage> {
  const page = opening.then(() => {
    const url = `${engine.blankPage}#${++lastPage}`;
    engine.catcher.forgetCaught();
    keepNoMetrics(engine.profile);
    engine.browser.openWindow(url);
    return findBlankPage(engine, url);
  });
  opening = page.catch(() => {});
  return page;
}

async function findBlankPage({ browser, pages, catcher }: Engine, url: string): Promise<EnginePage> {
  const [{ targetId, sessionId }, window] = await Promise.all([pages.find(url), catcher.next()]);
  return { targetId, window, session: browser.connection.session(sessionId) };
}
