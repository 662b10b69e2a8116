import { toast } from '@/components/dialogs';
import { attempt } from '@/lib/actions';
import { waitForScansWithToast } from './waitForScans';

interface AnnotatedPng {
  bytes: Uint8Array;
  title: string;
}

/** One step's screenshot in full size, as it is drawn on screen. */
async function annotatedPng(guideId: string, stepId: string): Promise<AnnotatedPng | null> {
  await waitForScansWithToast([guideId]);
  const step = (await api.steps.list(guideId)).find(({ id }) => id === stepId);
  if (!step?.imagePath) return null;
  // Only exports need the rasteriser, and it is large.
  const { FULL_SIZE_PNG, rasterizeStep } = await import('./rasterizeStep');
  const image = await rasterizeStep(step, FULL_SIZE_PNG);
  return image && { bytes: image.bytes, title: step.title || 'Screenshot' };
}

export async function copyAnnotatedImage(guideId: string, stepId: string): Promise<void> {
  await attempt(async () => {
    const image = await annotatedPng(guideId, stepId);
    if (!image) return;
    await api.export.copyImage(image.bytes);
    toast('Copied the annotated screenshot');
  });
}

export async function saveAnnotatedImage(guideId: string, stepId: string): Promise<void> {
  await attempt(async () => {
    const image = await annotatedPng(guideId, stepId);
    if (image && (await api.export.saveImage(image.bytes, `${image.title}.png`)))
      toast('Saved the annotated screenshot');
  });
}
