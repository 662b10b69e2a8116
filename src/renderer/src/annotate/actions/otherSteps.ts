import { pictureAddress } from '@shared/pictureAddress';
import type { Step } from '@shared/records';
import { confirm, toast } from '@/components/dialogs';
import { changeable, isLinked } from '@/editor/linkedSteps';
import { stepById, useEditor } from '@/editor/store';
import { attempt } from '@/lib/actions';
import { plural } from '@/lib/format';
import { imageSize } from '@/lib/imageSize';
import { annotate, selectedMarks, useAnnotate } from '../store';
import { saveNow } from '../store/saving';

/** The steps that have a screenshot, in outline order. */
export function imageSteps({ steps, flat } = useEditor.getState()): { step: Step; number: string }[] {
  const byId = new Map(steps.map((step) => [step.id, step]));
  return flat.flatMap(({ id, number }) => {
    const step = byId.get(id);
    return step?.imagePath ? [{ step, number }] : [];
  });
}

export const imageStepIds = () => imageSteps().map(({ step }) => step.id);

/** Those that can be opened in the image editor. */
export const editableImageSteps = (editor = useEditor.getState()) =>
  imageSteps(editor).filter(({ step }) => !isLinked(step.id));

export function goRelative(delta: -1 | 1): void {
  const { stepId, switchStep } = annotate();
  const ids = editableImageSteps().map(({ step }) => step.id);
  const next = stepId && ids[ids.indexOf(stepId) + delta];
  if (next) void switchStep(next);
}

/** The ids of the other steps whose screenshot has the same size in pixels. */
export async function sameSizeSteps(step: Step): Promise<string[]> {
  const measure = ({ guideId, imagePath }: Step) => imageSize(pictureAddress(guideId, imagePath ?? ''));
  const own = await measure(step);
  if (!own) return [];
  const others = useEditor.getState().steps.filter(({ id, imagePath }) => imagePath && id !== step.id);
  const sizes = await Promise.all(others.map(measure));
  return others
    .filter((_, at) => sizes[at]?.width === own.width && sizes[at].height === own.height)
    .map(({ id }) => id);
}

export async function cropSameSizeSteps(step: Step): Promise<void> {
  const { crop } = annotate();
  const ids = changeable(await sameSizeSteps(step));
  if (ids.length === 0) return toast('No other steps have a screenshot of the same size');
  const message = `Apply this crop to ${plural(ids.length, 'other step')} with the same screenshot size?`;
  if (!(await confirm({ title: 'Crop other steps', message, confirmText: 'Apply' }))) return;
  await saveNow();
  await attempt(async () => {
    await api.steps.setCrop(ids, crop);
    toast(`Cropped ${plural(ids.length, 'step')}`);
  });
}

export async function copySelectionTo(step: Step, targets: string[]): Promise<void> {
  const marks = selectedMarks();
  const steps = changeable(targets);
  if (marks.length === 0 || steps.length === 0) return;
  await saveNow();
  const ids = marks.map(({ id }) => id);
  const changed = await attempt(() => api.steps.copyAnnotations(step.id, ids, steps));
  await attempt(() => useEditor.getState().reload());
  if (!changed) return;
  // Copies of a scan's blurs are the person's own, and go when the edit is undone.
  annotate().session?.claim(steps.flatMap((id) => stepById(id)?.annotations.slice(-ids.length) ?? []));
  useAnnotate.setState({ edited: true });
  toast(`Copied ${plural(marks.length, 'annotation')} to ${plural(changed, 'step')}`);
}

export async function frameAllSteps(): Promise<void> {
  const ids = changeable(imageStepIds());
  await attempt(async () => {
    await api.steps.updateMany(ids, { settings: { frame: annotate().frame } });
    await useEditor.getState().reload();
    toast(`Frame applied to ${plural(ids.length, 'screenshot')}`);
  });
}
