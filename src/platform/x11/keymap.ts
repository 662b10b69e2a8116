import type { XEvent } from 'x11';
import type { XConnection } from './connection';

/** The signs of one key (X11's keysyms): those of its first layout level by level, then those of the next one. */
export interface KeySigns {
  signs: readonly number[];
  levels: number;
}

/** By the number of the key. */
export type Keymap = ReadonlyMap<number, KeySigns>;

const CORE_KEYBOARD = 0x100;
const GET_MAP = 8;
const REQUEST_SIZE = 28;
const SYMBOLS = 2;
const ALL_PARTS = 0xff;

/** Calls back with what the keys write, now and whenever the layout changes; answers how to stop that. */
export async function watchKeymap(
  connection: XConnection,
  onChange: (keymap: Keymap) => void,
): Promise<() => void> {
  const { X } = connection;
  const xkb = await connection.extension('xkb');
  const changes = xkb.EventType.NewKeyboardNotify | xkb.EventType.MapNotify;
  xkb.SelectEvents(CORE_KEYBOARD, changes, 0, changes, ALL_PARTS, ALL_PARTS);
  const update = async () => onChange(await readKeymap(connection, xkb.majorOpcode));
  const hear = ({ name }: XEvent) => void (name === 'XkbEvent' && update().catch(() => {}));
  X.on('event', hear);
  await update();
  return () => X.off('event', hear);
}

/** The core protocol's own request mixes up the levels of several layouts, and the package lacks this one. */
function readKeymap({ X }: XConnection, opcode: number): Promise<Keymap> {
  const request = Buffer.alloc(REQUEST_SIZE);
  request.set([opcode, GET_MAP, REQUEST_SIZE / 4]);
  request.writeUInt16LE(CORE_KEYBOARD, 4);
  request.writeUInt16LE(SYMBOLS, 6);
  return new Promise((resolve, reject) => {
    X.seq_num++;
    X.replies[X.seq_num] = [
      parse,
      (error: Error | null, keymap: Keymap) => {
        if (error) reject(error);
        else resolve(keymap);
        return true;
      },
    ];
    X.pack_stream.put(request);
    X.pack_stream.submit(true);
  });
}

/** `reply` lacks its first eight bytes. */
function parse(reply: Buffer): Keymap {
  const keymap = new Map<number, KeySigns>();
  const [first, count] = [reply[9]!, reply[12]!];
  let at = 32;
  for (let key = first; key < first + count; key++) {
    const [levels, length] = [reply[at + 5]!, reply.readUInt16LE(at + 6)];
    at += 8;
    const signs = Array.from({ length }, (_, index) => reply.readUInt32LE(at + 4 * index));
    at += 4 * length;
    if (length > 0) keymap.set(key, { signs, levels });
  }
  return keymap;
}
