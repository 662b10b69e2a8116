import { objectOrNull } from '@shared/json';
import { TooLate } from '../errors';

const LAST_ANSWER_MS = 5000;

/** Fails soon after Cancel although the work cannot be stopped any more. It goes on and can still record its result. */
export function soonAfterCancel<T>(work: Promise<T>, signal: AbortSignal): Promise<T> {
  return new Promise((resolve, reject) => {
    signal.addEventListener('abort', () => setTimeout(reject, LAST_ANSWER_MS, new TooLate()));
    work.then(resolve, reject);
  });
}

/** Work that a page may cancel by the id it gave it. */
export class CancellableJobs {
  private readonly controllers = new Map<string, AbortController>();

  cancel(id: string): void {
    this.controllerOf(id).abort();
  }

  /** Answers null when cancelled. Work that was done all the same answers as always. */
  async run<T>(id: string | undefined, work: (signal: AbortSignal) => Promise<T>): Promise<T | null> {
    const { signal } = id === undefined ? new AbortController() : this.controllerOf(id);
    try {
      return signal.aborted ? null : await work(signal);
    } catch (error) {
      if (!signal.aborted || error instanceof TooLate) throw error;
      // The server agreed, but its answer could not be read.
      if (objectOrNull(error)?.status === 200) throw new TooLate();
      return null;
    } finally {
      if (id !== undefined) this.controllers.delete(id);
    }
  }

  /** A large job arrives piece by piece: the wish to cancel it may be here first. */
  private controllerOf(id: string): AbortController {
    const controller = this.controllers.get(id) ?? new AbortController();
    this.controllers.set(id, controller);
    return controller;
  }
}

export const jobs = new CancellableJobs();
