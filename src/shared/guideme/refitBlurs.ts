import type { BlurMark } from '../annotations';
import { newId } from '../annotations/drawShape';
import type { OcrLine, OcrWord } from '../capture';
import type { ImageRect, Point, Rect, Size } from '../geometry';
import { groupBy } from '../groupBy';
import { centerOf, covers, growRect, rectContains, rectsIntersect, unionRects } from '../rects';
import { readableText } from '../sensitive/readableText';
import { findTextAreas, findTypedAreas, lineSpans, spanBox, TEXT_PAD } from '../sensitive/textAreas';
import { type MovedWord, movedWords, shiftAround } from './movedWords';
import { findRests, findTurned, inAnyOrder, turnedForms } from './partsOfText';

/** In letters. */
const MOST_NOISE = 3;

/** The text that recognition found in a screenshot. */
interface Reading {
  lines: OcrLine[];
  /** Further readings of the same picture. */
  extraLines?: OcrLine[];
}

/** Of an earlier screenshot, on which some of the blurs came to be. */
interface Origin extends Reading {
  blurs: readonly BlurMark[];
}

/** Of the old and the new screenshot. */
export interface Readings {
  before: Reading;
  now: Reading;
  /** The oldest first. The old screenshot may lack what its blurs hid, as it was cut off there. */
  origins?: readonly Origin[];
}

interface RefitBlurs {
  blurs: BlurMark[];
  /** False when the text under some blur was not found again, or there was none. */
  sure: boolean;
}

/** Where a text may be now: it moved with what surrounds it, or, in a list that was sorted, with a word beside it. */
type Expected = ImageRect[];

type FindText = (text: string, lines: readonly OcrLine[]) => ImageRect[];

/** Where a text that stood in sight may be now. */
type InSight = (text: string, find: FindText) => Expected[];

/** A text under a blur, in one line. */
interface HiddenText {
  text: string;
  box: ImageRect;
  expected: Expected;
  /** Recognition sees short words in photos too, and they stand in sight anywhere. */
  isSure: boolean;
}

/**
 * The blurs that were drawn by hand, over the same text in the new screenshot. Where that is not found, a blur moves with
 * what surrounds it, or else by `shift`, also out of the picture: at its edge it would hide other texts, now and later.
 */
export function refitBlurs(
  blurs: readonly BlurMark[],
  { before, now, origins = [] }: Readings,
  picture: Size,
  shift: Point,
): RefitBlurs {
  const words = movedWords(before.lines, now.lines);
  const lines = linesOf(now);
  const all = blurs.map((blur) => {
    const around = shiftAround(blur, words) ?? shift;
    const last = textsUnder(blur, before, now);
    const isOn = (origin: Origin) => origin.blurs.some(({ id }) => id === blur.id);
    const since = origins.some(isOn) ? origins.findIndex(isOn) : origins.length;
    const first = origins[since] ? textsSince(blur, origins[since], now) : last;
    // The old screenshot may show only a part of what the blur hid at first.
    const isOther = ({ text }: Found) => !first.some((whole) => whole.text.includes(text));
    const texts = [...withWhole(first, before, now), ...last.filter(isOther)].map((each) => {
      const isSure = lettersOf(each.text).length > MOST_NOISE || blur.height < 2 * each.box.height;
      return { ...each, expected: [moved(each.box, around), ...each.expected], isSure };
    });
    const isGone = first.length > 0 && !first.some((text) => isIn(last, text));
    return { blur, around, texts, first, since, isGone };
  });
  // A text that once stood in more places is looked for everywhere by the blur that hid it first.
  const hidden = all.filter(
    ({ first, since, isGone }) =>
      !isGone || !all.some((other) => other.since < since && first.every((text) => isIn(other.first, text))),
  );
  const [bare, ...bareEarlier] = [{ ...before, blurs }, ...origins].map((each) =>
    readableText(linesOf(each), each.blurs),
  );
  const inSight: InSight = (text, find) => [
    ...find(text, bare!).map((box) => {
      const expected = withWordsBeside(box, words);
      return expected.length > 0 ? expected : [moved(box, shiftAround(box, words) ?? shift)];
    }),
    ...find(text, bareEarlier.flat()).map(() => []),
  ];
  const texts = hidden.flatMap((each) => each.texts);
  const stay = wordsThatStay(before, now, blurs);
  const { homes, others } = findAgain(texts, inSight, lines, stay, picture);

  const kept: typeof hidden = [];
  for (const each of hidden) {
    const { blur, around, texts, first } = each;
    const known = texts.find((text) => homes.has(keyOf(text)));
    const home = known && homes.get(keyOf(known))!;
    const next = moved(blur, home ? { x: home.x - known.box.x, y: home.y - known.box.y } : around);
    // Two blurs in one place may part again in the next screenshot.
    const isSpare = (other: (typeof hidden)[number]) =>
      hides(other.blur, next) && first.every((text) => isIn(other.first, text));
    if (!kept.some(isSpare)) kept.push({ ...each, blur: next });
  }
  const placed = kept.map((each) => each.blur);
  const add = (blur: BlurMark) => placed.some((other) => hides(other, blur)) || placed.push(blur);
  for (const { blur, texts } of hidden) {
    const places = texts.flatMap((text) =>
      [homes.get(keyOf(text)) ?? [], others.get(text.text) ?? []].flat(),
    );
    for (const place of places) add({ ...blur, ...place, id: newId() });
  }
  const isFound = ({ texts }: (typeof hidden)[number]) =>
    texts.length > 0 && texts.every((text) => homes.has(keyOf(text)));
  return { blurs: placed, sure: hidden.every(isFound) };
}

