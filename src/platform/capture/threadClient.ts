import { Worker } from 'node:worker_threads';
import type { Answer, Operations, Result } from './threadProtocol';
import type { HookEvent, NativeModule } from './types';

interface Waiting {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

/** Calls the capture thread, which starts with the first call. */
export class ThreadClient {
  private thread: Worker | null = null;
  private readonly waiting = new Map<number, Waiting>();
  private lastId = 0;
  /** The last events of one hook may still arrive when the next has been asked for. */
  private readonly callbacks = new Map<number, (event: HookEvent) => void>();
  private lastRun = 0;

  constructor(
    private readonly script: string,
    /** Runs with every new thread, before anything else is asked of it. */
    private readonly onStart: () => void = () => {},
  ) {}

  private call<Name extends keyof Operations>(
    name: Name,
    ...args: Parameters<Operations[Name]>
  ): Result<Name> {
    const thread = this.running();
    return new Promise((resolve, reject) => {
      const id = ++this.lastId;
      this.waiting.set(id, { resolve: resolve as Waiting['resolve'], reject });
      thread.postMessage({ id, name, args });
    });
  }

  /** Keeps a window out of all pictures, or lets it back in. */
  protect(window: number, isProtected: boolean): void {
    if (!isProtected && !this.thread) return;
    this.call(isProtected ? 'protectWindow' : 'unprotectWindow', window).catch((error) => {
      console.error('[capture] A window could not be kept out of pictures:', error);
    });
  }

  readonly module: Required<NativeModule> = {
    listMonitors: () => this.call('listMonitors'),
    monitorFromPoint: (...args) => this.call('monitorFromPoint', ...args),
    cursorPosition: () => this.call('cursorPosition'),
    windowFromPoint: (...args) => this.call('windowFromPoint', ...args),
    activeWindow: () => this.call('activeWindow'),
    elementFromPoint: (...args) => this.call('elementFromPoint', ...args),
    captureRect: (...args) => this.call('captureRect', ...args),
    captureRectToFile: (...args) => this.call('captureRectToFile', ...args),
    startClickHook: (callback, config) => {
      this.callbacks.set(++this.lastRun, callback);
      return this.call('startClickHook', this.lastRun, config);
    },
    configureClickHook: (...args) => this.call('configureClickHook', ...args),
    stopClickHook: async (...args) => {
      const run = this.lastRun;
      await this.call('stopClickHook', ...args);
      this.callbacks.delete(run);
    },
    takeHookFrame: (...args) => this.call('takeHookFrame', ...args),
    dropHookFrame: (...args) => this.call('dropHookFrame', ...args),
    findElements: (...args) => this.call('findElements', ...args),
    visibleText: (...args) => this.call('visibleText', ...args),
    findTextBounds: (...args) => this.call('findTextBounds', ...args),
    recognizeText: (...args) => this.call('recognizeText', ...args),
    listVoices: () => this.call('listVoices'),
    synthesizeSpeech: (...args) => this.call('synthesizeSpeech', ...args),
  };

  private running(): Worker {
    if (this.thread) return this.thread;
    const thread = new Worker(this.script);
    this.thread = thread;
    thread.unref();
    thread.on('message', (answer: Answer) => this.hear(answer));
    thread.on('error', (error) => this.ended(thread, error));
    thread.on('exit', () => this.ended(thread, new Error('The capture module ended')));
    this.onStart();
    return thread;
  }

  private hear(answer: Answer): void {
    if (answer.kind === 'event') {
      this.callbacks.get(answer.run)?.(answer.event);
      return;
    }
    const waiting = this.waiting.get(answer.id);
    this.waiting.delete(answer.id);
    if (answer.kind === 'value') waiting?.resolve(answer.value);
    else waiting?.reject(new Error(answer.message));
  }

  /** The next call starts a new thread. */
  private ended(thread: Worker, error: Error): void {
    if (this.thread !== thread) return;
    this.thread = null;
    for (const { reject } of this.waiting.values()) reject(error);
    this.waiting.clear();
  }
}
