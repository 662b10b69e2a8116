import {
  type Parcel,
  RECEIVE_FROM_CORE,
  SEND_TO_CORE,
  TAKE_OUTGOING,
  type ToCore,
  type ToPage,
} from '../bridge/messages';
import { pack } from '../bridge/values';
import { Answer, readParcel } from './answer';

interface Call {
  resolve(value: Parcel): void;
  reject(error: Error): void;
}

const scope = globalThis as unknown as Record<string, unknown>;
const outgoing = new Map<number, Blob>();
const calls = new Map<number, Call>();
const listeners = new Map<string, Set<(payload: unknown) => void>>();
let lastId = 0;

function tell(message: ToCore): void {
  (scope[SEND_TO_CORE] as (text: string) => void)(JSON.stringify(message));
}

/** Byte arrays are copied here and now, so the page may go on changing its own. */
function wrap(value: unknown): Parcel {
  const { text, parts } = pack(value);
  if (parts.length === 0) return { text };
  const parcel = ++lastId;
  outgoing.set(parcel, new Blob(parts as Uint8Array<ArrayBuffer>[]));
  return { text, parcel, sizes: parts.map((part) => part.byteLength) };
}

export const fetched = (parcel: number) => tell({ kind: 'fetched', parcel });
const unwrap = (parcel: Parcel) => readParcel(parcel, fetched);

function request(make: (id: number) => ToCore): Promise<unknown> {
  const parcel = new Promise<Parcel>((resolve, reject) => {
    const id = ++lastId;
    const message = make(id);
    calls.set(id, { resolve, reject });
    tell(message);
  });
  return new Answer(parcel, unwrap);
}

/** Events of one page arrive in the order sent, also when an earlier one still fetches its bytes. */
let delivered: Promise<unknown> = Promise.resolve();

function receive(message: ToPage): void {
  if (message.kind === 'event') {
    const payload = unwrap(message.payload);
    delivered = delivered
      .then(async () => {
        const value = await payload;
        for (const listener of [...(listeners.get(message.channel) ?? [])]) listener(value);
      })
      .catch((error) => console.error(error));
    return;
  }
  const call = calls.get(message.id);
  calls.delete(message.id);
  if (message.kind === 'failure') call?.reject(new Error(message.message));
  else call?.resolve(message.value);
}

scope[TAKE_OUTGOING] = (id: number) => {
  const taken = outgoing.get(id);
  outgoing.delete(id);
  return taken;
};
scope[RECEIVE_FROM_CORE] = (text: string) => receive(JSON.parse(text));

export const bridgeHost: Omit<BridgeHost, 'expose'> = {
  invoke: (channel, args) => request((id) => ({ kind: 'invoke', id, channel, args: wrap(args) })),
  send: (channel, args) => tell({ kind: 'send', channel, args: wrap(args) }),
  on(channel, listener) {
    const all = listeners.get(channel) ?? new Set();
    listeners.set(channel, all.add(listener));
    return () => all.delete(listener);
  },
  pathForFile(file) {
    const mentioned = ++lastId;
    outgoing.set(mentioned, file);
    return request((id) => ({ kind: 'path', id, file: mentioned })) as Promise<string>;
  },
};

export const askForCapture = () => request((id) => ({ kind: 'capture', id }));

export { tell };
