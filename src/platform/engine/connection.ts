// The Chromium DevTools protocol over the browser's pipe: commands, events and one session per page.
import type { Readable, Writable } from 'node:stream';
import { Emitter } from '../emitter';
import { decode, encode, messageLength } from './cbor';

// biome-ignore lint/suspicious/noExplicitAny: every command and event of the protocol has its own fields
type Fields = any;

interface Message {
  id?: number;
  method?: string;
  params?: Fields;
  result?: Fields;
  error?: { message: string; data?: string };
  sessionId?: string;
}

interface Call {
  method: string;
  sessionId?: string;
  resolve(result: Fields): void;
  reject(error: Error): void;
}

type SessionEvents = Record<string, [Fields]>;

/** The protocol as one page, or the browser itself, speaks it. */
export class Session extends Emitter<SessionEvents> {
  constructor(
    readonly connection: Connection,
    readonly id: string | undefined,
  ) {
    super();
  }

  /** Commands are carried out in the order in which they are sent, so only answers need to be awaited. */
  send<T = Fields>(method: string, params: object = {}): Promise<T> {
    return this.connection.send(method, params, this.id);
  }

  /** For commands whose failure only means that the page is gone. */
  tell(method: string, params: object = {}): void {
    this.send(method, params).catch(() => {});
  }

  detach(): void {
    if (this.id) this.connection.forget(this.id);
  }
}

/** Speaks the engine's debugging protocol over a pair of pipes that only this process holds. */
export class Connection {
  readonly browser = new Session(this, undefined);
  private readonly sessions = new Map<string, Session>();
  private readonly waiting = new Map<number, Call>();
  private lastId = 0;
  private closed = false;

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    readMessages(input, (message) => this.receive(message as Message));
    input.on('close', () => this.end());
    input.on('error', () => this.end());
    output.on('error', () => this.end());
  }

  session(id: string): Session {
    const known = this.sessions.get(id);
    if (known) return known;
    const session = new Session(this, id);
    this.sessions.set(id, session);
    return session;
  }

  /** The engine no longer answers for a page that is gone. */
  forget(id: string): void {
    this.sessions.delete(id);
    this.fail('The page was closed', ({ sessionId }) => sessionId === id);
  }

  send(method: string, params: object, sessionId?: string): Promise<Fields> {
    return new Promise((resolve, reject) => {
      if (this.closed) {
        reject(new Error('The page engine has ended'));
        return;
      }
      this.waiting.set(++this.lastId, { method, sessionId, resolve, reject });
      this.output.write(encode({ id: this.lastId, method, params, sessionId }));
    });
  }

  private receive(message: Message): void {
    if (message.method) {
      const session = message.sessionId ? this.sessions.get(message.sessionId) : this.browser;
      session?.emit(message.method, message.params);
      if (message.method === 'Target.detachedFromTarget') {
        const { sessionId } = message.params;
        this.sessions.get(sessionId)?.emit('closed', null);
        this.forget(sessionId);
      }
      return;
    }
    const call = this.waiting.get(message.id!);
    this.waiting.delete(message.id!);
    if (message.error)
      call?.reject(new Error(`${call.method}: ${message.error.message} ${message.error.data ?? ''}`));
    else call?.resolve(message.result);
  }

  private end(): void {
    this.closed = true;
    this.fail('The page engine has ended', () => true);
  }

  private fail(reason: string, concerns: (call: Call) => boolean): void {
    for (const [id, call] of this.waiting) {
      if (!concerns(call)) continue;
      this.waiting.delete(id);
      call.reject(new Error(reason));
    }
  }
}

function readMessages(input: Readable, receive: (message: unknown) => void): void {
  let pieces: Buffer[] = [];
  let arrived = 0;
  let expected: number | null = null;
  input.on('data', (piece: Buffer) => {
    pieces.push(piece);
    arrived += piece.length;
    // Long messages arrive in hundreds of pieces: they are put together only once the last one is here.
    if (expected !== null && arrived < expected) return;
    const data = pieces.length === 1 ? pieces[0]! : Buffer.concat(pieces);
    let offset = 0;
    for (;;) {
      expected = messageLength(data, offset);
      if (expected === null || data.length - offset < expected) break;
      receive(decode(data.subarray(offset, offset + expected)));
      offset += expected;
    }
    pieces = offset < data.length ? [data.subarray(offset)] : [];
    arrived = data.length - offset;
  });
}
