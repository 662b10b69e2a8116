import { Worker } from 'node:worker_threads';
import type { EventMessage, Operations } from './thread';
import { type Answer, ThreadCalls } from './threadCalls';
import type { HookEvent, NativeModule } from './types';

/** Calls the capture thread, which starts with the first call. */
export class ThreadClient {
  private readonly calls: ThreadCalls<Operations>;
  /** The last events of one hook may still arrive when the next has been asked for. */
  private readonly callbacks = new Map<number, (event: HookEvent) => void>();
  private lastRun = 0;

  constructor(
    script: string,
    /** Runs with every new thread, before anything else is asked of it. */
    onStart?: () => void,
  ) {
    this.calls = new ThreadCalls(() => this.createThread(script), onStart);
  }

  /** Keeps a window out of all pictures, or lets it back in. */
  protect(window: number, isProtected: boolean): void {
    if (!isProtected && !this.calls.isRunning) return;
    this.calls.call(isProtected ? 'protectWindow' : 'unprotectWindow', window).catch((error) => {
      console.error('[capture] A window could not be kept out of pictures:', error);
    });
  }

  readonly module: Required<NativeModule> = {
    listMonitors: () => this.calls.call('listMonitors'),
    monitorFromPoint: (...args) => this.calls.call('monitorFromPoint', ...args),
    cursorPosition: () => this.calls.call('cursorPosition'),
    windowFromPoint: (...args) => this.calls.call('windowFromPoint', ...args),
    activeWindow: () => this.calls.call('activeWindow'),
    elementFromPoint: (...args) => this.calls.call('elementFromPoint', ...args),
    captureRect: (...args) => this.calls.call('captureRect', ...args),
    captureRectToFile: (...args) => this.calls.call('captureRectToFile', ...args),
    startClickHook: (callback, config) => {
      this.callbacks.set(++this.lastRun, callback);
      return this.calls.call('startClickHook', this.lastRun, config);
    },
    configureClickHook: (...args) => this.calls.call('configureClickHook', ...args),
    stopClickHook: async (...args) => {
      const run = this.lastRun;
      await this.calls.call('stopClickHook', ...args);
      this.callbacks.delete(run);
    },
    takeHookFrame: (...args) => this.calls.call('takeHookFrame', ...args),
    dropHookFrame: (...args) => this.calls.call('dropHookFrame', ...args),
    findElements: (...args) => this.calls.call('findElements', ...args),
    placedTexts: (...args) => this.calls.call('placedTexts', ...args),
    visibleText: (...args) => this.calls.call('visibleText', ...args),
    shownPasswords: (...args) => this.calls.call('shownPasswords', ...args),
    findTextBounds: (...args) => this.calls.call('findTextBounds', ...args),
    recognizeText: (...args) => this.calls.call('recognizeText', ...args),
    recognizeAgain: (...args) => this.calls.call('recognizeAgain', ...args),
    listVoices: () => this.calls.call('listVoices'),
    synthesizeSpeech: (...args) => this.calls.call('synthesizeSpeech', ...args),
  };

  private createThread(script: string): Worker {
    return new Worker(script).on('message', (message: Answer | EventMessage) => {
      if (message.kind === 'event') this.callbacks.get(message.run)?.(message.event);
    });
  }
}
