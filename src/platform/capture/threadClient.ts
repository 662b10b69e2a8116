import { Worker } from 'node:worker_threads';
import type { EventMessage, Operations } from './thread';
import { type Answer, ThreadCalls } from './threadCalls';
import type { HookEvent, NativeModule } from './types';

/** Calls the capture thread, which starts with the first call. */
export class ThreadClient {
  private calls: ThreadCalls<Operations> | null = null;
  /** The last events of one hook may still arrive when the next has been asked for. */
  private readonly callbacks = new Map<number, (event: HookEvent) => void>();
  private lastRun = 0;

  constructor(
    private readonly script: string,
    /** Runs with every new thread, before anything else is asked of it. */
    private readonly onStart: () => void = () => {},
  ) {}

  /** Keeps a window out of all pictures, or lets it back in. */
  protect(window: number, isProtected: boolean): void {
    if (!isProtected && !this.calls) return;
    this.running.call(isProtected ? 'protectWindow' : 'unprotectWindow', window).catch((error) => {
      console.error('[capture] A window could not be kept out of pictures:', error);
    });
  }

  readonly module: Required<NativeModule> = {
    listMonitors: () => this.running.call('listMonitors'),
    monitorFromPoint: (...args) => this.running.call('monitorFromPoint', ...args),
    cursorPosition: () => this.running.call('cursorPosition'),
    windowFromPoint: (...args) => this.running.call('windowFromPoint', ...args),
    activeWindow: () => this.running.call('activeWindow'),
    elementFromPoint: (...args) => this.running.call('elementFromPoint', ...args),
    captureRect: (...args) => this.running.call('captureRect', ...args),
    captureRectToFile: (...args) => this.running.call('captureRectToFile', ...args),
    startClickHook: (callback, config) => {
      this.callbacks.set(++this.lastRun, callback);
      return this.running.call('startClickHook', this.lastRun, config);
    },
    configureClickHook: (...args) => this.running.call('configureClickHook', ...args),
    stopClickHook: async (...args) => {
      const run = this.lastRun;
      await this.running.call('stopClickHook', ...args);
      this.callbacks.delete(run);
    },
    takeHookFrame: (...args) => this.running.call('takeHookFrame', ...args),
    dropHookFrame: (...args) => this.running.call('dropHookFrame', ...args),
    findElements: (...args) => this.running.call('findElements', ...args),
    visibleText: (...args) => this.running.call('visibleText', ...args),
    shownPasswords: (...args) => this.running.call('shownPasswords', ...args),
    findTextBounds: (...args) => this.running.call('findTextBounds', ...args),
    recognizeText: (...args) => this.running.call('recognizeText', ...args),
    listVoices: () => this.running.call('listVoices'),
    synthesizeSpeech: (...args) => this.running.call('synthesizeSpeech', ...args),
  };

  private get running(): ThreadCalls<Operations> {
    if (this.calls) return this.calls;
    const thread = new Worker(this.script);
    const calls = new ThreadCalls<Operations>(thread);
    this.calls = calls;
    /** The next call starts a new thread. */
    const end = (error: Error) => {
      if (this.calls === calls) this.calls = null;
      calls.fail(error);
    };
    thread.unref();
    thread.on('message', (message: Answer | EventMessage) => {
      if (message.kind === 'event') this.callbacks.get(message.run)?.(message.event);
      else calls.hear(message);
    });
    thread.on('error', end);
    thread.on('exit', () => end(new Error('The capture module ended')));
    this.onStart();
    return calls;
  }
}