const isIn = (texts: readonly Found[], { text }: Found) => texts.some((each) => each.text === text);

const keyOf = ({ text, box }: Pick<Found, 'text' | 'box'>) => `${box.x} ${box.y} ${text}`;

/** The words of lines that stood in sight as often before, in whatever order. */
function wordsThatStay(before: Reading, now: Reading, blurs: readonly BlurMark[]): OcrWord[] {
  const byWords = (lines: readonly OcrLine[]) => groupBy(lines, ({ text }) => inAnyOrder(text));
  const readings = [before.lines, before.extraLines ?? []].map((each) => byWords(readableText(each, blurs)));
  return [...byWords(now.lines)].flatMap(([text, same]) => {
    const stays = readings.some((reading) => (reading.get(text)?.length ?? 0) >= same.length);
    // A word alone may be what the end of a row, or an edge, left of a hidden name.
    return stays && text.includes(' ') ? same.flatMap(({ words }) => words) : [];
  });
}

/** Gives each hidden text its place in the new lines, the nearest first, and tells where else it may stand there. */
function findAgain(
  hidden: readonly HiddenText[],
  inSight: InSight,
  lines: readonly OcrLine[],
  /** What stood in sight before, and holds no parts of a hidden text. */
  stay: readonly OcrWord[],
  picture: Size,
) {
  const fresh = readableText(lines, stay);
  const isFresh = (place: ImageRect) =>
    !stay.some((word) => rectsIntersect(growRect(place, -TEXT_PAD), word));
  /** One row of a text that goes on in the next may read like another that stood in sight. */
  const nearFresh = (places: ImageRect[]) =>
    places.filter((place) =>
      places.some((row) => isFresh(row) && rectsIntersect(growRect(row, 2 * row.height), place)),
    );
  /** By the texts and their places in the old screenshot. */
  const homes = new Map<string, ImageRect>();
  const others = new Map<string, ImageRect[]>();
  for (const text of new Set(hidden.map((each) => each.text))) {
    const same = hidden.filter((each) => each.text === text);
    // The words of a name that was found are no parts of another one. Between other words, two people may share them.
    const sure = [
      ...findTextAreas(lines, text, { wholeWord: true, inOneLine: true }),
      ...findTurned(text, lines, true),
    ];
    const findWrapped = (form: string) =>
      nearFresh(findTextAreas(readableText(lines, sure), form, { wholeWord: true }));
    const found = [...sure, ...findWrapped(text), ...findTurned(text, lines)];
    if (found.length === 0) found.push(...findTextAreas(lines, text, { wholeWord: true }));
    const misread = found.length > 0 ? [] : nearFresh(findMisread(text, lines));
    const forms = found.length + misread.length > 0 ? [] : turnedForms(text);
    const whole = [...found, ...forms.flatMap(findWrapped)];
    const rests = findRests(text, readableText(fresh, [...whole, ...misread]), picture)
      .filter(({ place, isSure }) => isSure || same.some(({ expected }) => isAt(expected, place)))
      .map(({ place }) => place);
    const alike = found.length + rests.length > 0 ? [] : findAlike(text, lines);
    const places = distinct([...whole, ...misread, ...rests, ...alike]);
    const seen = inSight(text, findPlain);
    const seenInNames = inSight(text, placesOf);
    const plain = findPlain(text, lines);
    const turned = findTurned(text, fresh);
    // A file name that stood in sight, or a name like this one, does not uncover the plain text that takes its place.
    const seenLike = (place: ImageRect) =>
      isAt(plain, place) ? seen : isAt(turned, place) ? [] : seenInNames;
    const wasSeen = (place: ImageRect) => seenLike(place).some((expected) => isAt(expected, place));
    const isTold = ({ expected }: HiddenText) =>
      places.some((place) => isNear(expected, place) && !wasSeen(place));
    // What also stood in sight is no secret by itself: the blur hides what stands in this place, if that can be told.
    const isSecret = same.some(({ isSure }) => isSure) && (seen.length === 0 || !same.every(isTold));
    const mayBeHidden = (place: ImageRect) =>
      same.some(({ expected }) => isAt(expected, place)) ||
      (!wasSeen(place) && (isSecret || same.some(({ expected }) => isNear(expected, place))));
    const free = new Set(places.filter(mayBeHidden));
    const pairs = same.flatMap((each) =>
      [...free]
        .filter((place) => seen.length === 0 || isNear(each.expected, place))
        .map((place) => ({ key: keyOf(each), place, distance: distance(each.expected, place) })),
    );
    for (const { key, place } of pairs.sort((a, b) => a.distance - b.distance)) {
      if (!homes.has(key) && free.delete(place)) homes.set(key, place);
    }
    others.set(text, [...free]);
  }
  return { homes, others };
}

