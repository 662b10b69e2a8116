import { isAnnotation, isBlur } from '../annotations';
import { escapeRegExp } from '../escapeRegExp';
import { escapeHtml } from '../export/richtext';
import type { Step } from '../records';
import { detectSensitive } from '../sensitive';
import { HIDDEN } from '../sensitive/readableText';
import { isControlHidden, shownText, showsCapture } from './hiddenDetails';
import { clean, MAX_TYPED } from './stepTitles';

/** Letters and digits of scripts that put blanks between words. */
const SPACED = '[\\p{Script=Latin}\\p{Script=Greek}\\p{Script=Cyrillic}\\p{N}]';

/** Tags and placeholders may hold somebody's name, too. */
const KEPT = '(</?[a-z]+\\d?(?=[\\s/>])[^>]*>|\\[\\[hidden-\\d+\\]\\])';

/** Models change a placeholder now and then, and long answers are cut. */
const RETURNED = /(?:\[+\s*)?hidden-(\d+)(?:\s*\]+)?|\[\[[a-z]*-?$/gi;

/** Automatic titles quote names, each language with its own signs. */
const QUOTED = /["“”„«»「『]([^"“”„«»「」『』]+)["“”«»」』]/g;

/** They are named after the words beside them. */
const BOXES = ['CheckBox', 'DataItem', 'RadioButton'];

/** A row of several lines reaches so far above and below what was clicked. */
const ROW_MARGIN = 25;

/** In pixels. A control that is narrower doesn't show its name, but an icon. */
const NARROWEST_LETTER = 4;

/** Shorter words would be taken for others. */
const SHORTEST_MISREAD = 5;

/** As recognition with English data reads them. */
function wordsOf(text: string): string[] {
  const plain = text.normalize('NFKD').replace(/\p{M}/gu, '').toLowerCase();
  const alike = plain.replaceAll('ii', 'u').replaceAll('ß', 'ss');
  return alike.match(/[\p{L}\p{N}]+/gu) ?? [];
}

/** In a longer word, one letter may be misread, lost or added. */
function isReadAs(word: string, read: string): boolean {
  const [shorter, longer] = word.length < read.length ? [word, read] : [read, word];
  const isSure = shorter.length < SHORTEST_MISREAD || longer.length > shorter.length + 1 || /\d/.test(word);
  if (isSure) return word === read;
  let start = 0;
  while (start < shorter.length && word[start] === read[start]) start += 1;
  let end = 0;
  while (end < shorter.length - start && word.at(-1 - end) === read.at(-1 - end)) end += 1;
  return start + end >= longer.length - 1;
}

const hasPhrase = (words: readonly string[], phrase: readonly string[]) =>
  phrase.length === 0 ||
  words.some((_, start) => phrase.every((word, place) => isReadAs(word, words[start + place] ?? '')));

/** The parts of a step's title that its picture hides. */
function hiddenNamesOf(step: Step): string[] {
  const blurs = step.imagePath === null ? [] : step.annotations.filter(isAnnotation).filter(isBlur);
  if (blurs.length === 0) return [];
  const kinds = blurs.map(({ reason }) => reason);
  const names = [...detectSensitive(step.title, kinds).map(({ text }) => text), ...namesHiddenByHand(step)];
  const shown = wordsOf(shownText(step).ocrText ?? '');
  // The capture has masked a part of some names itself.
  return names.filter((name) => !name.split(HIDDEN).every((part) => hasPhrase(shown, wordsOf(part))));
}

/** What the title tells of the clicked control, if somebody has blurred that or something in its row. */
function namesHiddenByHand(step: Step): string[] {
  const { title, click, capture } = step;
  const { element, typed } = capture ?? {};
  const annotations = step.annotations
    .filter(isAnnotation)
    .filter(isBlur)
    .filter(({ reason }) => reason === 'manual');
  if (annotations.length === 0) return [];
  const isBox = BOXES.includes(element?.controlType ?? '');
  const quoted = Array.from(title.matchAll(QUOTED), (match) => match[1]!);
  const named = clean(element?.name);
  // Where something was typed, that is a caption.
  const names = [...quoted, named, clean(typed?.text, MAX_TYPED)].filter(
    (name) => isBox || !typed || name !== named,
  );

  const place = showsCapture(step) ? (element?.bounds ?? (click && { ...click, width: 1, height: 1 })) : null;
  if (place && isControlHidden({ ...step, annotations, crop: null })) return names;
  // Only recognised text tells what is in sight beside a blur.
  if (shownText(step).ocrText === null) return [];
  if (!place) return names;
  const isInRow = annotations.some(
    ({ y, height }) => y < place.y + place.height + ROW_MARGIN && y + height > place.y - ROW_MARGIN,
  );
  // Icons are named after their row as well, but those with one word after what they do.
  const isIcon = (name: string) => /\s/.test(name) && place.width < NARROWEST_LETTER * name.length;
  return isInRow ? names.filter((name) => isBox || !element || isIcon(name)) : [];
}

/** The names and typed texts that captures wrote into titles, and that blurs hide on the pictures since then. */
export class HiddenNames {
  private readonly inTitles: Map<string, string[]>;
  private readonly everywhere: RegExp | null;
  private readonly found: string[] = [];

  constructor(steps: readonly Step[]) {
    this.inTitles = new Map(steps.map((step) => [step.id, hiddenNamesOf(step)]));
    const names = [...this.inTitles.values()].flat();
    const shown = new Set(
      names.length > 0 ? steps.flatMap((step) => wordsOf(shownText(step).ocrText ?? '')) : [],
    );
    // Other texts may mean what another picture shows.
    this.everywhere = patternOf(names.filter((name) => !wordsOf(name).every((word) => shown.has(word))));
  }

  /** The text with a placeholder for each name. */
  hide(text: string, pattern = this.everywhere): string {
    if (!pattern) return text;
    return text.replace(pattern, (name, kept) => {
      if (kept) return kept;
      const known = this.found.indexOf(name);
      return `[[hidden-${known < 0 ? this.found.push(name) : known + 1}]]`;
    });
  }

  hideIn<T extends Pick<Step, 'id' | 'title' | 'description'>>(step: T): T {
    const title = this.hide(step.title, patternOf(this.inTitles.get(step.id) ?? []));
    return { ...step, title: this.hide(title), description: this.hide(step.description) };
  }

  /** An answer's text. What takes the place of `original` gets only the names that stood there before. */
  restore(text: string, original?: string): string {
    if (this.found.length === 0) return text;
    return text.replace(RETURNED, (_, place) => {
      const name = this.found[place - 1];
      return name !== undefined && (original?.includes(name) ?? true) ? name : '…';
    });
  }
}

/** The longest first, to leave nothing of a name out. */
function patternOf(names: readonly string[]): RegExp | null {
  if (names.length === 0) return null;
  const written = [...new Set(names.flatMap((name) => [name, escapeHtml(name)]))];
  const any = written
    .sort((one, other) => other.length - one.length)
    .map((name) => escapeRegExp(name).replaceAll(' ', '\\s+'))
    .join('|');
  return new RegExp(`(?<!${SPACED})(?:${any})(?!${SPACED})|${KEPT}`, 'gu');
}
