import type { Clipboard } from '../types';
import { openX11, type XConnection } from '../x11/connection';
import { SelectionOwner } from '../x11/selectionOwner';
import { readSelection } from '../x11/selectionReader';

/** Text goes by several names; the first one carries every letter. */
const TEXT_TARGETS = ['UTF8_STRING', 'text/plain;charset=utf-8', 'text/plain', 'STRING', 'TEXT'];
/** Programs that read HTML from the clipboard guess its encoding without this. */
const HTML_ENCODING = '<meta http-equiv="content-type" content="text/html; charset=utf-8">';

interface Access {
  connection: XConnection;
  selection: number;
  owner: SelectionOwner;
}

let access: Promise<Access> | null = null;

/** Has a connection of its own: it listens to the windows of the programs that paste. */
async function open(): Promise<Access> {
  const connection = await openX11();
  const names = ['CLIPBOARD', 'TARGETS', 'INCR'];
  const [selection, targets, incremental] = (await Promise.all(names.map(connection.atom))) as [
    number,
    number,
    number,
  ];
  return {
    connection,
    selection,
    owner: new SelectionOwner(connection, selection, { targets, incremental }),
  };
}

export const clipboard: Clipboard = {
  async read() {
    access ??= open();
    const { connection, selection } = await access;
    const read = async (name: string) => readSelection(connection, selection, await connection.atom(name));
    const targets = await read('TARGETS');
    if (!targets) return [];
    const atoms = Array.from({ length: targets.length >> 2 }, (_, index) => targets.readUInt32LE(index * 4));
    const names = await Promise.all(atoms.map((atom) => connection.request<string>('GetAtomName', atom)));
    const types = names.filter((name) => /^[a-z]+\/[^;]+$/.test(name) && name !== 'text/plain');
    // Programs offer a picture in many formats made from one: PNG is the one without loss.
    types.sort((a, b) => Number(b === 'image/png') - Number(a === 'image/png'));
    if (names.includes('UTF8_STRING')) types.push('text/plain');
    return [
      {
        types,
        async getType(type) {
          const bytes = await read(type === 'text/plain' ? 'UTF8_STRING' : type);
          if (!bytes) throw new Error(`The clipboard no longer holds ${type}`);
          return bytes;
        },
      },
    ];
  },

  async write(forms) {
    access ??= open();
    const { connection, owner } = await access;
    const offered = new Map<number, Buffer>();
    for (const [type, content] of Object.entries(forms)) {
      const html = type === 'text/html' ? HTML_ENCODING : '';
      const bytes = typeof content === 'string' ? Buffer.from(html + content) : Buffer.from(content);
      const names = type === 'text/plain' ? TEXT_TARGETS : [type];
      for (const name of names) offered.set(await connection.atom(name), bytes);
    }
    await owner.offer(offered);
  },
};
