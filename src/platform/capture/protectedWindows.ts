type Listener = (window: number, isProtected: boolean) => Promise<void>;

const windows = new Set<number>();
let tell: Listener = async () => {};

/** X11 windows of the application that never appear in pictures of the screen. */
export const protectedWindows = {
  /** Completes when the protection is in force: show the window only then. */
  async add(window: number): Promise<void> {
    windows.add(window);
    await tell(window, true);
  },

  async remove(window: number): Promise<void> {
    if (windows.delete(window)) await tell(window, false);
  },

  all: (): readonly number[] => [...windows],

  /** Whoever takes the pictures is told of every change. */
  follow(listener: Listener): void {
    tell = listener;
  },
};
