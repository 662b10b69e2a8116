import { PlainError } from '../errors';

/** Work that a page may cancel by the id it gave it. */
export class CancellableJobs {
  private readonly controllers = new Map<string, AbortController>();

  /** A large job arrives piece by piece: the wish to cancel it may be here first. */
  private controllerOf(id: string): AbortController {
    const controller = this.controllers.get(id) ?? new AbortController();
    this.controllers.set(id, controller);
    return controller;
  }

  cancel(id: string): void {
    this.controllerOf(id).abort(new PlainError('Export cancelled'));
  }

  async run<T>(id: string | undefined, work: (signal: AbortSignal) => Promise<T>): Promise<T> {
    if (id === undefined) return work(new AbortController().signal);
    const { signal } = this.controllerOf(id);
    try {
      signal.throwIfAborted();
      return await work(signal);
    } catch (error) {
      signal.throwIfAborted();
      throw error;
    } finally {
      this.controllers.delete(id);
    }
  }
}
