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
