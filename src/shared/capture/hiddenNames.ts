import { isAnnotation, isBlur } from '../annotations';
import { escapeRegExp } from '../escapeRegExp';
import { escapeHtml } from '../export/richtext';
import type { Rect } from '../geometry';
import { groupBy } from '../groupBy';
import type { Step } from '../records';
import { detectSensitive } from '../sensitive';
import { HIDDEN } from '../sensitive/readableText';
import { usualReadings } from '../sensitive/usualReadings';
import { isControlHidden, shownText } from './hiddenDetails';
import { quotedIn, quotedNames, quotesName, SPACED } from './quotedNames';
import { clean, MAX_TYPED } from './stepTitles';

const WORD = '[\\p{L}\\p{N}]';

/** Tags and placeholders may be called like somebody, but the addresses of links may tell the name. */
const KEPT = '(</?[a-z]+\\d?(?=\\s*/?>|\\s+[\\w-]+=)[^>"]*|\\[\\[hidden-\\d+\\]\\])';

/** What may stand between the words of a name, such as the end of a bold part. */
const PLAIN_TAG = '</?[a-z]+\\d?>';
const TAG = new RegExp(`(${PLAIN_TAG})`);
const BETWEEN = `(?:[\\s,;:'’()/+_–—-]|\\.(?=\\S)|&nbsp;|%20|%2C|${PLAIN_TAG})+`;
const WORDS = new RegExp(`${WORD}(?:.*${WORD})?`, 'su');

/** More than names of people have. Only they are written in so many ways. */
const MOST_WORDS = 5;
const isCapital = (word: string) => /^\p{Lu}/u.test(word);

/** Models change a placeholder now and then. */
const CHANGED_PLACEHOLDER = /(?:(?:\\\[)+|\[+)\s*hidden[\s_‑-]*(\d+)\s*(?:(?:\\\])+|\]+)|hidden[_‑-](\d+)/gi;

/** What models put around names instead of quotes. */
const OTHER_QUOTES = "(?:['‘’‚‹›〈〉《》`*]|&(?:#3[49]|apos|\\w*quot?);)*";
const PLACEHOLDER = new RegExp(`(${OTHER_QUOTES})\\[\\[hidden-(\\d+)\\]\\](${OTHER_QUOTES})`, 'g');

/** Words, addresses and file names with placeholders, without the sign after them. */
const PART = `(?:${SPACED}|[@_&=%~+/\\\\-]|\\[\\[hidden-\\d+\\]\\])`;
const WHOLE_WORD = new RegExp(`(?:${PART}|[.:?])*${PART}`, 'gu');
const IS_PATH = /[@_=/\\]\[\[hidden-|hidden-\d+\]\](?:[@_=/\\]|\.\w)/;

/** Their names stand beside them. */
const BOXES = ['CheckBox', 'DataItem', 'RadioButton'];

/** In pixels. A control that is narrower shows no name, but an icon. */
const NARROWEST_LETTER = 4;
/** Icons are named after what they do, and then often after a person in their row. */
const PERSON = /^\S+ .*\p{Lu}\S* \p{Lu}/u;

/** Pictures are narrower. */
const ROW_WIDTH = 100_000;

/** Of a control that nothing tells of but the click on it. */
const UNKNOWN = { width: 200, height: 20 };

/** Whether recognised text has the name. Marked letters may have been misread. */
function isInSight(text: string, name: string): boolean {
  const words = name.normalize('NFC').match(new RegExp(`${WORD}+`, 'gu')) ?? [];
  const read = (letter: string) => {
    const readings = usualReadings(letter);
    return readings.length > 0 ? `(?:${[letter, ...readings].map(escapeRegExp).join('|')})` : letter;
  };
  const phrase = words.map((word) => Array.from(word, read).join('')).join('[^\\p{L}\\p{N}]+');
  return new RegExp(`(?<!${WORD})${phrase}(?!${WORD})`, 'iu').test(text);
}

/** The parts of a step's title that its picture hides. */
function hiddenNamesOf(step: Step, surely = false): string[] {
  const blurs = step.imagePath === null ? [] : step.annotations.filter(isAnnotation).filter(isBlur);
  const kinds = blurs.map(({ reason }) => reason);
  const values = detectSensitive(step.title, kinds).map(({ text }) => text);
  const names = [...new Set([...values, ...namesHiddenByHand(step, surely)])];
  const shown = shownText(step).ocrText ?? '';
  // The capture has masked a part of some names itself.
  return names.filter((name) =>
    name.split(HIDDEN).some((part) => /[\p{L}\p{N}]/u.test(part) && !isInSight(shown, part)),
  );
}

/** Where the name of the clicked control may stand: on it, or in its row. */
function placeOfName({ click, capture }: Step): Rect | null {
  const { name = '', controlType = '', bounds } = capture?.element ?? {};
  if (!bounds) {
    const { width, height } = UNKNOWN;
    return click && { x: click.x - width / 2, y: click.y - height / 2, width, height };
  }
  const isOfRow =
    BOXES.includes(controlType) || (PERSON.test(name) && bounds.width < NARROWEST_LETTER * name.length);
  return isOfRow ? { ...bounds, x: 0, width: ROW_WIDTH } : bounds;
}

