import type { XConnection } from './connection';

const ANY_TYPE = 0;
const WHOLE_VALUE = 0x1fffffff;

/** The bytes of a window's property; empty when it has none of that name. */
export async function readProperty(connection: XConnection, window: number, name: string): Promise<Buffer> {
  const atom = await connection.atom(name);
  const property = await connection.request<{ data: Buffer }>(
    'GetProperty',
    0,
    window,
    atom,
    ANY_TYPE,
    0,
    WHOLE_VALUE,
  );
  return property.data;
}

export async function readCardinals(
  connection: XConnection,
  window: number,
  name: string,
): Promise<number[]> {
  const bytes = await readProperty(connection, window, name);
  return Array.from({ length: bytes.length >> 2 }, (_, index) => bytes.readUInt32LE(index * 4));
}
