import { type Annotation, isBlur } from '../../annotations';
import { TURNS, type Turned } from '../../annotations/imageTransform';
import type { CaptureDetails, OcrLine, OcrWord } from '../../capture';
import { defaultStepSettings, normalizeTextBlocks } from '../../defaults';
import {
  cutText,
  type JsonObject,
  listOrEmpty,
  objectOrNull,
  objectsIn,
  oneOf,
  textOr,
  textsIn,
} from '../../json';
import type { Branch, Callout, SharedStepLink, StepSettings, StepStatus } from '../../records';
import { joinLines, readableText, unreadText } from '../../sensitive/readableText';
import type { CountedBlur, HiddenPicture, PackageStep } from './guidePackage';
import { LIMITS } from './limits';
import { sanitizeAnnotations } from './sanitizeAnnotations';
import { boundedOr, clampedOr, pointOrNull, rectOrNull, timeOr } from './values';

const STATUSES: StepStatus[] = ['none', 'todo', 'in-progress', 'done'];
const FRAME_STYLES: StepSettings['frame']['style'][] = ['none', 'border', 'background', 'window'];
const END_KEYS = ['enter', 'tab', 'click', 'finish'];
const MAX_IMAGE_NAME = 200;

const cutOrNull = (value: unknown, length: number) =>
  typeof value === 'string' ? cutText(value, length) : null;

/** `place` is the step's position in its list. A missing id is left empty. */
export function sanitizeStep(step: JsonObject, place: number, now: string): PackageStep {
  const annotations = sanitizeAnnotations(step.annotations);
  return {
    id: cutText(step.id, LIMITS.id),
    parentId: cutOrNull(step.parentId, LIMITS.id),
    orderIndex: boundedOr(step.orderIndex, place),
    title: cutText(step.title, LIMITS.title),
    description: cutText(step.description, LIMITS.text),
    status: oneOf(step.status, STATUSES, 'none'),
    skipped: step.skipped === true,
    imagePath: imageName(step.imagePath),
    originalImagePath: imageName(step.originalImagePath),
    crop: rectOrNull(step.crop),
    click: pointOrNull(step.click),
    annotations,
    settings: stepSettings(objectOrNull(step.settings) ?? {}),
    capture: captureDetails(step.capture),
    ...screenText(step, annotations),
    deletedAt: timeOr(step.deletedAt, null),
    createdAt: timeOr(step.createdAt, now),
    updatedAt: timeOr(step.updatedAt, now),
    ...(Array.isArray(step.hidden) && {
      hidden: objectsIn(step.hidden.slice(0, LIMITS.pictures)).flatMap(hiddenPicture),
    }),
    ...(Array.isArray(step.knownBlurs) && {
      knownBlurs: textsIn(step.knownBlurs.slice(0, LIMITS.annotations)).map((id) => cutText(id, LIMITS.id)),
    }),
  };
}

const blursIn = (marks: unknown): CountedBlur[] =>
  sanitizeAnnotations(marks)
    .filter(isBlur)
    .map(({ changes, ...blur }: CountedBlur) =>
      Number.isSafeInteger(changes) && changes! > 0 ? { ...blur, changes } : blur,
    );

export function hiddenPicture({ picture, blurs, uncovered, turned }: JsonObject): HiddenPicture[] {
  const name = imageName(picture);
  if (name === null) return [];
  const from = turnedFrom(objectOrNull(turned));
  return [{ picture: name, blurs: blursIn(blurs), uncovered: blursIn(uncovered), turned: from }];
}

function turnedFrom(given: JsonObject | null): Turned | null {
  const picture = imageName(given?.picture);
  const turn = TURNS.find((turn) => turn === given?.turn);
  const size = rectOrNull({ x: 0, y: 0, ...objectOrNull(given?.size) });
  return picture && turn && size ? { picture, turn, size: { width: size.width, height: size.height } } : null;
}

/** Files of earlier versions hold the text under blurs too. */
function screenText(step: JsonObject, marks: Annotation[]): Pick<PackageStep, 'ocrText' | 'ocrWords'> {
  const ocrText = cutOrNull(step.ocrText, LIMITS.text);
  const ocrWords = ocrLines(step.ocrWords);
  const blurs = marks.filter(isBlur);
  if (blurs.length === 0) return { ocrText, ocrWords };
  // Without the places of the words none of them can be kept: the picture is read again later.
  if (!ocrWords) return { ocrText: ocrText && unreadText(ocrText), ocrWords };
  const readable = readableText(ocrWords, blurs);
  return { ocrText: ocrText && cutText(joinLines(readable), LIMITS.text), ocrWords: readable };
}

/** A name that was cut would be that of another picture. */
function imageName(value: unknown): string | null {
  return typeof value === 'string' && value.length <= MAX_IMAGE_NAME ? value : null;
}

