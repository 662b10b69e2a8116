// The D-Bus session bus.
import type { Message, MessageBus } from 'dbus-next';
import { dbus } from './dbus';

let opened: Promise<MessageBus> | null = null;

/** The shared connection to the session bus; rejects when there is none. */
function sessionBus(): Promise<MessageBus> {
  opened ??= new Promise<MessageBus>((resolve, reject) => {
    const bus = dbus.sessionBus();
    bus.once('connect', () => resolve(bus));
    bus.on('error', (error) => {
      opened = null;
      reject(error);
    });
  });
  return opened;
}

/** This connection's own name on the bus, such as ":1.42". */
export async function ownBusName(): Promise<string> {
  const bus = await sessionBus();
  return (bus as MessageBus & { name: string }).name;
}

interface BusCall {
  destination: string;
  path: string;
  interface: string;
  member: string;
  /** The types of `body`, in the bus's own notation. */
  signature?: string;
  body?: unknown[];
}

/** Calls a method of another program and answers what it returns. */
export async function callBus<T extends unknown[]>(call: BusCall): Promise<T> {
  const bus = await sessionBus();
  const reply = await bus.call(new dbus.Message(call));
  return (reply?.body ?? []) as T;
}

/** Hears a signal that an object of another program sends; answers the function that stops listening. */
export async function onBusSignal(
  path: string,
  member: string,
  listener: (body: unknown[]) => void,
): Promise<() => void> {
  const bus = await sessionBus();
  await callBus({
    destination: 'org.freedesktop.DBus',
    path: '/org/freedesktop/DBus',
    interface: 'org.freedesktop.DBus',
    member: 'AddMatch',
    signature: 's',
    body: [`type='signal',path='${path}',member='${member}'`],
  });
  const hear = (message: Message) => {
    if (message.path === path && message.member === member) listener(message.body);
  };
  bus.on('message', hear);
  return () => bus.off('message', hear);
}
