import { isDeepStrictEqual } from 'node:util';
import { type Annotation, isBlur } from '@shared/annotations';
import type { Lists } from '@shared/applyOrder';
import type { SharedStepLink, Step, StepSettings } from '@shared/records';
import { childrenOf, flattenSteps } from '@shared/steptree';
import { idInCopy } from '../db/copyStepRows';
import type { StepContent } from '../db/stepContent';
import type { KeyOf } from './sameSteps';

export const isOf =
  (insertId: string) =>
  ({ settings }: Pick<Step, 'settings'>) =>
    settings.sharedFrom?.insertId === insertId;

/** A step as a linked copy of its set has it. */
export interface WantedStep extends StepContent {
  settings: StepSettings & { sharedFrom: SharedStepLink & Required<Pick<SharedStepLink, 'original'>> };
}

/** What a copy has to show, each step before its substeps. */
export function wantedIn(set: readonly StepContent[], link: SharedStepLink): WantedStep[] {
  const steps = new Map(set.map((step) => [step.id, step]));
  const idIn = (id: string) => idInCopy(link, id);
  return flattenSteps(set).map(({ id, parentId }, orderIndex) => {
    const step = steps.get(id)!;
    const original = { id, parentId, orderIndex };
    return {
      ...step,
      id: idIn(id),
      parentId: parentId && idIn(parentId),
      orderIndex,
      settings: { ...step.settings, sharedFrom: { ...link, original } },
    };
  });
}

/**
 * A copy names the steps of its set, unless an earlier version made it or the set has other ids on this computer. Where
 * steps were added or removed since, places tell nothing, and titles only those that as many steps have.
 */
export const COPY_KEYS: KeyOf<Pick<Step, 'id' | 'title' | 'settings'>>[] = [
  ({ settings }) => settings.sharedFrom?.original?.id,
  ({ id }) => id,
  ({ title }, _, all) => `${all.filter((step) => step.title === title).length} ${title}`,
  (_, place, all) => `${place} ${all.length}`,
];

/** The order that these steps of a copy had in the set when they were last updated, or else have in the guide. */
export function orderBefore(copy: readonly Step[]): Lists {
  const isKnown = copy.every(({ settings }) => settings.sharedFrom?.original);
  const places = copy.map((step) => (isKnown ? step.settings.sharedFrom!.original! : step));
  const ids = new Map(places.map(({ id }, place) => [id, copy[place]!.id]));
  return childrenOf(
    places.map(({ id, parentId, orderIndex }) => ({
      id: ids.get(id)!,
      parentId: ids.get(parentId ?? '') ?? null,
      orderIndex,
    })),
  );
}

type SamePicture = (ofSet: string, ofCopy: string) => boolean;

export function showTheSame(original: StepContent, copy: StepContent, samePicture: SamePicture): boolean {
  const [before, after] = [picturesOf(original), picturesOf(copy)];
  return (
    isDeepStrictEqual(withoutPictures(original), withoutPictures(copy)) &&
    before.length === after.length &&
    before.every((file, place) => samePicture(file, after[place]!))
  );
}

/** A copy may have its pictures under other names. */
const picturesOf = ({ imagePath, annotations }: StepContent) => [
  ...(imagePath ? [imagePath] : []),
  ...annotations.flatMap((mark) => (mark.kind === 'image' ? mark.file : [])),
];

function withoutPictures({ title, description, skipped, crop, click, annotations, settings }: StepContent) {
  const marks = annotations.map(
    (mark): Annotation => ({
      ...mark,
      id: '',
      ...(mark.kind === 'image' && { file: '' }),
    }),
  );
  // Blurs lie under all other marks, in any order.
  const [blurs, others] = [new Set(marks.filter(isBlur)), marks.filter((mark) => !isBlur(mark))];
  return {
    title,
    description,
    skipped,
    crop,
    click,
    blurs,
    others,
    settings: { ...settings, sharedFrom: null },
  };
}
