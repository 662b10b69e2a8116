/** Joins two streams of events of which neither is sure to come first. */
export class Mailbox<T> {
  private readonly letters: T[] = [];
  private readonly readers: ((letter: T) => void)[] = [];

  put(letter: T): void {
    const reader = this.readers.shift();
    if (reader) reader(letter);
    else this.letters.push(letter);
  }

  take(): Promise<T> {
    if (this.letters.length > 0) return Promise.resolve(this.letters.shift()!);
    return new Promise((resolve) => this.readers.push(resolve));
  }

  empty(): void {
    this.letters.length = 0;
  }
}
