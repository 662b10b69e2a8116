import type { XEvent } from 'x11';
import { connectX11 } from './connection';
import { selectRootEvents } from './rootEvents';

/** Tells whether a panel takes in tray icons that are windows, now and when that changes; answers how to stop. */
export function watchSystemTray(onChange: (present: boolean) => void): () => void {
  let stop = () => {};
  let isWatching = true;
  const watch = async () => {
    const connection = await connectX11();
    const { X, request, atom } = connection;
    const { StructureNotify } = X.eventMask;
    const [selection, manager] = await Promise.all([atom('_NET_SYSTEM_TRAY_S0'), atom('MANAGER')]);
    let panel = 0;
    const look = async () => {
      panel = await request<number>('GetSelectionOwner', selection);
      if (panel) X.ChangeWindowAttributes(panel, { eventMask: StructureNotify });
      if (isWatching) onChange(panel !== 0);
    };
    // A new panel says on the root window that it is there.
    selectRootEvents(connection, StructureNotify!);
    const hear = (event: XEvent) => {
      const isNew = event.name === 'ClientMessage' && event.message_type === manager;
      if (isNew || (event.name === 'DestroyNotify' && event.wid === panel)) look().catch(() => {});
    };
    if (!isWatching) return;
    X.on('event', hear);
    stop = () => X.off('event', hear);
    await look();
  };
  watch().catch((error) => console.error('[platform] The panel could not be looked for', error));
  return () => {
    isWatching = false;
    stop();
  };
}