/**
 * What the title tells of the clicked control, if somebody has blurred its name. With `surely` not what else a title
 * quotes beside it: recognition misses some controls that are in sight.
 */
function namesHiddenByHand(step: Step, surely: boolean): string[] {
  const { title, capture } = step;
  const { element, typed } = capture ?? {};
  const annotations = step.annotations.filter(
    (mark) => isAnnotation(mark) && isBlur(mark) && mark.reason === 'manual',
  );
  const bounds = placeOfName(step);
  if (annotations.length === 0) return [];
  const named = { ...capture, element: { ...element, ...(bounds && { bounds }) } };
  if (!isControlHidden({ ...step, annotations, crop: null, capture: named })) return [];
  const quoted = quotedNames(title).map(({ name }) => name);
  const name = clean(element?.name);
  const isCaption = typed && !BOXES.includes(element?.controlType ?? '');
  const others = surely && !isCaption && quoted.includes(name) ? [] : quoted;
  return [...others, name, clean(typed?.text, MAX_TYPED)].filter((each) => !isCaption || each !== name);
}

/** The names and typed texts that captures wrote into titles, and that blurs hide on the pictures since then. */
export class HiddenNames {
  private readonly inTitles: Map<string, RegExp | null>;
  private readonly everywhere: RegExp | null;
  /** Names as others may write them. */
  private readonly rewritten: (RegExp | null)[];
  private readonly isShown: (name: string) => boolean;
  private readonly inAddresses: RegExp | null;
  private readonly names: readonly string[];
  private readonly owners = new Map<string, string | undefined>();
  private readonly found: string[] = [];

  /** Of `earlier` steps, which the guide no longer shows, others may still tell. */
  constructor(steps: readonly Step[], earlier: readonly Step[] = []) {
    const shown = steps.map((step) => shownText(step).ocrText ?? '').join('\n');
    const isGone = (name: string) => !isInSight(shown, name);
    const inTitles = [
      ...steps.map((step) => ({ id: step.id, names: hiddenNamesOf(step) })),
      ...earlier.map((step) => ({ id: step.id, names: hiddenNamesOf(step).filter(isGone) })),
    ];
    this.inTitles = new Map(
      [...groupBy(inTitles, ({ id }) => id)].map(([id, same]) => [
        id,
        patternOf(same.flatMap(({ names }) => names)),
      ]),
    );
    const names = [...steps, ...earlier].flatMap((step) => hiddenNamesOf(step, true));
    this.names = [...new Set([...names, ...inTitles.flatMap((step) => step.names)])];
    const lower = shown.toLowerCase();
    // Other steps may mean what another picture shows.
    const secret = names.filter((name) => !lower.includes(name.toLowerCase()));
    this.everywhere = patternOf(secret);
    this.rewritten = [
      anyOf([...new Set(secret.flatMap(inOtherOrder))], 'giu'),
      anyOf([...new Set(secret.flatMap(inPart))]),
    ];
    this.isShown = (name) => isInSight(shown, name);
    this.inAddresses = patternOf(secret.flatMap(inAddress));
  }

  /** A text of the guide, or of one of its steps, with a placeholder for each name. */
  hide(text: string, stepId?: string): string {
    // They come first, as a shorter name may be a part of theirs.
    const inAddresses = /[%+]/.test(text) ? this.inAddresses : null;
    const told = [inAddresses, this.inTitles.get(stepId ?? ''), this.everywhere].reduce(
      (told, pattern) =>
        pattern ? told.replace(pattern, (name, kept) => kept ?? this.placeholderOf(name)) : told,
      text,
    );
    const hideParts = (name: string, kept?: string) => {
      const parts = name.split(TAG);
      if (kept || this.isShown(parts.filter((_, at) => at % 2 === 0).join(' '))) return name;
      return parts
        .map((part) => (TAG.test(part) ? part : part.replace(WORDS, (words) => this.placeholderOf(words))))
        .join('');
    };
    return this.rewritten.reduce(
      (told, pattern) => (pattern ? told.replace(pattern, hideParts) : told),
      told,
    );
  }

  /** A text of an answer with its placeholders as they were sent. */
  mend(answer: string): string {
    if (this.found.length === 0) return answer;
    return answer.replace(CHANGED_PLACEHOLDER, (_, whole, bare) => `[[hidden-${whole ?? bare}]]`);
  }

