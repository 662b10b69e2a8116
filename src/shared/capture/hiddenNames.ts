import { isAnnotation, isBlur } from '../annotations';
import { escapeRegExp } from '../escapeRegExp';
import { escapeHtml } from '../export/richtext';
import type { Step } from '../records';
import { detectSensitive } from '../sensitive';
import { inSight, recognisedWords } from '../sensitive/inSight';
import { HIDDEN } from '../sensitive/readableText';
import { isControlHidden, shownText, showsCapture } from './hiddenDetails';
import { clean, MAX_TYPED } from './stepTitles';

/** Letters and digits of scripts that put blanks between words. */
const SPACED = '[\\p{Script=Latin}\\p{Script=Greek}\\p{Script=Cyrillic}\\p{N}]';

/** Tags and placeholders may hold somebody's name, too. */
const KEPT = '(</?[a-z]+\\d?(?=[\\s/>])[^>]*>|\\[\\[hidden-\\d+\\]\\])';

const PLACEHOLDER = /\[\[hidden-(\d+)\]\]/g;
/** Models change one now and then. */
const CHANGED_PLACEHOLDER = /(?:\[+\s*)?hidden-(\d+)(?:\s*\]+)?/gi;

/** Automatic titles quote names, each language with its own signs. */
const QUOTED = /["“”„«»「『]([^"“”„«»「」『』]+)["“”«»」』]/g;

/** They are named after the words beside them. */
const BOXES = ['CheckBox', 'DataItem', 'RadioButton'];

/** A row of several lines reaches so far above and below what was clicked. */
const ROW_MARGIN = 25;

/** In pixels. A control that is narrower doesn't show its name, but an icon. */
const NARROWEST_LETTER = 4;

/** The parts of a step's title that its picture hides. `words` are those that can be read there. */
function hiddenNamesOf(step: Step, words: readonly string[]): string[] {
  const blurs = step.imagePath === null ? [] : step.annotations.filter(isAnnotation).filter(isBlur);
  if (blurs.length === 0) return [];
  const kinds = blurs.map(({ reason }) => reason);
  const names = [...detectSensitive(step.title, kinds).map(({ text }) => text), ...namesHiddenByHand(step)];
  const isInSight = inSight(words);
  // The capture has masked a part of some names itself.
  return names.filter((name) => !name.split(HIDDEN).every(isInSight));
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
  // Only recognised text tells what is in sight somewhere else.
  if (!place) return step.ocrText === null ? [] : names;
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
    const isBlurred = steps.some(({ annotations }) => annotations.filter(isAnnotation).some(isBlur));
    const words = steps.map((step) => (isBlurred ? recognisedWords(shownText(step).ocrText ?? '') : []));
    this.inTitles = new Map(steps.map((step, place) => [step.id, hiddenNamesOf(step, words[place]!)]));
    const isInSight = inSight(words.flat());
    // Other steps may mean what another picture shows.
    this.everywhere = patternOf([...this.inTitles.values()].flat().filter((name) => !isInSight(name)));
  }

  /** A text of the guide, or of one of its steps, with a placeholder for each name. */
  hide(text: string, stepId?: string): string {
    const own = patternOf(this.inTitles.get(stepId ?? '') ?? []);
    return [own, this.everywhere].reduce(
      (told, pattern) =>
        pattern ? told.replace(pattern, (name, kept) => kept ?? this.placeholderOf(name)) : told,
      text,
    );
  }

  /** An answer's text. What takes the place of `original` gets only the names that stood there before. */
  restore(text: string, original?: string): string {
    if (original === undefined) return text.replace(PLACEHOLDER, (_, place) => this.found[place - 1] ?? '…');
    if (this.found.length === 0) return text;
    return text.replace(CHANGED_PLACEHOLDER, (placeholder, place) => {
      const name = this.found[place - 1];
      if (original.includes(placeholder)) return placeholder;
      return name !== undefined && original.includes(name) ? name : '…';
    });
  }

  private placeholderOf(name: string): string {
    const known = this.found.indexOf(name);
    return `[[hidden-${known < 0 ? this.found.push(name) : known + 1}]]`;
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
