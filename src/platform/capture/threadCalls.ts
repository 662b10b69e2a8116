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

export class ThreadCalls<T extends object> {
  private readonly waiting = new Map<number, Waiting>();
  private lastId = 0;

  constructor(private readonly thread: Worker) {}

  call<Name extends MethodName<T>>(name: Name, ...args: Arguments<T[Name]>): Result<T[Name]> {
    return new Promise((resolve, reject) => {
      const id = ++this.lastId;
      this.waiting.set(id, { resolve, reject });
      this.thread.postMessage({ id, name, args } satisfies Call);
    }) as Result<T[Name]>;
  }

  hear(answer: Answer): void {
    const waiting = this.waiting.get(answer.id);
    this.waiting.delete(answer.id);
    if (answer.kind === 'value') waiting?.resolve(answer.value);
    else waiting?.reject(new Error(answer.message));
  }

  /** The thread has ended. */
  fail(error: Error): void {
    for (const { reject } of this.waiting.values()) reject(error);
    this.waiting.clear();
  }
}
