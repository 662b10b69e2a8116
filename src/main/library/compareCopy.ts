import { isDeepStrictEqual } from 'node:util';
import type { Annotation } from '@shared/annotations';
import type { Step } from '@shared/records';
import { relinkStep } from '@shared/stepLinks';
import { flattenSteps } from '@shared/steptree';
import type { StepContent } from '../db/stepContent';

type SamePicture = (ofSet: string, ofCopy: string) => boolean;

/** Whether the copy in a guide still shows what its set does. */
export function isCurrent(
  set: readonly StepContent[],
  guide: readonly StepContent[],
  insertId: string,
  samePicture: SamePicture,
): boolean {
  const originals = flattenSteps(set);
  const inCopy = new Set(guide.filter(isOf(insertId)).map(({ id }) => id));
  const copies = flattenSteps(guide).filter(({ id }) => inCopy.has(id));
  if (originals.length !== copies.length) return false;
  const pairs = new Map(originals.map(({ id }, place) => [id, copies[place]!.id]));
  const steps = new Map([...set, ...guide].map((step) => [step.id, step]));
  return originals.every(({ id, parentId }, place) => {
    const copy = copies[place]!;
    const parent = copy.parentId !== null && inCopy.has(copy.parentId) ? copy.parentId : null;
    return (
      (pairs.get(parentId ?? '') ?? null) === parent &&
      showTheSame(relinkStep(steps.get(id)!, pairs), steps.get(copy.id)!, samePicture)
    );
  });
}

export const isOf =
  (insertId: string) =>
  ({ settings }: Pick<Step, 'settings'>) =>
    settings.sharedFrom?.insertId === insertId;

function showTheSame(original: StepContent, copy: StepContent, samePicture: SamePicture): boolean {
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
  return { title, description, skipped, crop, click, marks, settings: { ...settings, sharedFrom: null } };
}

/** What each step of an old copy has become in the new one: the step of its title, or else that in its place. */
export function successorsOf(old: readonly Step[], created: readonly Step[]): Map<string, string> {
  const successors = new Map<string, string>();
  for (const step of old) {
    const [before, now] = [old, created].map((copy) => copy.filter(({ title }) => title === step.title));
    // Nothing tells which of several steps with one title came or went.
    if (before!.length === now!.length) successors.set(step.id, now![before!.indexOf(step)]!.id);
  }
  // Once steps were added or removed, places tell nothing.
  if (old.length !== created.length) return successors;
  const taken = new Set(successors.values());
  for (const [place, { id }] of old.entries()) {
    const inPlace = created[place]!.id;
    if (!successors.has(id) && !taken.has(inPlace)) successors.set(id, inPlace);
  }
  return successors;
}