function stepSettings(given: JsonObject): StepSettings {
  const focus = objectOrNull(given.focusedViewSettings) ?? {};
  const look = objectOrNull(given.imageLook) ?? {};
  const frame = objectOrNull(given.frame) ?? {};
  const standard = defaultStepSettings;
  return {
    forceNewPage: given.forceNewPage === true,
    multiImage: given.multiImage === true,
    contentBlock: given.contentBlock === true,
    focusedView: given.focusedView === true,
    focusedViewSettings: {
      scale: clampedOr(focus.scale, standard.focusedViewSettings.scale, 1, 10),
      x: boundedOr(focus.x, null),
      y: boundedOr(focus.y, null),
    },
    textBlocks: normalizeTextBlocks(given.textBlocks).slice(0, LIMITS.textBlocks).map(cutCallout),
    imageLook: {
      brightness: clampedOr(look.brightness, standard.imageLook.brightness, 0, 4),
      contrast: clampedOr(look.contrast, standard.imageLook.contrast, 0, 4),
      saturation: clampedOr(look.saturation, standard.imageLook.saturation, 0, 4),
      grayscale: look.grayscale === true,
    },
    frame: {
      style: oneOf(frame.style, FRAME_STYLES, standard.frame.style),
      background: cutText(textOr(frame.background, standard.frame.background), 200),
      padding: clampedOr(frame.padding, standard.frame.padding, 0, 50),
      radius: clampedOr(frame.radius, standard.frame.radius, 0, 50),
      shadow: typeof frame.shadow === 'boolean' ? frame.shadow : standard.frame.shadow,
    },
    altText: cutText(given.altText, LIMITS.title),
    sharedFrom: sharedLink(objectOrNull(given.sharedFrom) ?? {}),
    branches: objectsIn(given.branches).slice(0, LIMITS.branches).map(branch),
  };
}

function cutCallout(block: Callout): Callout {
  return {
    ...block,
    id: cutText(block.id, LIMITS.id),
    title: cutText(block.title, LIMITS.title),
    description: cutText(block.description, LIMITS.text),
  };
}

function branch(given: JsonObject, place: number): Branch {
  return {
    id: cutText(given.id, LIMITS.id) || `br-${place}`,
    label: cutText(given.label, LIMITS.title),
    target: cutText(given.target, LIMITS.id) || 'end',
  };
}

function sharedLink(given: JsonObject): SharedStepLink | null {
  const { guideId, insertId, stamp } = given;
  if ([guideId, insertId, stamp].some((part) => typeof part !== 'string')) return null;
  const original = objectOrNull(given.original);
  return {
    guideId: cutText(guideId, LIMITS.id),
    insertId: cutText(insertId, LIMITS.id),
    stamp: cutText(stamp, LIMITS.id),
    ...(original && {
      original: {
        id: cutText(original.id, LIMITS.id),
        parentId: cutOrNull(original.parentId, LIMITS.id),
        orderIndex: boundedOr(original.orderIndex, 0),
      },
    }),
  };
}

/** Holds only what was given, as a capture leaves out what it does not know. */
function captureDetails(value: unknown): CaptureDetails | null {
  const given = objectOrNull(value);
  if (!given) return null;
  const details: CaptureDetails = {};
  if (typeof given.app === 'string') details.app = cutText(given.app, 500);
  if (typeof given.window === 'string') details.window = cutText(given.window, 2_000);
  if (typeof given.url === 'string') details.url = cutText(given.url, 4_000);
  const element = objectOrNull(given.element);
  if (element) {
    const bounds = rectOrNull(element.bounds);
    details.element = {
      name: cutText(element.name, 2_000),
      controlType: cutText(element.controlType, 200),
      ...(bounds && { bounds }),
      ...(typeof element.isInPage === 'boolean' && { isInPage: element.isInPage }),
    };
  }
  const typed = objectOrNull(given.typed);
  if (typed) {
    const endKey = END_KEYS.find((key) => key === typed.endKey);
    details.typed = {
      text: cutOrNull(typed.text, 2_000),
      secret: typed.secret === true,
      ...(endKey && { endKey }),
    };
  }
  return details;
}

function ocrLines(value: unknown): OcrLine[] | null {
  const lines = objectsIn(listOrEmpty(value).slice(0, 5_000))
    .filter((line) => typeof line.text === 'string' && Array.isArray(line.words))
    .map((line) => ({
      text: line.text as string,
      words: objectsIn(line.words).flatMap(ocrWord),
      ...(line.further === true && { further: true }),
    }));
  return lines.length > 0 ? lines : null;
}

function ocrWord({ text, x, y, width, height, letters }: JsonObject): OcrWord[] {
  const placed = [x, y, width, height].every(Number.isFinite);
  if (typeof text !== 'string' || !placed) return [];
  const known = Array.isArray(letters) && letters.length === text.length && letters.every(Number.isFinite);
  return [{ text, x, y, width, height, ...(known && { letters }) } as OcrWord];
}
