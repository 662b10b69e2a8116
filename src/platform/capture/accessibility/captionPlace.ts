// Tells by their places which texts around a control may be its caption.
import type { PhysicalRect } from '../../types';
import { centerOf } from '../rects';
import { isJoining } from './names';
import { BOX_TYPES, FIELD_TYPES } from './roles';

/** How far above its field a caption may stand. */
const CAPTION_GAP = 30;
/** How far farther right than its caption above a field may begin. */
const DEEPEST_INDENT = 40;
/** GTK lets the title of a frame reach into it. */
const OVERLAP = 2;
/** Between two fields of one line, such as "days". */
const WIDEST_UNIT = 80;
/** The most between a box or a field and its text behind it. */
const BEHIND_BOX = 14;

/** May have a caption beside them. */
export const CAPTIONED = ['Button', ...FIELD_TYPES];

/** How much wider than high a control is that shows a text in one line. */
export const TEXT_SHAPE = 1.5;

const isWide = ({ width, height }: PhysicalRect) => width > TEXT_SHAPE * height;

/** What is higher holds several lines. */
const HIGHEST_LINE = 48;

/** Unlike buttons and drop-downs, never captions of what stands behind them. */
const FILLED = ['Calendar', 'Edit', 'List', 'Slider', 'Spinner', 'Table', 'Tree'];

export interface PlacedControl {
  /** Its control type. */
  kind: string;
  place: PhysicalRect;
}

export interface PlacedCaption {
  /** With its colon. */
  text: string;
  distance: number;
  /** Before its field, not above it. */
  isInLine: boolean;
  place: PhysicalRect;
}

export function isInLine(text: PhysicalRect, field: PhysicalRect): boolean {
  const middle = text.y + text.height / 2;
  return middle >= field.y && middle <= field.y + field.height;
}

/** Some programs tie the label of the next line to a field as well. */
export function textsOfLine(field: PhysicalRect, texts: string[], places: PhysicalRect[]): string[] {
  const ofLine = texts.filter((_, index) => isInLine(places[index]!, field));
  return ofLine.length > 0 ? ofLine : texts;
}

/** In a grid, the box of a text may reach to the far end of the control behind it. */
function follows(text: PhysicalRect, control: PhysicalRect): boolean {
  const end = text.x + text.width;
  const isBeneath = text.x < control.x && Math.abs(end - control.x - control.width) <= 1;
  return isInLine(text, control) && (control.x >= end - 1 || isBeneath);
}

const isAcross = (one: PhysicalRect, other: PhysicalRect) =>
  one.x < other.x + other.width && one.x + one.width > other.x;

/** Whether a part stands below the text and above the field. */
const divides = (part: PhysicalRect, text: PhysicalRect, field: PhysicalRect) =>
  part.height > 2 * OVERLAP &&
  part.y >= text.y + text.height - OVERLAP &&
  part.y + part.height <= field.y + OVERLAP &&
  isAcross(part, field);

/** Whether a text stands behind a slider, which says what its end means: "Slow [ ] Fast". */
export const endsScale = (kind: string, slider: PhysicalRect, text: PhysicalRect) =>
  kind === 'Slider' &&
  isInLine(text, slider) &&
  text.x >= slider.x + slider.width - 1 &&
  text.x <= slider.x + slider.width + CAPTION_GAP;

/**
 * Those of the texts that are not the captions of other controls, the nearest first. `parts` are all but the texts, and
 * what ends the scale of a slider.
 */
