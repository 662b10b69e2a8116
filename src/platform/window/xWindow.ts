// A window as X11 sees it: EWMH and ICCCM hints, and the SHAPE extension.
import { protectedWindows } from '../capture/protectedWindows';
import { readScaleFactor } from '../desktop/screen';
import { Emitter } from '../emitter';
import { readIcon } from '../iconFile';
import type { DipRect, PhysicalRect, WindowBackdrop, WindowOptions } from '../types';
import { connectX11, type XConnection } from '../x11/connection';
import { readCardinals } from '../x11/properties';
import { Backdrop } from './backdrop';

const STATIC_GRAVITY = 10;
const PROGRAM_POSITION = (1 << 2) | (1 << 0);
const MIN_SIZE = 1 << 4;
const MAX_SIZE = 1 << 5;
const WINDOW_GRAVITY = 1 << 9;
const INPUT_HINT = 1;
const DECORATIONS_HINT = 2;
const ICONIC = 3;
const FROM_APPLICATION = 1;
const REVERT_TO_PARENT = 2;
const NONLINEAR = 3;
/** Focus that moves within the window, or for the length of a grab, is no change for the person. */
const PASSING_MODES = [1, 2];
const INNER_DETAILS = [2, 5, 6, 7];

const atomNames = [
  'WM_CHANGE_STATE',
  'WM_DELETE_WINDOW',
  'WM_PROTOCOLS',
  '_MOTIF_WM_HINTS',
  '_NET_ACTIVE_WINDOW',
  '_NET_WM_ICON',
  '_NET_WM_PID',
  '_NET_WM_STATE',
  '_NET_WM_STATE_ABOVE',
  '_NET_WM_STATE_HIDDEN',
  '_NET_WM_STATE_SKIP_PAGER',
  '_NET_WM_STATE_SKIP_TASKBAR',
  '_NET_WM_WINDOW_OPACITY',
  '_NET_WM_WINDOW_TYPE',
  '_NET_WM_WINDOW_TYPE_NORMAL',
  '_NET_WM_WINDOW_TYPE_UTILITY',
] as const;

/** The server's side of every window: the connection with all that is needed to rule windows at once. */
export interface WindowServer {
  connection: XConnection;
  // biome-ignore lint/suspicious/noExplicitAny: the extension of the `x11` package has no types
  shape: any;
  scaleFactor: number;
}

export async function openWindowServer(): Promise<WindowServer> {
  const connection = await connectX11();
  const [shape, scaleFactor] = await Promise.all([
    connection.extension('shape'),
    readScaleFactor(connection),
    ...atomNames.map(connection.atom),
  ]);
  return { connection, shape, scaleFactor };
}

interface XWindowEvents {
  moved: [bounds: DipRect];
  focus: [focused: boolean];
  minimized: [minimized: boolean];
}

/** One window of the engine as the X server and the window manager know it. */
export class XWindow extends Emitter<XWindowEvents> {
  private readonly X;
  private readonly atoms: Record<string, number>;
  /** Still where the catcher has put it. */
  private putAside = true;
  private shown = false;
  private ownIconChanges = 0;
  private parts: number[][] | null = null;
  private ownShapeChanges = 0;
  private backdrop: Backdrop | null = null;
  private focused = false;
  /** It shows again. The engine gives its page no keys then until the window gets the keyboard once more. */
  private isBack = false;
  /** Who had the keyboard before an unmanaged window took it: nobody else gives it back. */
  private focusedBefore = 0;
  /** The window manager has nothing to say about it: it stands exactly where it is put. */
  private readonly unmanaged: boolean;

