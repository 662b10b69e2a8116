import type { Part } from './typedText';

/** The letters of a text, and between which of them it has changed. */
export class ChangingText {
  constructor(
    private readonly letters: readonly string[],
    /** How many letters have stayed at its beginning and at its end. */
    private readonly first = Infinity,
    private readonly last = Infinity,
  ) {}

  get length(): number {
    return this.letters.length;
  }

  get text(): string {
    return this.letters.join('');
  }

  /** Null as long as nothing has changed. */
  get changed(): Part | null {
    const stop = this.length - this.last;
    if (stop < this.first) return null;
    const lengthTo = (letter: number) => this.letters.slice(0, letter).join('').length;
    return [lengthTo(this.first), lengthTo(stop)];
  }

  /** With other letters at this place in place of so many. */
  replace(at: number, deleted: number, added: readonly string[]): ChangingText {
    const rest = this.letters.slice(at + deleted);
    const letters = [...this.letters.slice(0, at), ...added, ...rest];
    return new ChangingText(letters, Math.min(this.first, at), Math.min(this.last, rest.length));
  }

  /** As it was found to be. */
  correct(text: string): ChangingText {
    return new ChangingText(Array.from(text), this.first, this.last);
  }
}