  /**
   * An answer's text. What takes the place of `original` gets only the names that stood there before, quoted as they
   * were: in steps that keep no control, nothing else tells the name the next time.
   */
  restore(text: string, original: string): string {
    // Models take the title's placeholder for the same name in a description, where it may be written another way.
    const here = this.found.filter((name) => original.includes(name));
    const names = this.found.map((name) =>
      here.includes(name) ? name : here.find((other) => this.ownerOf(other) === (this.ownerOf(name) ?? null)),
    );
    const needsQuotes = names.map((name) => name !== undefined && quotesName(original, name));
    const mended = this.mend(text);
    const isQuoted = isKeptIn(mended);
    const quoted = mended.replace(WHOLE_WORD, (word, at) => {
      const places = Array.from(word.matchAll(PLACEHOLDER), ([, , place]) => Number(place));
      const isPath = IS_PATH.test(word) && [at - 1, at + word.length].every((next) => mended[next] !== '"');
      return isPath && !isQuoted(at) && places.some((place) => needsQuotes[place - 1]) ? `"${word}"` : word;
    });
    const isDone = isKeptIn(quoted);
    return quoted.replace(PLACEHOLDER, (_, before, place, after, at) => {
      const name = names[place - 1];
      if (name === undefined) return `${before}…${after}`;
      if (!needsQuotes[place - 1] || isDone(at)) return `${before}${name}${after}`;
      return before && after ? `"${name}"` : `${before}"${name}"${after}`;
    });
  }

  /** Tells the hidden name that a text means by this, if it can be only one. */
  private ownerOf(written: string): string | undefined {
    if (!this.owners.has(written)) {
      const key = keyOf(written);
      const keys = new Set(this.names.map(keyOf));
      const owners = new Set(this.names.filter((name) => isPartOf(written, name)).map(keyOf));
      const [only] = owners.size === 1 ? owners : [];
      this.owners.set(written, keys.has(key) ? key : only);
    }
    return this.owners.get(written);
  }

  private placeholderOf(name: string): string {
    const known = this.found.indexOf(name);
    return `[[hidden-${known < 0 ? this.found.push(name) : known + 1}]]`;
  }
}

/** Where a text needs no more quotes: between some, or in an HTML tag. */
function isKeptIn(text: string): (at: number) => boolean {
  const isQuoted = quotedIn(text);
  return (at) => isQuoted(at) || text.lastIndexOf('<', at) > text.lastIndexOf('>', at);
}

function inAddress(name: string): string[] {
  const whole = name.replace(/\p{Surrogate}/gu, '');
  const part = encodeURIComponent(whole);
  return [encodeURI(whole), part, part.replaceAll('%20', '+')].filter((each) => each !== name);
}

const lettersOf = (name: string): string[] => name.match(/[\p{L}\p{M}]+/gu) ?? [];

const digitsOf = (name: string) => name.replace(/\P{N}/gu, '');

/** The same for a name in any order. Two customers or invoices may differ in their numbers alone. */
const keyOf = (name: string) => [...lettersOf(name.toLowerCase()).sort(), digitsOf(name)].join(' ');

/** Whether a text may mean the name by some of its words. */
function isPartOf(written: string, name: string): boolean {
  const words = lettersOf(name.toLowerCase());
  const parts = lettersOf(written.toLowerCase());
  return parts.length > 1 && parts.every((part) => words.includes(part)) && !digitsOf(written);
}

/** All words of a name, in any order, in capitals, or partly in bold. */
function inOtherOrder(name: string): string[] {
  const words = lettersOf(name);
  // "Sign in" and "New order" are no names.
  const isPhrase = isCapital(words[0] ?? '') && words.slice(1).every((word) => /^\p{Ll}/u.test(word));
  if (words.length < 2 || words.length > MOST_WORDS || isPhrase) return [];
  return [`${anyWord(words)}(?:${BETWEEN}${anyWord(words)}){${words.length - 1}}`];
}

/** Two or more words of somebody's name, without a title or a second first name. */
function inPart(name: string): string[] {
  const words = lettersOf(name);
  const names = words.filter(isCapital);
  const others = words.filter((word) => !isCapital(word));
  if (names.length < 2 || words.length > MOST_WORDS) return [];
  const any = anyWord(
    names.flatMap((word) => [word, word.toUpperCase(), word[0] + word.slice(1).toLowerCase()]),
  );
  const between = others.length > 0 ? `${BETWEEN}(?:${anyWord(others)}${BETWEEN})*` : BETWEEN;
  return [`${any}(?:${between}${any})+`];
}

const anyWord = (words: readonly string[]) => `(?:${[...new Set(words)].join('|')})s?(?!${SPACED})`;

/** The longest first, to leave nothing of a name out. */
function patternOf(names: readonly string[]): RegExp | null {
  const written = [...new Set(names.flatMap((name) => [name, escapeHtml(name)]))];
  return anyOf(
    written
      .sort((one, other) => other.length - one.length)
      .map((name) => escapeRegExp(name).replaceAll(' ', '(?:\\s|&nbsp;|<br>)+')),
  );
}

const anyOf = (patterns: readonly string[], flags = 'gu') =>
  patterns.length > 0
    ? new RegExp(`(?<!${SPACED})(?:${patterns.join('|')})(?!${SPACED})|${KEPT}`, flags)
    : null;
