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

type Parts = readonly PlacedControl[];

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

/** Beside a slider with ends, only a colon or another text between shows that a text is the caption. */
function isEndOfScale({ text, distance, isInLine }: PlacedCaption, slider: PlacedControl, parts: Parts) {
  const hasEnds = parts.some(
    ({ kind, place }) => kind === 'Text' && endsScale(slider.kind, slider.place, place),
  );
  return hasEnds && !(isInLine && (distance > CAPTION_GAP || /:\s*$/.test(text)));
}

/** Whether a caption before both controls is that of the first one alone. */
const takesCaption = (
  { kind: first, place }: PlacedControl,
  { kind, place: { height } }: PlacedControl,
  inToolbar: boolean,
) =>
  // A box to tick with a text of its own, such as "Every" before a number of days.
  BOX_TYPES.includes(first)
    ? isWide(place)
    : CAPTIONED.includes(first) &&
      (inToolbar ||
        // What stands before a button tells about something else, and a button beside a field has no caption of its own.
        first === 'Button' ||
        !FIELD_TYPES.includes(kind) ||
        // Nor does a large field share the caption of one in a line beside it.
        height > HIGHEST_LINE ||
        // A list behind a field chooses something else: "Height [1080] [px]", "Status: [Open] [Newest first]".
        kind === 'ComboBox' ||
        (kind === 'Edit' && first === 'Spinner'));

const fieldsAmong = (parts: Parts) =>
  parts.filter(({ kind }) => FIELD_TYPES.includes(kind)).map(({ place }) => place);

/** Whether fields side by side stand too far apart to share the text before them. */
function isOfFarther(text: PhysicalRect, field: PhysicalRect, parts: Parts): boolean {
  const before = fieldsAmong(parts).filter((other) => follows(text, other) && other.x < field.x);
  const line = [...before, field].sort((one, other) => one.x - other.x);
  return line.some(({ x }, at) => at > 0 && x - line[at - 1]!.x - line[at - 1]!.width > WIDEST_UNIT);
}

/** Whether the text stands in a column of fields that ends before this one, with nothing across: then it is theirs. */
const isAmongFields = (text: PhysicalRect, field: PhysicalRect, parts: Parts) =>
  parts.some(({ kind, place }) => {
    const end = place.x + place.width;
    const isBefore = end <= field.x + 1 && end >= text.x + text.width - 1;
    const isColumn = FILLED.includes(kind) && isBefore && isAcross(place, text);
    return isColumn && !parts.some(({ place: { x, width } }) => x < end - 1 && x + width > end + 1);
  });

/** Whether a control behind a text above a field has it as its caption: "Salmon [Order]", "Attachments [x]". */
const isTaken = ({ text, place }: PlacedCaption, field: PhysicalRect, parts: Parts) =>
  parts.some(({ kind, place: other }) => {
    if (!follows(place, other)) return false;
    if (BOX_TYPES.includes(kind)) return kind === 'RadioButton' || !isWide(other);
    if (!CAPTIONED.includes(kind) || other.x > place.x + place.width + CAPTION_GAP) return false;
    // A list has buttons of its own beside its caption, and a small one explains it.
    const isOrder = isWide(other) && field.height <= HIGHEST_LINE && !/:\s*$/.test(text);
    return kind !== 'Button' || isOrder;
  });

/** Whether a text above a field tells about something else there. */
function isOfOtherBelow(text: PlacedCaption, { kind, place: field }: PlacedControl, parts: Parts): boolean {
  const { place } = text;
  const fields = fieldsAmong(parts);
  const isNearer = (part: PhysicalRect) =>
    isBeneath(place, part) && gapBelow(part, place) + OVERLAP < gapBelow(place, field);
  // The unit of a number, or "[All] of these rules:".
  const isUnitOf = (part: PlacedControl) =>
    ['ComboBox', 'Spinner'].includes(part.kind) && isBehind(place, part.place);
  return (
    (kind === 'Button' && fields.some((other) => follows(other, field))) ||
    // One text above several fields is the first one's.
    fields.some((other) => isInLine(other, field) && other.x >= place.x - 1 && other.x < field.x) ||
    parts.some((part) => isUnitOf(part) || isNearer(part.place)) ||
    isTaken(text, field, parts)
  );
}

/**
 * Those of the texts that are not the captions of other controls, the nearest first. `parts` are all but the texts, and
 * what ends the scale of a slider.
 */
export function captionsOf<T extends PlacedCaption>(
  control: PlacedControl,
  texts: readonly T[],
  parts: Parts,
  inToolbar = false,
): T[] {
  const { kind, place: field } = control;
  const fields = fieldsAmong(parts);
  const isBehindField = ({ place }: T) =>
    fields.some((other) => follows(other, place) && place.x - other.x - other.width <= CAPTION_GAP);
  const line = texts.filter((text) => text.isInLine);
  const [first] = line
    .filter((text) => !isBehindField(text))
    .sort((one, other) => other.place.x - one.place.x);
  const joints = texts.filter((text) => isJoining(text.text, first?.text) && isBehindField(text));
  // "From [Oslo] to [Rome]", unlike the unit of a number.
  const words = kind === 'Edit' ? joints.filter(({ text }) => /\p{L}{2}/u.test(text)) : [];
  const between = parts.filter((part) => takesCaption(part, control, inToolbar));
  const isBehindBox = ({ place }: T) =>
    parts.some((part) => part.kind === kind && isBehind(place, part.place));
  /** Whether the texts of a line stand behind the boxes to tick that they tell about, not before them. */
  const followBoxes = !CAPTIONED.includes(kind) && line.every(isBehindBox);
  const isOthers = (caption: T, { place: text } = caption) =>
    isInLine(text, field)
      ? followBoxes ||
        between.some(({ place }) => follows(text, place) && place.x + place.width <= field.x + 1) ||
        words.some(({ place }) => follows(text, place)) ||
        isOfFarther(text, field, parts) ||
        isAmongFields(text, field, parts)
      : [...texts, ...parts].some(({ place }) => divides(place, text, field)) ||
        isOfOtherBelow(caption, control, parts);
  return texts
    .filter((text) => !joints.includes(text) && !isEndOfScale(text, control, parts) && !isOthers(text))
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