  /** Takes over a window that the catcher has put aside. */
  constructor(
    private readonly server: WindowServer,
    readonly id: number,
    private readonly options: WindowOptions,
  ) {
    super();
    this.X = server.connection.X;
    this.atoms = this.X.atoms;
    this.unmanaged = !!options.enableLargerThanScreen;
    const { StructureNotify, PropertyChange, FocusChange } = this.X.eventMask;
    this.X.ChangeWindowAttributes(id, { eventMask: StructureNotify | PropertyChange | FocusChange });
    server.shape.SelectInput(id, 1);
    this.X.on('event', this.onEvent);
    if (options.contentProtection) protectedWindows.add(id);
    // Until the page has drawn itself, a window without a colour shows what stood in its place.
    const { backgroundColor } = options;
    this.X.ChangeWindowAttributes(
      id,
      backgroundColor
        ? { backgroundPixel: Number.parseInt(backgroundColor.slice(1), 16) }
        : { backgroundPixmap: 0 },
    );
  }

  /** The window is closing. */
  forget(): void {
    this.X.off('event', this.onEvent);
    this.giveFocusBack();
    this.backdrop?.destroy();
    protectedWindows.remove(this.id);
  }

  setSize(width: number, height: number): void {
    this.X.ResizeWindow(this.id, this.physical(width), this.physical(height));
  }

  setBounds(bounds: DipRect): void {
    const { x, y, width, height } = this.physicalRect(bounds);
    if (this.shown) this.X.MoveResizeWindow(this.id, x, y, width, height);
    else this.X.ResizeWindow(this.id, width, height);
  }

  /** Hands the window to the window manager, or straight to the screen, with all that it has to know. */
  show(bounds: DipRect, options: { placed: boolean; activate: boolean }): void {
    const { X, id } = this;
    if (this.shown) {
      X.MapWindow(id);
      if (options.activate) this.focus();
      return;
    }
    this.shown = true;
    // First of all: the engine may show a new window just now, past the window manager.
    X.ChangeWindowAttributes(id, { overrideRedirect: this.unmanaged ? 1 : 0 });
    X.UnmapWindow(id);
    if (this.putAside) X.ReparentWindow(id, this.server.connection.root, 0, 0);
    this.putAside = false;
    this.describe(bounds, options);
    const { x, y, width, height } = this.physicalRect(bounds);
    X.ConfigureWindow(id, { x, y, width, height });
    X.MapWindow(id);
    if (this.unmanaged) X.RaiseWindow(id);
    // The engine may just have written over our hints, and the window manager then chooses a place itself.
    else if (options.placed) X.MoveWindow(id, x, y);
    if (options.activate) this.focus();
  }

  hide(): void {
    if (!this.shown) return;
    this.shown = false;
    const { X, id } = this;
    const { root } = this.server.connection;
    this.giveFocusBack();
    X.UnmapWindow(id);
    // Tells the window manager that the window is withdrawn, and not only closed into an icon.
    X.SendEvent(root, 0, X.eventMask.SubstructureNotify | X.eventMask.SubstructureRedirect, {
      name: 'UnmapNotify',
      event: root,
      wid: id,
      fromConfigure: false,
    });
    this.markHidden();
  }

  focus(): void {
    if (this.unmanaged) void this.takeFocus();
    else this.askManager('_NET_ACTIVE_WINDOW', [FROM_APPLICATION, 0, 0]);
  }

  /** Tells the engine alone that the window has lost the keyboard and got it again. */
  private renewFocus(): void {
    const { X, id } = this;
    for (const name of ['FocusOut', 'FocusIn'])
      X.SendEvent(id, 0, 0, { name, wid: id, detail: NONLINEAR, mode: 0 });
  }

  /** What the window manager does for the close button; works for windows that are not on the screen too. */
  close(): void {
    const { X, id, atoms } = this;
    X.SendClientMessage(id, id, atoms.WM_PROTOCOLS, 32, [atoms.WM_DELETE_WINDOW!, 0], 0);
  }

  minimize(): void {
    this.askManager('WM_CHANGE_STATE', [ICONIC]);
  }

  moveTop(): void {
    this.X.RaiseWindow(this.id);
    void this.backdrop?.update();
  }

  setBackdrop(bounds: DipRect, backdrop: WindowBackdrop | null): void {
    this.backdrop ??= new Backdrop(this.server, this.id, !!this.options.contentProtection);
    this.backdrop.set(
      backdrop && { ...backdrop, bounds: this.physicalRect(bounds), hole: this.shapePart(backdrop.hole) },
    );
  }