const linesOf = ({ lines, extraLines = [] }: Reading) => [...lines, ...extraLines];

/** Not as addresses and file names write it. */
const findPlain: FindText = (text, lines) => findTextAreas(lines, text, { wholeWord: true, onlyPlain: true });

const withWordsBeside = (box: ImageRect, words: readonly MovedWord[]): Expected =>
  words.filter(({ from }) => isBeside(box, from)).map(({ by }) => moved(box, by));

/** In the same row, or right above. */
function isBeside(box: ImageRect, word: Point): boolean {
  const { x, y } = centerOf(box);
  const isLabel = Math.abs(word.x - x) < 2 * box.width && word.y < y && word.y > y - 1.5 * box.height;
  return (Math.abs(word.y - y) < box.height / 2 || isLabel) && !rectContains(box, word);
}

const isAt = (expected: Expected, place: ImageRect) =>
  expected.some((each) => rectContains(each, centerOf(place)));

const isNear = (expected: Expected, place: ImageRect) =>
  expected.some((each) => rectsIntersect(growRect(each, each.height), place));

const lettersOf = (text: string) => text.match(/[\p{L}\p{N}]/gu) ?? [];

const distance = (expected: Expected, { x, y }: Point) =>
  Math.min(...expected.map((each) => Math.hypot(each.x - x, each.y - y)));

function moved<P extends Point>(place: P, by: Point): P {
  return { ...place, x: place.x + by.x, y: place.y + by.y };
}

function hides(blur: BlurMark, other: BlurMark): boolean {
  // The padding of a text that was found may reach out of a blur that was drawn close to it.
  const text = growRect(other, -TEXT_PAD);
  return blur.mode === other.mode && covers<Rect>(blur, text.width > 0 && text.height > 0 ? text : other);
}

type Found = Omit<HiddenText, 'isSure'>;

