type Listeners<Events> = {
  [E in keyof Events]?: Set<(...args: Events[E] extends unknown[] ? Events[E] : never) => void>;
};

/** Typed events. One listener's failure is reported and does not keep the others from hearing. */
export class Emitter<Events extends { [E in keyof Events]: unknown[] }> {
  private readonly listeners: Listeners<Events> = {};

  /** Answers the function that stops listening. */
  on<E extends keyof Events>(event: E, listener: (...args: Events[E]) => void): () => void {
    this.listeners[event] ??= new Set();
    const all = this.listeners[event] as Set<(...args: Events[E]) => void>;
    all.add(listener);
    return () => all.delete(listener);
  }

  once<E extends keyof Events>(event: E, listener: (...args: Events[E]) => void): () => void {
    const stop = this.on(event, (...args) => {
      stop();
      listener(...args);
    });
    return stop;
  }

  /** Calls the listeners at once, in the order in which they were added. */
  emit<E extends keyof Events>(event: E, ...args: Events[E]): void {
    for (const listener of [...((this.listeners[event] ?? []) as Iterable<(...args: Events[E]) => void>)]) {
      try {
        listener(...args);
      } catch (error) {
        console.error(`[platform] A listener of "${String(event)}" failed`, error);
      }
    }
  }
}