  /** Outside these parts, the pointer reaches whatever lies under the window. */
  setInputShape(parts: DipRect[] | null): void {
    const { Op, Kind } = this.server.shape;
    if (parts) this.server.shape.Rectangles(Op.Set, Kind.Input, this.id, 0, 0, parts.map(this.shapePart));
    else this.server.shape.Mask(Op.Set, Kind.Input, this.id, 0, 0, 0);
  }

  setShape(parts: DipRect[] | null): void {
    this.parts = parts?.map(this.shapePart) ?? null;
    this.applyShape();
  }

  /** Rounds the edges, not the size: at a fractional scale, parts that touch would get gaps between them. */
  private readonly shapePart = ({ x, y, width, height }: DipRect): number[] => {
    const at = (edge: number) => Math.round(edge * this.server.scaleFactor);
    return [at(x), at(y), at(x + width) - at(x), at(y + height) - at(y)];
  };

  private applyShape(): void {
    const { shape } = this.server;
    this.ownShapeChanges++;
    if (this.parts) shape.Rectangles(shape.Op.Set, shape.Kind.Bounding, this.id, 0, 0, this.parts);
    else shape.Mask(shape.Op.Set, shape.Kind.Bounding, this.id, 0, 0, 0);
  }

  /** The engine sets a shape of its own whenever it lays out the window. */
  private keepShape(): void {
    if (this.ownShapeChanges > 0) this.ownShapeChanges--;
    else if (this.parts) this.applyShape();
  }

  private async takeFocus(): Promise<void> {
    const { focus } = await this.server.connection.request<{ focus: number }>('GetInputFocus');
    if (focus !== this.id) this.focusedBefore = focus;
    this.X.SetInputFocus(this.id, REVERT_TO_PARENT);
  }

  private giveFocusBack(): void {
    if (this.focusedBefore && this.focused) this.X.SetInputFocus(this.focusedBefore, REVERT_TO_PARENT);
    this.focusedBefore = 0;
  }

  private describe(bounds: DipRect, { placed }: { placed: boolean }): void {
    const { X, id, atoms, options } = this;
    const set = (name: string, type: string, values: number[]) =>
      X.ChangeProperty(0, id, atoms[name], atoms[type], 32, values);

    const { frame = true, focusable = true, skipTaskbar, alwaysOnTop, resizable = true } = options;
    this.setIcon();
    set('_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', [DECORATIONS_HINT, 0, frame ? 1 : 0, 0, 0]);
    set('_NET_WM_WINDOW_TYPE', 'ATOM', [
      skipTaskbar ? atoms._NET_WM_WINDOW_TYPE_UTILITY! : atoms._NET_WM_WINDOW_TYPE_NORMAL!,
    ]);
    const states = [
      alwaysOnTop && atoms._NET_WM_STATE_ABOVE,
      skipTaskbar && atoms._NET_WM_STATE_SKIP_TASKBAR,
      skipTaskbar && atoms._NET_WM_STATE_SKIP_PAGER,
    ].filter((state): state is number => !!state);
    set('_NET_WM_STATE', 'ATOM', states);
    set('WM_HINTS', 'WM_HINTS', [INPUT_HINT, focusable ? 1 : 0, 1, 0, 0, 0, 0, 0, 0]);

    const size = this.physicalRect(bounds);
    const least = resizable
      ? [this.physical(options.minWidth ?? 1), this.physical(options.minHeight ?? 1)]
      : [size.width, size.height];
    const most = resizable ? [0, 0] : [size.width, size.height];
    const flags = MIN_SIZE | WINDOW_GRAVITY | (placed ? PROGRAM_POSITION : 0) | (resizable ? 0 : MAX_SIZE);
    const unused = [0, 0, 0, 0, 0, 0, 0, 0];
    set('WM_NORMAL_HINTS', 'WM_SIZE_HINTS', [
      flags,
      ...unused.slice(0, 4),
      ...least,
      ...most,
      ...unused.slice(0, 8),
      STATIC_GRAVITY,
    ] as number[]);
  }

