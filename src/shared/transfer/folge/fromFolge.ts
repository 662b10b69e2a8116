import type { CaptureDetails } from '../../capture';
import { BLOCK_POSITIONS, BLOCK_TYPES, defaultGuideSettings, defaultStepSettings } from '../../defaults';
import { htmlToText } from '../../export/richtext';
import type { Size } from '../../geometry';
import { type JsonObject, objectOrNull, objectsIn, oneOf, textOr } from '../../json';
import type { Callout, Placeholder, StepSettings, StepStatus } from '../../records';
import type { GuidePackage, PackageGuide, PackageStep } from '../package/guidePackage';
import { fromFabric } from './fromFabric';
import { field, isoTime, isSet, newFolgeId, numberOr, rounded } from './values';

const STATUSES: StepStatus[] = ['none', 'todo', 'in-progress', 'done'];

/** A guide keeps the id of the one that it was copied from. */
export function folgeGuideId({ sourceGuideId, id }: JsonObject): string {
  return textOr(sourceGuideId, '') || textOr(id, '');
}

/**
 * A guide of Folge, another program for step-by-step guides, with its steps as a package, which still has to
 * be sanitised. `sizeOf` gives the size of the screenshot that a step names.
 */
export function fromFolge(
  guide: JsonObject,
  steps: readonly JsonObject[],
  folderPath: string[],
  sizeOf: (path: string) => Size | null,
): GuidePackage {
  return {
    guide: toGuide(guide, folderPath),
    steps: steps.map((step, place) => toStep(step, place, sizeOf)),
  };
}

function toGuide(guide: JsonObject, folderPath: string[]): PackageGuide {
  return {
    id: folgeGuideId(guide) || newFolgeId(),
    title: textOr(guide.title, '').trim() || 'Imported guide',
    description: textOr(guide.description, ''),
    isFavorite: isSet(guide.isFavorited),
    settings: { ...defaultGuideSettings, placeholders: placeholders(guide) },
    tags: ['folge'],
    folderPath,
    createdAt: isoTime(guide.createdAt),
    updatedAt: isoTime(guide.updatedAt),
  };
}

function placeholders({ settings }: JsonObject): Placeholder[] {
  return objectsIn(objectOrNull(field(settings))?.placeholders)
    .map(({ key, value }) => ({ key: textOr(key, ''), value: textOr(value, '') }))
    .filter(({ key }) => /^[\w-]+$/.test(key));
}

function toStep(step: JsonObject, place: number, sizeOf: (path: string) => Size | null): PackageStep {
  const path = textOr(step.path, '') || null;
  const settings = objectOrNull(field(step.settings)) ?? {};
  return {
    id: textOr(step.id, '') || `step-${place}`,
    parentId: textOr(step.parentId, '') || null,
    orderIndex: numberOr(step.orderId, place),
    title: textOr(step.title, ''),
    description: textOr(step.description, ''),
    status: oneOf(step.status, STATUSES, 'none'),
    skipped: isSet(step.hidden),
    imagePath: path,
    originalImagePath: null,
    crop: crop(step),
    click: path ? click(step, sizeOf(path)) : null,
    annotations: path ? fromFabric(step.objects) : [],
    settings: stepSettings(settings),
    capture: captured(objectOrNull(settings.captureMeta) ?? {}),
    ocrText: null,
    ocrWords: null,
    deletedAt: isSet(step.markedToDelete) ? isoTime(step.updatedAt) : null,
    createdAt: isoTime(step.createdAt),
    updatedAt: isoTime(step.updatedAt),
  };
}

function crop(step: JsonObject): PackageStep['crop'] {
  const area = objectOrNull(field(step.cropped_data)) ?? {};
  const [x, y, width, height] = [area.x, area.y, area.width, area.height].map((side) =>
    rounded(numberOr(side, 0)),
  ) as [number, number, number, number];
  return width > 0 && height > 0 ? { x, y, width, height } : null;
}

function click(step: JsonObject, size: Size | null): PackageStep['click'] {
  const point = objectOrNull(field(step.interaction)) ?? {};
  const [x, y] = [numberOr(point.x, -1), numberOr(point.y, -1)];
  const inside = size && x >= 0 && y >= 0 && x <= size.width && y <= size.height;
  return inside ? { x: rounded(x), y: rounded(y) } : null;
}

function stepSettings(settings: JsonObject): StepSettings {
  const focus = objectOrNull(settings.focusedViewSettings) ?? {};
  return {
    ...defaultStepSettings,
    forceNewPage: settings.forceToANewPage === true,
    multiImage: settings.multiImageStep === true,
    contentBlock: settings.contentBlock === true,
    focusedView: settings.focusedView === true,
    focusedViewSettings: {
      scale: numberOr(focus.scale, 2),
      x: numberOr(focus.x, null),
      y: numberOr(focus.y, null),
    },
    textBlocks: objectsIn(settings.textblocks).map(callout),
  };
}

function callout({ type, position, title, description }: JsonObject, place: number): Callout {
  return {
    id: `tb-${place}-${newFolgeId()}`,
    type: oneOf(type, BLOCK_TYPES, 'info'),
    position: oneOf(position, BLOCK_POSITIONS, 'after-description'),
    title: textOr(title, ''),
    description: htmlToText(textOr(description, '')),
  };
}

function captured({ name, roleFriendly, role }: JsonObject): CaptureDetails | null {
  if (typeof name !== 'string' || name === '') return null;
  return { element: { name, controlType: textOr(roleFriendly, '') || textOr(role, '') } };
}
