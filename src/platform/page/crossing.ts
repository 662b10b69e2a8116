import type { Parcel } from '../bridge/messages';
import { Answer, readParcel } from './answer';

/**
 * Bridge script and page scripts run in separate scopes over one document, and its events are the only thing
 * that both can reach. Their details arrive as copies; functions and promises stay where they are and are known
 * to the other side by a number. Who dispatches an event has been answered when the dispatching returns, so
 * plain functions answer at once on the other side too.
 */

type Side = 'bridge' | 'page';

type Crossed =
  | { is: 'value'; value: unknown }
  | { is: 'record'; members: [string, Crossed][] }
  | { is: 'function'; id: number }
  | { is: 'promise'; id: number }
  | { is: 'parcel'; parcel: Parcel }
  | { is: 'error'; message: string };

interface Messages {
  call: { id: number | string; args: Crossed[] };
  result: Crossed;
  settled: { id: number; result: Crossed };
  released: number;
}

// biome-ignore lint/suspicious/noExplicitAny: functions of any form cross
type AnyFunction = (...args: any[]) => unknown;

export class Crossing {
  private readonly own = new Map<number | string, AnyFunction>();
  private readonly awaited = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  private readonly collected = new FinalizationRegistry<number>((id) => this.send('released', id));
  private lastId = 0;
  private result: Crossed = { is: 'value', value: undefined };

  /** The given functions are what the other side calls by name with `other`. */
  constructor(
    private readonly side: Side,
    named: Record<string, AnyFunction>,
  ) {
    for (const [name, run] of Object.entries(named)) this.own.set(name, run);
    this.receive('call', ({ id, args }) => this.send('result', this.run(id, args)));
    this.receive('result', (result) => {
      this.result = result;
    });
    this.receive('settled', ({ id, result }) => {
      const promise = this.awaited.get(id);
      this.awaited.delete(id);
      if (result.is === 'error') promise?.reject(new Error(result.message));
      else promise?.resolve(this.here(result));
    });
    this.receive('released', (id) => this.own.delete(id));
  }

  other(name: string, ...args: unknown[]): unknown {
    return this.call(name, args);
  }

  private call(id: number | string, args: unknown[]): unknown {
    this.send('call', { id, args: args.map((arg) => this.across(arg)) });
    const result = this.result;
    if (result.is === 'error') throw new Error(result.message);
    return this.here(result);
  }

  private run(id: number | string, args: Crossed[]): Crossed {
    try {
      return this.across(this.own.get(id)!(...args.map((arg) => this.here(arg))));
    } catch (error) {
      return failure(error);
    }
  }

  private across(value: unknown): Crossed {
    if (typeof value === 'function') {
      this.own.set(++this.lastId, value as AnyFunction);
      return { is: 'function', id: this.lastId };
    }
    if (value instanceof Promise) {
      const id = ++this.lastId;
      const result: Promise<Crossed> =
        value instanceof Answer
          ? value.parcel.then((parcel) => ({ is: 'parcel', parcel }))
          : value.then((settled) => this.across(settled));
      result.catch(failure).then((settled) => this.send('settled', { id, result: settled }));
      return { is: 'promise', id };
    }
    if (holdsFunctions(value))
      return {
        is: 'record',
        members: Object.entries(value).map(([key, member]) => [key, this.across(member)]),
      };
    return { is: 'value', value };
  }

  private here(crossed: Crossed): unknown {
    switch (crossed.is) {
      case 'value':
        return crossed.value;
      case 'record':
        return Object.fromEntries(crossed.members.map(([key, member]) => [key, this.here(member)]));
      case 'function': {
        const stand = (...args: unknown[]) => this.call(crossed.id, args);
        this.collected.register(stand, crossed.id);
        return stand;
      }
      case 'parcel':
        return readParcel(crossed.parcel, (parcel) => this.other('fetched', parcel));
      case 'promise':
        return new Promise((resolve, reject) => this.awaited.set(crossed.id, { resolve, reject }));
      case 'error':
        throw new Error(crossed.message);
    }
  }

  private send<M extends keyof Messages>(message: M, detail: Messages[M]): void {
    const other = this.side === 'page' ? 'bridge' : 'page';
    document.dispatchEvent(new CustomEvent(`to-${other}:${message}`, { detail }));
  }

  private receive<M extends keyof Messages>(message: M, listener: (detail: Messages[M]) => void): void {
    document.addEventListener(`to-${this.side}:${message}`, (event) =>
      listener((event as CustomEvent<Messages[M]>).detail),
    );
  }
}

const failure = (error: unknown): Crossed => ({
  is: 'error',
  message: error instanceof Error ? error.message : String(error),
});

function holdsFunctions(value: unknown): value is Record<string, unknown> {
  return (
    value !== null &&
    typeof value === 'object' &&
    Object.getPrototypeOf(value) === Object.prototype &&
    Object.values(value).some((member) => typeof member === 'function' || holdsFunctions(member))
  );
}