  private setIcon(): void {
    const { X, id, atoms, options } = this;
    if (!options.icon) return;
    this.ownIconChanges++;
    X.ChangeProperty(0, id, atoms._NET_WM_ICON, atoms.CARDINAL, 32, iconValues(options.icon));
  }

  /** The browser gives its windows the icon of their page, some time after it has loaded. */
  private keepIcon(): void {
    if (this.ownIconChanges > 0) this.ownIconChanges--;
    else this.setIcon();
  }

  /** The page learns from this that nobody sees it. */
  private markHidden(): void {
    const { X, id, atoms } = this;
    X.ChangeProperty(0, id, atoms._NET_WM_STATE, atoms.ATOM, 32, [atoms._NET_WM_STATE_HIDDEN]);
  }

  private askManager(message: string, data: number[]): void {
    const { X, id, atoms } = this;
    X.SendClientMessage(this.server.connection.root, id, atoms[message], 32, data);
  }

  private readonly onEvent = (event: import('x11').XEvent): void => {
    if (
      event.name === 'ShapeNotify' &&
      event.window === this.id &&
      event.kind === this.server.shape.Kind.Bounding
    )
      this.keepShape();
    if (event.wid !== this.id && event.wid1 !== this.id) return;
    if (event.name === 'MapNotify') this.isBack = true;
    if (['ConfigureNotify', 'MapNotify', 'ReparentNotify'].includes(event.name)) void this.reportBounds();
    if (event.name === 'PropertyNotify' && event.atom === this.atoms._NET_WM_ICON) this.keepIcon();
    if (event.name === 'PropertyNotify' && event.atom === this.atoms._NET_WM_STATE)
      this.reportState(event.state === 1);
    if (event.name === 'FocusIn' || event.name === 'FocusOut') {
      if (PASSING_MODES.includes(event.mode) || INNER_DETAILS.includes(event.detail)) return;
      this.focused = event.name === 'FocusIn';
      if (this.focused && this.isBack) this.renewFocus();
      this.isBack = false;
      this.emit('focus', this.focused);
    }
  };

  /** Events tell the place within the window manager's frame, so the place on the screen is asked for. */
  private async reportBounds(): Promise<void> {
    if (!this.shown) return;
    const { request, root } = this.server.connection;
    try {
      const [{ destX, destY }, { width, height }] = await Promise.all([
        request('TranslateCoordinates', this.id, root, 0, 0),
        request('GetGeometry', this.id),
      ]);
      const scale = this.server.scaleFactor;
      this.emit('moved', {
        x: destX / scale,
        y: destY / scale,
        width: width / scale,
        height: height / scale,
      });
    } catch {
      // The window closed meanwhile.
    }
  }

  private async reportState(deleted: boolean): Promise<void> {
    if (!this.shown) {
      // The window manager clears the states of a window that is withdrawn.
      if (deleted) this.markHidden();
      return;
    }
    const states = await readCardinals(this.server.connection, this.id, '_NET_WM_STATE').catch(
      (): number[] => [],
    );
    this.emit('minimized', states.includes(this.atoms._NET_WM_STATE_HIDDEN!));
  }

  private physical(length: number): number {
    return Math.max(1, Math.round(length * this.server.scaleFactor));
  }

  private physicalRect({ x, y, width, height }: DipRect): PhysicalRect {
    const scale = this.server.scaleFactor;
    return {
      x: Math.round(x * scale),
      y: Math.round(y * scale),
      width: this.physical(width),
      height: this.physical(height),
    };
  }
}

/** Every size of the icon: its width and height, then a number for each pixel. */
function iconValues(path: string): number[] {
  return readIcon(path).flatMap(({ width, height, pixels }) => [
    width,
    height,
    ...Array.from({ length: width * height }, (_, index) => pixels.readUInt32BE(index * 4)),
  ]);
}
