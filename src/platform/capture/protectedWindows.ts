type Listener = (window: number, isProtected: boolean) => void;

const windows = new Set<number>();
let tell: Listener = () => {};

/** X11 windows of the application that never appear in pictures of the screen. */
export const protectedWindows = {
  add(window: number): void {
    windows.add(window);
    tell(window, true);
  },

  remove(window: number): void {
    if (windows.delete(window)) tell(window, false);
  },

  all: (): readonly number[] => [...windows],

  /** Whoever takes the pictures is told of every change. */
  follow(listener: Listener): void {
    tell = listener;
  },
};