export function captionsOf<T extends PlacedCaption>(
  { kind, place: field }: PlacedControl,
  texts: readonly T[],
  parts: readonly PlacedControl[],
  inToolbar = false,
): T[] {
  const others = parts.filter((part) => CAPTIONED.includes(part.kind));
  const fields = others.filter((other) => other.kind !== 'Button').map(({ place }) => place);
  const isBehindField = ({ place }: PlacedCaption) =>
    fields.some((other) => follows(other, place) && place.x - other.x - other.width <= CAPTION_GAP);
  const [ofFirst] = texts
    .filter((caption) => caption.isInLine && !isBehindField(caption))
    .sort((one, other) => other.place.x - one.place.x);
  const isJoint = (text: T) => isJoining(text.text, ofFirst?.text) && isBehindField(text);
  /** Whether a word stands between a text and a field that is no number: "From [Oslo] to [Rome]". */
  const isBeforeWord = (text: PhysicalRect) =>
    kind === 'Edit' &&
    texts.some((other) => isJoint(other) && /\p{L}{2}/u.test(other.text) && follows(text, other.place));
  const endsCaption = (other: PlacedControl) =>
    inToolbar ||
    // What stands before a button tells about something else, and a button beside a field has no caption of its own.
    other.kind === 'Button' ||
    !FIELD_TYPES.includes(kind) ||
    // Nor does a large field share the caption of one in a line beside it.
    field.height > HIGHEST_LINE ||
    // A list behind a field chooses something else: "Height [1080] [px]", "Status: [Open] [Newest first]".
    kind === 'ComboBox' ||
    (kind === 'Edit' && other.kind === 'Spinner');
  /** A box to tick with a text of its own, such as "Every" before a number of days. */
  const isWorded = ({ kind, place }: PlacedControl) => BOX_TYPES.includes(kind) && isWide(place);
  const between = [...others.filter(endsCaption), ...parts.filter(isWorded)].map(({ place }) => place);
  const isBehindOther = kind === 'Button' && fields.some((other) => follows(other, field));
  /** One caption may serve several fields side by side. */
  const isOfFarther = (text: PhysicalRect) =>
    [...fields.filter((other) => follows(text, other) && other.x < field.x), field]
      .sort((one, other) => one.x - other.x)
      .some(
        ({ x }, index, line) => index > 0 && x - line[index - 1]!.x - line[index - 1]!.width > WIDEST_UNIT,
      );
  /** Whether the text stands in a column of fields that ends before this one, with nothing across: then it is theirs. */
  const isAmongFields = (text: PhysicalRect) =>
    parts.some((part) => {
      const end = part.place.x + part.place.width;
      const isBefore = end <= field.x + 1 && end >= text.x + text.width - 1;
      const isColumn = FILLED.includes(part.kind) && isBefore && isAcross(part.place, text);
      return isColumn && !parts.some(({ place }) => place.x < end - 1 && place.x + place.width > end + 1);
    });
  const isBehindBox = ({ place }: T) =>
    parts.some((part) => part.kind === kind && isBehind(place, part.place));
  /** Whether the texts of a line stand behind the boxes to tick that they tell about, not before them. */
  const followBoxes =
    !CAPTIONED.includes(kind) && texts.filter(({ isInLine }) => isInLine).every(isBehindBox);
  const hasEnds = parts.some((part) => part.kind === 'Text' && endsScale(kind, field, part.place));
  /** Beside a slider with ends, only a colon or another text between shows that a text is the caption. */
  const isEnd = ({ text, distance, isInLine }: T) =>
    hasEnds && !(isInLine && (distance > CAPTION_GAP || /:\s*$/.test(text)));
  /** Whether a control behind a text above the field has it as its caption: "Salmon [Order]", "Attachments [x]". */
  const isTaken = ({ text, place, isInLine }: T) =>
    !isInLine &&
    parts.some((part) => {
      if (!follows(place, part.place)) return false;
      if (BOX_TYPES.includes(part.kind)) return part.kind === 'RadioButton' || !isWorded(part);
      if (!CAPTIONED.includes(part.kind) || part.place.x > place.x + place.width + CAPTION_GAP) return false;
      // A list has buttons of its own beside its caption, and a small one explains it.
      const isOrder = isWide(part.place) && field.height <= HIGHEST_LINE && !/:\s*$/.test(text);
      return part.kind !== 'Button' || isOrder;
    });
  const isOthers = (text: PhysicalRect) =>
    isInLine(text, field)
      ? between.some((other) => follows(text, other) && other.x + other.width <= field.x + 1) ||
        isOfFarther(text) ||
        isAmongFields(text) ||
        isBeforeWord(text) ||
        followBoxes
      : isBehindOther ||
        // One text above several fields is the first one's.
        fields.some((other) => isInLine(other, field) && other.x >= text.x - 1 && other.x < field.x) ||
        texts.some(({ place }) => divides(place, text, field)) ||
        parts.some(
          (part) =>
            divides(part.place, text, field) ||
            // The unit of a number, or "[All] of these rules:".
            (['ComboBox', 'Spinner'].includes(part.kind) && isBehind(text, part.place)) ||
            (isBeneath(text, part.place) && gapBelow(part.place, text) + OVERLAP < gapBelow(text, field)),
        );
  return texts
    .filter((text) => !isOthers(text.place) && !isTaken(text) && !isJoint(text) && !isEnd(text))
    .sort((one, other) => one.distance - other.distance);
}

