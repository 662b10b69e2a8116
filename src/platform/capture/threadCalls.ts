import type { MessagePort, Worker } from 'node:worker_threads';

/** Calls of one thread to an object that lives in another. */

interface Call {
  id: number;
  name: string;
  args: unknown[];
}

export type Answer =
  { kind: 'value'; id: number; value: unknown } | { kind: 'error'; id: number; message: string };

interface Waiting {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

// biome-ignore lint/suspicious/noExplicitAny: any argument list fits a method
type Method = (...args: any[]) => unknown;
type MethodName<T> = { [K in keyof T]: T[K] extends Method ? K : never }[keyof T] & string;
type Arguments<M> = M extends (...args: infer A) => unknown ? A : never;
type Result<M> = M extends (...args: never[]) => infer R ? Promise<Awaited<R>> : never;

/** Answers the calls that arrive at a port with the object's methods, or with those given in their place. */
export function serveCalls(port: MessagePort, target: object, instead: Record<string, Method> = {}): void {
  port.on('message', async ({ id, name, args }: Call) => {
    const answer = (message: Answer) => port.postMessage(message);
    try {
      const method = instead[name] ?? (target as Record<string, Method>)[name]!;
      answer({ kind: 'value', id, value: await method.apply(target, args) });
    } catch (error) {
      answer({ kind: 'error', id, message: error instanceof Error ? error.message : String(error) });
    }
  });
}

/** The thread starts with the first call. When it ends its calls fail, and the next one starts it anew. */
export class ThreadCalls<T extends object> {
  private thread: Worker | null = null;
  private readonly waiting = new Map<number, Waiting>();
  private lastId = 0;

  constructor(
    private readonly create: () => Worker,
    /** Runs with every new thread, before anything else is asked of it. */
    private readonly onStart: () => void = () => {},
  ) {}

  get isRunning(): boolean {
    return this.thread !== null;
  }

  call<Name extends MethodName<T>>(name: Name, ...args: Arguments<T[Name]>): Result<T[Name]> {
    return new Promise((resolve, reject) => {
      const thread = this.thread ?? this.start();
      const id = ++this.lastId;
      this.waiting.set(id, { resolve, reject });
      thread.postMessage({ id, name, args } satisfies Call);
    }) as Result<T[Name]>;
  }

  private start(): Worker {
    const thread = this.create();
    this.thread = thread;
    const end = (error: Error) => {
      if (this.thread !== thread) return;
      this.thread = null;
      for (const { reject } of this.waiting.values()) reject(error);
      this.waiting.clear();
    };
    thread.on('message', (answer: Answer) => this.onAnswer(answer));
    thread.on('error', end);
    thread.on('exit', () => end(new Error('The capture module ended')));
    thread.unref();
    this.onStart();
    return thread;
  }

  /** Other messages of the thread answer no call. */
  private onAnswer(answer: Answer): void {
    const waiting = this.waiting.get(answer.id);
    this.waiting.delete(answer.id);
    if (answer.kind === 'value') waiting?.resolve(answer.value);
    else waiting?.reject(new Error(answer.message));
  }
}
