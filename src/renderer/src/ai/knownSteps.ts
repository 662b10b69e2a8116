import type { OcrLine } from '@shared/capture';
import { HiddenNames, hiddenNamesOf } from '@shared/capture/hiddenNames';
import type { Step } from '@shared/records';
import { joinLines } from '@shared/sensitive/readableText';
import { waitForScans } from '@/export/waitForScans';

interface KnownSteps {
  steps: Step[];
  names: HiddenNames;
}

/** By the steps and their pictures, as each request needs them again. */
const readings = new Map<string, Promise<OcrLine[]>>();

/** A guide's steps once its scans have ended, with the names that their pictures hide. */
export async function knownSteps(guideId: string, signal?: AbortSignal): Promise<KnownSteps> {
  await waitForScans(guideId, { signal });
  const steps = await Promise.all((await api.steps.list(guideId)).map(withText));
  signal?.throwIfAborted();
  return { steps, names: new HiddenNames(steps) };
}

/** Nobody has read the pictures that were added by hand, and only their text tells which names are still in sight. */
async function withText(step: Step): Promise<Step & { ocrWords?: OcrLine[] }> {
  const { id, imagePath, ocrText } = step;
  if (ocrText !== null || hiddenNamesOf(step).length === 0) return step;
  const key = `${id} ${imagePath}`;
  const reading = readings.get(key) ?? api.steps.ocrWords(id);
  readings.set(key, reading);
  const ocrWords = await reading.catch(() => {
    readings.delete(key);
    // In a picture that cannot be read, no name is in sight.
    return [];
  });
  return { ...step, ocrText: joinLines(ocrWords), ocrWords };
}