/** Of several readings, the first that is found again. */
function textsUnder(blur: BlurMark, { lines, extraLines = [] }: Reading, now: Reading): Found[] {
  const words = movedWords(lines, now.lines);
  const readings = [lines, extraLines]
    .map((each) => hiddenIn(each, blur, words))
    .filter((each) => each.length > 0);
  const firstWith = (...finds: FindText[]) =>
    readings.find((texts) => texts.every((text) => isFoundIn(now, text, ...finds)));
  return firstWith(placesOf) ?? firstWith(placesOf, findMisread) ?? readings[0] ?? [];
}

/** What the blur hid where it came to be, as if that had moved with it. */
function textsSince(blur: BlurMark, { blurs, ...reading }: Origin, now: Reading): Found[] {
  const first = blurs.find(({ id }) => id === blur.id);
  const by = first && { x: blur.x - first.x, y: blur.y - first.y };
  return by ? textsUnder(first, reading, now).map((text) => ({ ...text, box: moved(text.box, by) })) : [];
}

/** With each text that went on in the next rows, where it may stand in one by now. */
function withWhole(texts: Found[], before: Reading, now: Reading): Found[] {
  const isOnceIn = ({ lines, extraLines = [] }: Reading, text: string) =>
    Math.max(...[lines, extraLines].map((each) => findTurned(text, each, true).length)) === 1;
  // Such a row is found by itself. Together with its neighbours, cells beside it would pass for its parts.
  const isClear = ({ text }: Found) =>
    lettersOf(text).length > MOST_NOISE && isOnceIn(before, text) && isOnceIn(now, text);
  const clear = new Set(texts.filter(isClear));
  const runs = [2, 3]
    .flatMap((rows) => texts.slice(rows - 1).map((_, at) => texts.slice(at, at + rows)))
    .filter((run) => !run.every((row) => clear.has(row)));
  const wholes = runs.map((run) => ({
    text: run
      .map(({ text }) => text)
      .join(' ')
      .replace(/(?<=\p{L})- /gu, '-'),
    box: unionRects(run.map(({ box }) => box))!,
    expected: run.flatMap(({ expected }) => expected),
  }));
  return [...texts, ...wholes.filter((whole) => isFoundIn(now, whole, findWhole, findMisread))];
}

const isFoundIn = (reading: Reading, { text }: Found, ...finds: FindText[]) =>
  finds.some((find) => find(text, linesOf(reading)).length > 0);

function hiddenIn(lines: readonly OcrLine[], blur: BlurMark, words: readonly MovedWord[]): Found[] {
  return lines.flatMap((line) => {
    const { text, spans } = lineSpans(line);
    const readable = readableText([line], [blur])[0]!.words.map((word) => word.text);
    const masked = readable.join(' ');
    // The screenshot may show bullets of its own.
    const isHidden = (letter: string, at: number) => letter !== masked[at];
    const start = text.split('').findIndex(isHidden);
    const end = text.split('').findLastIndex(isHidden) + 1;
    const box = start < 0 ? null : spanBox(spans, start, end);
    return box && lettersOf(text.slice(start, end)).length > 0
      ? [{ text: text.slice(start, end), box, expected: withWordsBeside(box, words) }]
      : [];
  });
}

/** Further readings find a text once more, at nearly the same place. */
function distinct(places: readonly ImageRect[]): ImageRect[] {
  return places.filter(
    (place, at) => !places.slice(0, at).some((earlier) => covers(growRect(earlier, place.height / 2), place)),
  );
}

/** Also with its words in another order. */
const findWhole: FindText = (text, lines) => [
  ...findTextAreas(lines, text, { wholeWord: true }),
  ...findTurned(text, lines),
];

/** Recognition reads letters such as “ü” another way each time. */
const findMisread: FindText = (text, lines) =>
  findTextAreas(lines, text, { wholeWord: true, mayBeMisread: true });

const findAlike: FindText = (text, lines) =>
  findTypedAreas(lines, [{ text, kind: 'secret' }]).map(({ bounds }) => bounds);

const placesOf: FindText = (text, lines) => {
  const whole = findWhole(text, lines);
  return whole.length > 0 ? whole : findAlike(text, lines);
};
