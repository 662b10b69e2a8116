import type { XEvent } from 'x11';
import type { XConnection } from './connection';

const selected = new WeakMap<XConnection, number>();

/**
 * Asks for more events of the root window. The server keeps one mask for each connection, so everyone who
 * shares the connection has to add to it here.
 */
export function selectRootEvents(connection: XConnection, mask: number): void {
  const eventMask = (selected.get(connection) ?? 0) | mask;
  selected.set(connection, eventMask);
  connection.X.ChangeWindowAttributes(connection.root, { eventMask });
}

/** Calls back whenever a property of the root window changes; answers how to stop that. */
export async function watchRootProperty(
  connection: XConnection,
  name: string,
  onChange: () => void,
): Promise<() => void> {
  const { X, root } = connection;
  const property = await connection.atom(name);
  selectRootEvents(connection, X.eventMask.PropertyChange);
  const hear = (event: XEvent) => {
    if (event.name === 'PropertyNotify' && event.wid === root && event.atom === property) onChange();
  };
  X.on('event', hear);
  return () => X.off('event', hear);
}
