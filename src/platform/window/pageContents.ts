// One page of Chromium, driven through the DevTools protocol's Page and Runtime domains.
import { realpathSync } from 'node:fs';
import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { appEvents } from '../appEvents';
import { SCOPE, type UnloadAnswer } from '../bridge/messages';
import { PageChannel } from '../bridge/pageChannel';
import { cancellable } from '../cancellable';
import { Emitter } from '../emitter';
import type { Session } from '../engine/connection';
import { fromServed, toServed } from '../engine/pageOrigin';
import { BLANK_PAGE } from '../engine/profile';
import { captureSourceFor } from '../session';
import type {
  Caller,
  DipPoint,
  NavigationEvent,
  PagePreferences,
  PrintOptions,
  WebContents,
  WebContentsEvents,
  WindowOptions,
} from '../types';
import { chooseSource, endCapture } from './chosenSource';
import { addContents, removeContents } from './contentsList';
import { DocumentLoads } from './documentLoads';
import { Mailbox } from './mailbox';
import { dressPage, permitPage, preparePage } from './pageSetup';
import { coverPicker, uncoverPicker } from './pickerCover';
import { printPage } from './printPage';

interface Events extends WebContentsEvents {
  'first-paint': [];
  /** The engine has closed the page and its window. */
  'window-closed': [];
  /** The person pressed the frame's close button. */
  'close-pressed': [];
  /** The page refused to be left. */
  stayed: [];
  /** The page moves its window: null at the start, then how far it has come since. */
  drag: [by: DipPoint | null];
}

/** How long a page that does not react can hold up the closing of its window. One that packs a large file is only busy. */
const HUNG_PAGE_MS = 15_000;

interface Waiting {
  resolve(session: Session): void;
  reject(error: Error): void;
}

interface Frame {
  url: string;
  isTop: boolean;
}

