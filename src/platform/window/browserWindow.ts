import { pathToFileURL } from 'node:url';
import { cancellable } from '../cancellable';
import { Emitter } from '../emitter';
import { currentEngine, type EnginePage, engineEvents, openPage } from '../engine';
import { openWindows } from '../openWindows';
import type { AppWindow, DipPoint, DipRect, WindowBackdrop, WindowEvents, WindowOptions } from '../types';
import { PageContents } from './pageContents';
import { XWindow } from './xWindow';

const DEFAULT_SIZE = { width: 800, height: 600 };
/** A page that paints nothing but its background never reports a first paint. */
const BARE_PAGE_MS = 150;

let lastId = 0;
const windows = new Set<BrowserWindow>();

export class BrowserWindow extends Emitter<WindowEvents> implements AppWindow {
  static getAllWindows = (): AppWindow[] => [...windows];
  static getFocusedWindow = (): AppWindow | null => [...windows].find((window) => window.focused) ?? null;

  readonly id = ++lastId;
  readonly webContents: PageContents;
  private page: EnginePage | null = null;
  private native: XWindow | null = null;
  private bounds: DipRect;
  private draggedFrom: DipPoint = { x: 0, y: 0 };
  private placed: boolean;
  private inputShape: DipRect[] | null = null;
  private shape: DipRect[] | null = null;
  private visible: boolean;
  private activates = true;
  private minimized = false;
  private focused = false;
  private destroyed = false;
  private ready = false;
  private enabled = true;

  constructor(private readonly options: WindowOptions) {
    super();
    const { width = DEFAULT_SIZE.width, height = DEFAULT_SIZE.height } = options;
    this.bounds = { x: options.x ?? 0, y: options.y ?? 0, width, height };
    this.placed = options.x !== undefined && options.y !== undefined;
    this.visible = options.show ?? true;
    this.webContents = new PageContents(options.page ?? {});
    this.webContents.on('first-paint', () => this.markReady());
    this.webContents.on('window-closed', () => this.destroy());
    this.webContents.on('drag', (by) => this.drag(by));
    this.webContents.on('close-pressed', () => this.close());
    windows.add(this);
    openWindows.add(this);
    this.open().catch((error) => {
      if (this.destroyed) return;
      console.error('[platform] A window could not open', error);
      this.destroy();
    });
  }

  show(): void {
    this.reveal(true);
  }

  showInactive(): void {
    this.reveal(false);
  }

  hide(): void {
    if (!this.visible) return;
    // Window managers forget whose dialog it is once its window is withdrawn, and show that one above it later.
    if (!this.enabled) {
      this.minimize();
      return;
    }
    this.visible = false;
    this.native?.hide();
    this.focused = false;
  }

  focus(): void {
    if (this.visible) this.native?.focus();
  }

  close(): void {
    void this.requestClose();
  }

  /** Asks the listeners, then the page; answers false when one of them wants the window to stay. */
  async requestClose(): Promise<boolean> {
    if (this.destroyed) return true;
    if (!this.mayClose()) return false;
    const { native } = this;
    if (native && !(await this.webContents.closeBy(() => native.close()))) return false;
    this.destroy();
    return true;
  }

  destroy(): void {
    if (this.destroyed) return;
    this.destroyed = true;
    windows.delete(this);
    const { page } = this;
    if (page) void closePage(page);
    this.native?.forget();
    this.webContents.destroy();
    this.emit('closed');
    openWindows.remove(this);
  }

  minimize(): void {
    this.native?.minimize();
  }

  restore(): void {
    if (this.minimized) this.show();
  }

  isMinimized = () => this.minimized;
  isVisible = () => this.visible && !this.destroyed;
  isFocused = () => this.focused;
  isDestroyed = () => this.destroyed;
  getMediaSourceId = () => (this.native ? `window:${this.native.id}:0` : '');
  getBounds = () => ({ ...this.bounds });

