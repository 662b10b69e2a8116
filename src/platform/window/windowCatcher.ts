// Catches Chromium's new windows by their X11 events.
import { createRequire } from 'node:module';
import { Worker } from 'node:worker_threads';
import { Mailbox } from './mailbox';

/**
 * The engine shows every window as soon as it is made, long before its page is painted. The catcher takes a
 * new window out of the window manager's hands and off the screen in the moment between its creation and its
 * showing. It has a thread and an X connection of its own: the main thread may be busy in that moment.
 * Windows that the browser opens for itself, such as its bar about a shared screen, never appear.
 */
export class WindowCatcher {
  private readonly caught = new Mailbox<number>();
  private readonly worker: Worker;

  /** `size` is the one that the engine gives its new windows, and no other program does, at full scale. */
  constructor(size: { width: number; height: number }) {
    const x11 = createRequire(import.meta.url).resolve('x11');
    this.worker = new Worker(`(${catchWindows})(require, require('node:worker_threads'))`, {
      eval: true,
      workerData: { x11, size },
    });
    this.worker.on('message', (window: number) => this.caught.put(window));
    this.worker.on('error', (error) => console.error('[platform] New windows may flash', error));
    this.worker.unref();
  }

  /** From now on the windows of this process are caught. */
  follow(pid: number, scaleFactor = 1): void {
    this.worker.postMessage({ pid, scaleFactor });
  }

  /** Windows caught until now belong to nobody. */
  forgetCaught(): void {
    this.caught.empty();
  }

  /** The X window that was caught next, in the order of their making. */
  next(): Promise<number> {
    return this.caught.take();
  }

  async stop(): Promise<void> {
    await this.worker.terminate();
  }
}

/** Runs in the worker as source text: it can use nothing but its arguments. */
function catchWindows(require: NodeJS.Require, threads: typeof import('node:worker_threads')): void {
  const { x11: path, size } = threads.workerData;
  const x11: typeof import('x11').default = require(path);
  const OFF_SCREEN = -20000;
  /** The engine rounds scaled sizes up, and sometimes one more. */
  const ROUNDING = 2;
  const parent = threads.parentPort!;
  let pid = 0;
  let scale = 1;
  let lookAround = () => {};
  parent.on('message', (followed: { pid: number; scaleFactor: number }) => {
    pid = followed.pid;
    scale = followed.scaleFactor;
    lookAround();
  });
  const client = x11.createClient({}, (error, display) => {
    if (error) throw error;
    const X = display.client;
    const { root } = display.screen[0]!;
    const clientOf = (window: number) => window & ~display.resource_mask;
    /** Toolkits inside the engine's process have other connections; their dialogs stay. */
    let engineClient = -1;
    const taken = new Set<number>();
    /** On a busy computer the window manager can be faster: it still has to give these back. */
    const managed = new Set<number>();
    const take = (window: number) => {
      if (taken.has(window)) return;
      taken.add(window);
      engineClient = clientOf(window);
      putAside(window);
    };
    /** In a window off the screen the engine can place its windows as it likes: they never appear. */
    const drawer = X.AllocID();
    X.CreateWindow(drawer, root, OFF_SCREEN, OFF_SCREEN, 1, 1, 0, 0, 0, 0, { overrideRedirect: 1 });
    X.MapWindow(drawer);
    const putAside = (window: number) => {
      X.ChangeWindowAttributes(window, { overrideRedirect: 1 });
      X.ConfigureWindow(window, { x: OFF_SCREEN, y: OFF_SCREEN });
      // A window manager that was asked to show it a moment ago does so no more.
      X.MapWindow(window);
      X.QueryTree(window, (gone: unknown, tree: { parent: number }) => {
        if (gone) return true;
        if (tree.parent === root) X.ReparentWindow(window, drawer, 0, 0);
        else withdraw(window);
        return true;
      });
    };
    const withdraw = (window: number) => {
      managed.add(window);
      X.UnmapWindow(window);
      const { SubstructureNotify = 0, SubstructureRedirect = 0 } = x11.eventMask;
      const event = { name: 'UnmapNotify', event: root, wid: window, fromConfigure: false };
      X.SendEvent(root, 0, SubstructureNotify | SubstructureRedirect, event);
    };
    // biome-ignore lint/suspicious/noExplicitAny: extensions of the `x11` package have no types
    X.require('res', (missing, Res: any) => {
      const takeOwn = (window: number) => {
        if (missing || clientOf(window) === engineClient) {
          take(window);
          return;
        }
        const asked = [{ client: window, mask: Res.ClientIdMask.LocalClientPID }];
        Res.QueryClientIds(asked, (failed: unknown, ids: { value: number[] }[]) => {
          if (!failed && ids[0]?.value[0] === pid) take(window);
          return true;
        });
      };
      const isNew = (place: Record<string, unknown>) =>
        Math.abs(Number(place.width) - size.width * scale) < ROUNDING &&
        Math.abs(Number(place.height) - size.height * scale) < ROUNDING;
      // Nothing shows inside a window that is not shown itself.
      const cellar = X.AllocID();
      X.CreateWindow(cellar, root, 0, 0, 1, 1, 0, 0, 0, 0, {});
      X.on('event', (event) => {
        if (event.name === 'ReparentNotify') {
          if (event.parent === drawer) parent.postMessage(event.wid);
          if (event.parent === root && managed.delete(event.wid)) putAside(event.wid);
        }
        if (event.name !== 'CreateNotify' || event.overrideRedirect || !pid) return;
        if (isNew(event)) takeOwn(event.wid);
        else if (event.width === 1 && clientOf(event.wid) === engineClient)
          X.ReparentWindow(event.wid, cellar, 0, 0);
      });
      X.ChangeWindowAttributes(root, { eventMask: x11.eventMask.SubstructureNotify });

      // On a busy computer the first window may be there before anybody watches.
      const look = (parent: number, levels: number) =>
        X.QueryTree(parent, (gone: unknown, tree: { children: number[] }) => {
          for (const window of gone ? [] : tree.children)
            X.GetGeometry(window, (gone: unknown, place: Record<string, unknown>) => {
              if (!gone && isNew(place)) takeOwn(window);
              else if (!gone && levels > 1) look(window, levels - 1);
              return true;
            });
          return true;
        });
      // Directly on the screen, or in a frame of the window manager.
      lookAround = () => look(root, 2);
      if (pid) lookAround();
    });
  });
  client.on('error', () => {});
}
