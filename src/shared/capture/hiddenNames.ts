import { isAnnotation, isBlur } from '../annotations';
import { escapeRegExp } from '../escapeRegExp';
import type { Step } from '../records';
import { detectSensitive } from '../sensitive';
import { HIDDEN } from '../sensitive/readableText';
import { type CapturedStep, isControlHidden, shownText } from './hiddenDetails';
import { clean, MAX_TYPED } from './stepTitles';

/** Letters and digits of scripts that put blanks between words. */
const SPACED = '[\\p{Script=Latin}\\p{Script=Greek}\\p{Script=Cyrillic}\\p{N}]';

/** Shorter words would be taken for others. */
const SHORTEST_MISREAD = 5;

/** Formatted texts may name theirs like a person. */
const TAG = '(</?[a-z][^>]*>)';

/** Models leave placeholders as they are. */
const PLACEHOLDER = /\[\[hidden-text-(\d+)\]\]/g;

type Texts = Pick<Step, 'title' | 'description'>;

/** As recognition with English data reads them. */
function wordsOf(text: string): string[] {
  const plain = text.normalize('NFKD').replace(/\p{M}/gu, '').toLowerCase();
  return (
    plain
      .replaceAll('ii', 'u')
      .replaceAll('ß', 'ss')
      .match(/[\p{L}\p{N}]+/gu) ?? []
  );
}

const hasPhrase = (words: readonly string[], phrase: readonly string[]) =>
  phrase.length === 0 ||
  words.some((_, start) => phrase.every((word, place) => isReadAs(word, words[start + place] ?? '')));

/** In a longer word, one letter may be misread, lost or added. */
function isReadAs(word: string, read: string): boolean {
  const [shorter, longer] = [word.length, read.length].sort((one, other) => one - other) as [number, number];
  if (shorter < SHORTEST_MISREAD || longer - shorter > 1) return word === read;
  let start = 0;
  while (start < shorter && word[start] === read[start]) start += 1;
  let end = 0;
  while (end < shorter - start && word.at(-1 - end) === read.at(-1 - end)) end += 1;
  return start + end >= longer - 1;
}

/**
 * The texts of a step's title that its picture hides: values of the kinds that were blurred there, and, where somebody has
 * blurred the clicked control or something in its row, its name and whatever else the title quotes.
 */
function hiddenNamesOf(step: CapturedStep): string[] {
  const { title, click, capture } = step;
  const blurs = step.imagePath === null ? [] : step.annotations.filter(isAnnotation).filter(isBlur);
  const kinds = blurs.map(({ reason }) => reason);
  const values = detectSensitive(title, kinds).map(({ text }) => text);
  const annotations = blurs.filter(({ reason }) => reason === 'manual');
  if (annotations.length === 0) return values;
  const isHidden = isControlHidden({ ...step, annotations, crop: null });
  const { y, height } = capture?.element?.bounds ?? { y: click?.y ?? 0, height: 1 };
  // Buttons are named after their row, and boxes after the words beside them.
  const isRowHidden = annotations.some((blur) => blur.y < y + height && blur.y + blur.height > y);
  if (!isHidden && !isRowHidden) return values;

  const quoted = Array.from(title.matchAll(/"([^"]+)"/g), (match) => match[1]!);
  const names = [...quoted, clean(capture?.element?.name), clean(capture?.typed?.text, MAX_TYPED)];
  const shown = wordsOf(shownText(step).ocrText ?? '');
  // The capture has masked a part of some names itself.
  const isShown = (name: string) => name.split(HIDDEN).every((part) => hasPhrase(shown, wordsOf(part)));
  // Recognition reads no others.
  const isReadable = (name: string) => /\p{Script=Latin}/u.test(name);
  return [...values, ...names.filter((name) => !isShown(name) && (isHidden || isReadable(name)))];
}

/** The names and typed texts that captures wrote into titles, and that blurs hide on the pictures since then. */
export class HiddenNames {
  private readonly pattern: RegExp | null;
  private readonly found: string[] = [];

  constructor(steps: readonly CapturedStep[]) {
    const names = [...new Set(steps.flatMap(hiddenNamesOf))].sort((one, other) => other.length - one.length);
    this.pattern =
      names.length > 0
        ? new RegExp(`${TAG}|(?<!${SPACED})(?:${names.map(escapeRegExp).join('|')})(?!${SPACED})`, 'giu')
        : null;
  }

  /** The text with a placeholder for each name. */
  hide(text: string): string {
    if (!this.pattern) return text;
    return text.replace(this.pattern, (name, tag) => {
      if (tag) return tag;
      const known = this.found.indexOf(name);
      return `[[hidden-text-${known < 0 ? this.found.push(name) : known + 1}]]`;
    });
  }

  hideIn<T extends Texts>(step: T): T {
    return { ...step, title: this.hide(step.title), description: this.hide(step.description) };
  }

  /** An answer's text. What takes the place of `original` gets only the names that stood there before. */
  restore(text: string, original = text): string {
    return text.replace(PLACEHOLDER, (placeholder, place) =>
      this.hide(original).includes(placeholder) ? this.found[place - 1]! : '…',
    );
  }
}