/** In a grid, the head of a column tells about the fields in all its lines. */
export function headOfColumn<T extends Pick<PlacedCaption, 'place'>>(
  field: PhysicalRect,
  texts: readonly T[],
): T | undefined {
  const [head, another] = texts.filter(
    ({ place: { x, y, width } }) => x === field.x && width === field.width && y < field.y,
  );
  const isInRow = texts.some((text) => text !== head && text.place.y === head?.place.y);
  return isInRow && !another ? head : undefined;
}

/** Null for a text that cannot be the field's caption. One in the same line wins over one above. */
export function captionDistance(field: PhysicalRect, text: PhysicalRect): number | null {
  if (follows(text, field)) {
    // In another column, a line may stand a little higher or lower.
    const isAskew = Math.abs(centerOf(text).y - centerOf(field).y) > field.height / 3;
    return isAskew && field.height <= HIGHEST_LINE ? null : field.x - text.x - text.width;
  }
  const gap = gapBelow(text, field);
  // What begins farther left or right tells about something else.
  const above =
    gap >= -OVERLAP &&
    gap <= CAPTION_GAP &&
    text.x >= field.x - DEEPEST_INDENT &&
    text.x <= field.x + field.width / 2 &&
    text.x + text.width > field.x;
  return above ? gap + field.width : null;
}

const gapBelow = (upper: PhysicalRect, lower: PhysicalRect) => lower.y - upper.y - upper.height;

/** Whether a text stands under the middle of a control, as the captions of pictures and knobs do. */
export function isBeneath(text: PhysicalRect, control: PhysicalRect): boolean {
  const gap = gapBelow(control, text);
  const isCentred = Math.abs(centerOf(text).x - centerOf(control).x) <= OVERLAP;
  return isCentred && gap >= -OVERLAP && gap <= CAPTION_GAP;
}

/** Whether a text above this field may be the title of several: another one stands right below. */
export const leadsStack = (field: PhysicalRect, parts: readonly PlacedControl[]) =>
  parts.some(({ kind, place }) => {
    const gap = gapBelow(field, place);
    return FIELD_TYPES.includes(kind) && place.x === field.x && gap >= 0 && gap <= BEHIND_BOX;
  });

export function isBehind(text: PhysicalRect, control: PhysicalRect): boolean {
  const gap = text.x - control.x - control.width;
  return isInLine(text, control) && gap >= 0 && gap <= BEHIND_BOX;
}

/** The text of a box to tick, if there is one among these parts. Null for the last of several boxes: it is not its own. */
export function textBehind<T extends { isText: boolean; place: PhysicalRect }>(
  box: PhysicalRect,
  parts: readonly T[],
): T | null | undefined {
  const isLast = parts.some((part) => !part.isText && isBehind(box, part.place));
  return isLast ? null : parts.find((part) => part.isText && isBehind(part.place, box));
}