const withoutHash = (url: string) => url.replace(/#.*$/s, '');
const gone = () => new Error('The window was closed');

let lastId = 0;

/** The page of one window. It outlives the engine: after a restart it is attached anew. */
export class PageContents extends Emitter<Events> implements WebContents {
  readonly id = ++lastId;
  /** The folders whose files the page may load. */
  readonly folders: string[] = [];
  private session: Session | null = null;
  private destroyed = false;
  private readonly waiting = new Set<Waiting>();
  /** Until then no document may come in: it would have neither bridge nor guards. */
  prepared: Promise<void> = Promise.resolve();
  private readonly frames = new Map<string, Frame>();
  private readonly channels = new Map<number, { frameId: string; channel: PageChannel }>();
  private mainFrame = '';
  /** What the core loaded. It stands in when the engine, rarely, does not announce a page's first document. */
  private loadedFrame: Frame | null = null;
  /** Where the core sent the page; it leaves that document only when the core says so. */
  private url = '';
  private readonly loads = new DocumentLoads();
  private openHandler: (url: string) => void = () => {};
  private colorScheme: 'light' | 'dark' | null = null;
  /** What documents said when they were asked whether they may be left, and who waits for that. */
  private readonly unloadAnswers = new Mailbox<UnloadAnswer>();
  /** The browser is about to load the document again, as its own keys make it do. */
  private reloading = false;
  /** The X window that shows the page. */
  xWindow = 0;

  constructor(private readonly preferences: PagePreferences) {
    super();
    addContents(this);
    appEvents.emit('web-contents-created', this);
  }

  getURL(): string {
    return this.url;
  }

  isDestroyed(): boolean {
    return this.destroyed;
  }

  /** Pages that are loading do not hear it, as nobody listens there yet. */
  send(channel: string, payload?: unknown): void {
    for (const { frameId, channel: bridge } of this.channels.values())
      if (frameId === this.mainFrame) bridge.sendEvent(channel, payload);
  }

  ignoreInput(ignore: boolean): void {
    this.session?.tell('Input.setIgnoreInputEvents', { ignore });
  }

  async setHash(hash: string): Promise<void> {
    await this.navigate(`${withoutHash(this.url)}#${hash}`);
  }

  async printToPDF(options: PrintOptions): Promise<Uint8Array> {
    return printPage(await this.whenAttached(), options);
  }

  setWindowOpenHandler(handler: (url: string) => void): void {
    this.openHandler = handler;
  }

  /** Resolves when the page has loaded. */
  async navigate(url: string): Promise<void> {
    if (url.startsWith('file:')) this.folders[0] = dirname(realpathSync(fileURLToPath(url)));
    this.url = url;
    const session = await this.whenAttached();
    const hasScripts = this.preferences.javascript !== false;
    if (hasScripts) permitPage(session, this, url);
    await this.setLeaving(true);
    // The document's first calls can overtake the engine's answer.
    this.loadedFrame = { url, isTop: true };
    const { loaderId, errorText } = await session.send('Page.navigate', {
      url: hasScripts ? toServed(url) : url,
    });
    void this.setLeaving(false);
    if (errorText) throw new Error(`${url} did not load: ${errorText}`);
    // Without a document of its own, only the fragment has changed.
    if (!loaderId) return;
    await this.loads.loaded(loaderId);
  }

  /** Null follows the system. */
  setColorScheme(scheme: 'light' | 'dark' | null): void {
    this.colorScheme = scheme;
    this.session?.tell('Emulation.setEmulatedMedia', {
      features: [{ name: 'prefers-color-scheme', value: scheme ?? '' }],
    });
  }

  /** `close` closes the window as its frame's button does. Answers false when the page refuses. */
  async closeBy(close: () => void): Promise<boolean> {
    const closed = new Promise<boolean>((resolve) => {
      this.once('window-closed', () => resolve(true));
      this.once('stayed', () => resolve(false));
      setTimeout(() => resolve(true), HUNG_PAGE_MS);
    });
    void this.setLeaving(true).then(close);
    return closed;
  }

  attach(session: Session, targetId: string, options: WindowOptions): void {
    this.mainFrame = targetId;
    this.frames.clear();
    this.loadedFrame = null;
    this.dropChannels();
    this.listen(session);
    this.prepared = preparePage(session, this.preferences).catch(() => {});
    dressPage(session, options);
    this.session = session;
    if (this.colorScheme) this.setColorScheme(this.colorScheme);
    for (const { resolve } of this.waiting) resolve(session);
    this.waiting.clear();
  }

  /** The engine died with the page. */
  detach(): void {
    this.session = null;
    this.loads.fail(new Error('The page engine ended'));
    this.emit('page-gone', 'crash');
  }

  destroy(): void {
    if (this.destroyed) return;
    this.destroyed = true;
    removeContents(this);
    this.dropChannels();
    this.session?.detach();
    this.session = null;
    for (const { reject } of this.waiting) reject(gone());
    this.waiting.clear();
    this.loads.fail(gone());
    this.emit('page-gone', 'closed');
  }

  hasFrame(frameId: string): boolean {
    return frameId === this.mainFrame || this.frames.has(frameId);
  }

  isMainFrame(frameId: string): boolean {
    return frameId === this.mainFrame;
  }

  /** Answers for a document that is about to replace the page's own. */
  mayLoad(url: string, redirected: boolean): boolean {
    if (withoutHash(url) === withoutHash(this.url)) return true;
    return this.mayLeaveFor(redirected ? 'will-redirect' : 'will-navigate', url);
  }

  isOwnServer(url: URL): boolean {
    return (
      url.protocol.startsWith('http') && URL.canParse(this.url) && new URL(this.url).origin === url.origin
    );
  }

  private mayLeaveFor(event: 'will-navigate' | 'will-redirect', url: string): boolean {
    const navigation: NavigationEvent = cancellable({ url });
    this.emit(event, navigation);
    return !navigation.defaultPrevented;
  }

  private whenAttached(): Promise<Session> {
    if (this.destroyed) return Promise.reject(gone());
    if (this.session) return Promise.resolve(this.session);
    return new Promise((resolve, reject) => this.waiting.add({ resolve, reject }));
  }

  private async setLeaving(leaving: boolean): Promise<void> {
    const told = [...this.channels.values()].map(({ channel }) => channel.setLeaving(leaving));
    await Promise.allSettled(told);
  }

  private async answerUnload(session: Session): Promise<void> {
    const { leaving, refused } = await this.unloadAnswers.take();
    const { reloading } = this;
    // The engine hears no further request to close until this one is settled.
    await session.send('Page.handleJavaScriptDialog', { accept: leaving && !refused }).catch(() => {});
    if (!leaving && reloading) void this.setLeaving(true).then(() => session.tell('Page.reload'));
    else if (!leaving) this.emit('close-pressed');
    else if (refused) this.emit('stayed');
  }

  private listen(session: Session): void {
    session.on('closed', () => this.emit('window-closed'));
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload') void this.answerUnload(session);
      else session.tell('Page.handleJavaScriptDialog', { accept: true });
    });
    session.on('Page.frameAttached', ({ frameId }) => this.frames.set(frameId, { url: '', isTop: false }));
    session.on('Page.frameDetached', ({ frameId }) => this.frames.delete(frameId));
    session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      if (frameId === this.mainFrame) this.reloading = navigationType.startsWith('reload');
    });
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === this.mainFrame) this.reloading = false;
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      const isTop = !frame.parentId;
      // The blank page that the window began with must not pass for a first document that goes unannounced.
      if (isTop && !this.frames.has(frame.id) && frame.url.endsWith(`/${BLANK_PAGE}`)) return;
      if (isTop) {
        this.unloadAnswers.empty();
        this.reloading = false;
      }
      if (isTop && this.frames.has(frame.id)) this.emit('page-gone', 'reload');
      this.frames.set(frame.id, { url: fromServed(frame.url) + (frame.urlFragment ?? ''), isTop });
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      const isTop = frameId === this.mainFrame;
      this.frames.set(frameId, { url: fromServed(url), isTop });
      // A script can put any path into its address, and the next load would open that folder to it.
      if (isTop) this.url = withoutHash(this.url) + new URL(url).hash;
    });
    session.on('Page.lifecycleEvent', ({ frameId, loaderId, name }) => {
      if (frameId !== this.mainFrame) return;
      if (name === 'load') this.loads.finish(loaderId);
      if (name === 'firstContentfulPaint') this.emit('first-paint');
    });
    session.on('Runtime.executionContextCreated', ({ context }) => this.openChannel(session, context));
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) =>
      this.closeChannel(executionContextId),
    );
    session.on('Runtime.executionContextsCleared', () => this.dropChannels());
    session.on('Runtime.bindingCalled', ({ executionContextId, payload }) =>
      this.channels.get(executionContextId)?.channel.receive(payload),
    );
    session.on('Inspector.targetCrashed', () => {
      this.emit('page-gone', 'crash');
      session.tell('Page.reload');
    });
  }

  private openChannel(
    session: Session,
    context: { id: number; name: string; auxData: { frameId: string } },
  ): void {
    if (context.name !== SCOPE) return;
    const { frameId } = context.auxData;
    const caller = (): Caller => ({
      sender: this,
      frame: this.frames.get(frameId) ?? (this.isMainFrame(frameId) ? this.loadedFrame : null),
    });
    const channel = new PageChannel(session, context.id, caller, {
      open: (url) => this.openHandler(fromServed(url)),
      navigate: (address) => {
        const url = fromServed(address);
        if (this.mayLeaveFor('will-navigate', url)) this.navigate(url).catch(() => {});
      },
      capture: async (caller) => {
        const source = captureSourceFor(caller);
        if (!source) return null;
        const kind = await chooseSource(this, source.sourceId);
        if (this.xWindow) await coverPicker(this.xWindow);
        // The engine lets pages capture only in answer to the person's hand.
        await session.send('Runtime.evaluate', { expression: '0', userGesture: true });
        return kind;
      },
      captured: uncoverPicker,
      captureEnded: () => endCapture(this),
      unload: (answer) => this.unloadAnswers.put(answer),
      drag: (by) => this.emit('drag', by),
    });
    this.channels.set(context.id, { frameId, channel });
    // Only pages that the person has touched are asked before they close.
    session.tell('Runtime.evaluate', { expression: '0', contextId: context.id, userGesture: true });
  }

  private closeChannel(contextId: number): void {
    this.channels.get(contextId)?.channel.close();
    this.channels.delete(contextId);
  }

  private dropChannels(): void {
    endCapture(this);
    for (const contextId of [...this.channels.keys()]) this.closeChannel(contextId);
  }
}
