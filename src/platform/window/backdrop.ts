import { protectedWindows } from '../capture/protectedWindows';
import type { PhysicalRect } from '../types';
import { hasCompositor } from '../x11/compositor';
import type { WindowServer } from './xWindow';

const BELOW = 1;
const OPAQUE = 0xffffffff;

export interface BackdropLook {
  bounds: PhysicalRect;
  /** Relative to the bounds, as x, y, width and height. */
  hole: number[];
  opacity: number;
}

/**
 * A translucent black window right beneath an unmanaged one. Chromium's windows are always opaque, so this is a
 * bare X window. It takes no clicks, and shows only under a compositor: nothing else can blend it.
 */
export class Backdrop {
  private readonly id: number;
  private look: BackdropLook | null = null;
  private drawn: BackdropLook | null = null;

  constructor(
    private readonly server: WindowServer,
    private readonly owner: number,
    contentProtection: boolean,
  ) {
    const { connection, shape } = server;
    const { X, root } = connection;
    this.id = X.AllocID();
    X.CreateWindow(this.id, root, 0, 0, 1, 1, 0, 0, 0, 0, { overrideRedirect: 1, backgroundPixel: 0 });
    // The search for controls passes over this process's windows.
    X.ChangeProperty(0, this.id, X.atoms._NET_WM_PID, X.atoms.CARDINAL, 32, [process.pid]);
    shape.Rectangles(shape.Op.Set, shape.Kind.Input, this.id, 0, 0, []);
    if (contentProtection) protectedWindows.add(this.id);
  }

  /** Null hides it. */
  set(look: BackdropLook | null): void {
    this.look = look;
    void this.update();
  }

  /** Follows its owner in the stacking order, and a compositor that came or went. */
  async update(): Promise<void> {
    const { connection, shape } = this.server;
    const { X } = connection;
    const blended = await hasCompositor(connection).catch(() => false);
    if (!this.look || !blended) {
      X.UnmapWindow(this.id);
      return;
    }
    const { id } = this;
    const { bounds, hole, opacity } = this.look;
    const { Op, Kind } = shape;
    X.ConfigureWindow(id, { ...bounds, sibling: this.owner, stackMode: BELOW });
    if (this.drawn !== this.look) {
      this.drawn = this.look;
      const alpha = Math.round(opacity * OPAQUE);
      X.ChangeProperty(0, id, X.atoms._NET_WM_WINDOW_OPACITY, X.atoms.CARDINAL, 32, [alpha]);
      shape.Rectangles(Op.Set, Kind.Bounding, id, 0, 0, [[0, 0, bounds.width, bounds.height]]);
      shape.Rectangles(Op.Subtract, Kind.Bounding, id, 0, 0, [hole]);
    }
    X.MapWindow(id);
  }

  destroy(): void {
    this.look = null;
    this.server.connection.X.DestroyWindow(this.id);
    protectedWindows.remove(this.id);
  }
}
