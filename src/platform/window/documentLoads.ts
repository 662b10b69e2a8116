interface Waiting {
  document: string;
  resolve(): void;
  reject(error: Error): void;
}

/** Who waits for which document of a page to have loaded. */
export class DocumentLoads {
  private readonly waiting = new Set<Waiting>();
  private lastLoaded = '';

  /** `document` is the engine's name for it. */
  loaded(document: string): Promise<void> {
    if (document === this.lastLoaded) return Promise.resolve();
    return new Promise((resolve, reject) => this.waiting.add({ document, resolve, reject }));
  }

  finish(document: string): void {
    this.lastLoaded = document;
    for (const load of this.waiting) {
      if (load.document !== document) continue;
      this.waiting.delete(load);
      load.resolve();
    }
  }

  fail(error: Error): void {
    for (const { reject } of this.waiting) reject(error);
    this.waiting.clear();
  }
}