  setBounds(bounds: Partial<DipRect>): void {
    this.bounds = { ...this.bounds, ...bounds };
    this.placed ||= bounds.x !== undefined && bounds.y !== undefined;
    this.native?.setBounds(this.bounds);
  }

  setEnabled(enabled: boolean): void {
    this.enabled = enabled;
    this.webContents.ignoreInput(!enabled);
  }

  setIgnoreMouseEvents(ignore: boolean): void {
    this.setInputShape(ignore ? [] : null);
  }

  setInputShape(parts: DipRect[] | null): void {
    this.inputShape = parts;
    this.native?.setInputShape(parts);
  }

  setBackdrop(backdrop: WindowBackdrop | null): void {
    if (!this.destroyed) this.native?.setBackdrop(this.bounds, backdrop);
  }

  moveTop(): void {
    this.native?.moveTop();
  }

  setShape(parts: DipRect[] | null): void {
    this.shape = parts;
    this.native?.setShape(parts);
  }

  loadFile(path: string, options: { hash?: string } = {}): Promise<void> {
    const url = pathToFileURL(path);
    if (options.hash) url.hash = options.hash;
    return this.loadURL(url.href);
  }

  async loadURL(url: string): Promise<void> {
    await this.webContents.navigate(url);
    setTimeout(() => this.markReady(), BARE_PAGE_MS);
  }

  private drag(by: DipPoint | null): void {
    if (!by) this.draggedFrom = this.bounds;
    else this.setBounds({ x: this.draggedFrom.x + by.x, y: this.draggedFrom.y + by.y });
  }

  private mayClose(): boolean {
    const event = cancellable();
    this.emit('close', event);
    return !event.defaultPrevented;
  }

  /** The engine died, and the X window with it. */
  detach(): void {
    this.native?.forget();
    this.native = null;
    this.page = null;
    this.focused = false;
    this.webContents.detach();
  }

  /** The engine was started again. */
  async reopen(): Promise<void> {
    const url = this.webContents.getURL();
    await this.open();
    if (url && !this.destroyed) await this.loadURL(url);
  }

  private async open(): Promise<void> {
    // Pages without scripts are for printing, and a document takes several passes.
    const page = await openPage({ moreFollow: this.options.page?.javascript === false });
    if (this.destroyed) {
      await closePage(page);
      return;
    }
    this.page = page;
    await this.takeWindow(page.window);
    this.webContents.attach(page.session, page.targetId, this.options);
  }

  private async takeWindow(window: number): Promise<void> {
    const { server } = await currentEngine();
    const native = new XWindow(server, window, this.options);
    this.native = native;
    this.webContents.xWindow = window;
    native.on('moved', (bounds) => {
      this.bounds = bounds;
    });
    native.on('focus', (focused) => {
      this.focused = focused;
    });
    native.on('minimized', (minimized) => {
      this.minimized = minimized;
    });
    native.setBounds(this.bounds);
    if (this.shape) native.setShape(this.shape);
    if (this.inputShape) native.setInputShape(this.inputShape);
    if (this.visible) this.showNative();
  }

  private reveal(activate: boolean): void {
    if (this.destroyed) return;
    this.visible = true;
    // The window manager tells it later, and somebody may ask before.
    this.minimized = false;
    this.activates = activate;
    this.showNative();
  }

  private showNative(): void {
    this.native?.show(this.bounds, { placed: this.placed, activate: this.activates });
  }

  private markReady(): void {
    if (this.ready || this.destroyed) return;
    this.ready = true;
    this.emit('ready-to-show');
  }
}

engineEvents.on('gone', () => {
  for (const window of windows) window.detach();
});
engineEvents.on('restarted', () => {
  for (const window of windows)
    window.reopen().catch((error) => console.error('[platform] A window did not come back', error));
});

async function closePage({ targetId }: EnginePage): Promise<void> {
  const engine = await currentEngine().catch(() => null);
  engine?.browser.connection.browser.tell('Target.closeTarget', { targetId });
}
