const IDLE_MS = 5000;

/** Keeps things that are slow to make for their next use, and disposes of those that stay idle. */
export class Pool<T> {
  /** With their expiry timers. */
  private readonly idle = new Map<T, ReturnType<typeof setTimeout>>();

  constructor(
    private readonly create: () => T,
    private readonly dispose: (item: T) => void,
  ) {}

  /** What `work` failed with is not used again. */
  async use<Result>(work: (item: T) => Promise<Result>): Promise<Result> {
    const [item = this.create()] = this.idle.keys();
    clearTimeout(this.idle.get(item));
    this.idle.delete(item);
    try {
      const result = await work(item);
      this.keep(item);
      return result;
    } catch (error) {
      this.dispose(item);
      throw error;
    }
  }

  private keep(item: T): void {
    const expire = () => {
      this.idle.delete(item);
      this.dispose(item);
    };
    this.idle.set(item, setTimeout(expire, IDLE_MS));
  }
}
