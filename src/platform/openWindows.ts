import { Emitter } from './emitter';

/** What the life of the application needs of a window; the window code keeps the list. */
interface OpenWindow {
  isVisible(): boolean;
  /** Closes as its close button would; answers false when a listener or the page refused. */
  requestClose(): Promise<boolean>;
}

const open = new Set<OpenWindow>();
const events = new Emitter<{ 'all-closed': [] }>();

export const openWindows = {
  list: (): OpenWindow[] => [...open],
  add(window: OpenWindow): void {
    open.add(window);
  },
  /** Once the window has really closed. */
  remove(window: OpenWindow): void {
    if (open.delete(window) && open.size === 0) events.emit('all-closed');
  },
  onAllClosed: (listener: () => void) => events.on('all-closed', listener),
};
