import type { AiImage, AiRequest } from '@shared/ai/types';
import { ENTITIES } from '@shared/export/richtext';
import type { Step } from '@shared/records';
import { useEditor } from '@/editor/store';
import { toDataUri } from '@/export/images';
import { type ScanWait, waitForScans } from '@/export/waitForScans';

export const newRequestId = (): string => crypto.randomUUID();

/** A guide's steps with all their blurs, which tell what a request may say of them. */
export async function scannedSteps(guideId: string, wait?: ScanWait): Promise<Step[]> {
  await waitForScans(guideId, wait);
  return api.steps.list(guideId);
}

/** Sends a writing request with the open guide's own instructions. The signal cancels it in the core. */
export async function ask(
  request: Omit<AiRequest, 'id'> & { id?: string },
  signal?: AbortSignal,
): Promise<string> {
  signal?.throwIfAborted();
  const guideInstructions = useEditor.getState().guide?.settings.aiInstructions.trim();
  const id = request.id ?? newRequestId();
  const cancel = () => void api.ai.cancel(id).catch(() => {});
  signal?.addEventListener('abort', cancel);
  try {
    const answer = await api.ai.complete({ ...(guideInstructions && { guideInstructions }), ...request, id });
    // The answer may have been on its way already.
    signal?.throwIfAborted();
    return decodeNames(answer);
  } finally {
    signal?.removeEventListener('abort', cancel);
  }
}

/** Models write letters as names, such as "&eacute;", of which stored texts know only those of HTML's own signs. */
function decodeNames(answer: string): string {
  return answer.replace(/&([a-z][a-z\d]*);/gi, (reference, name) =>
    ENTITIES.has(name.toLowerCase())
      ? reference
      : new DOMParser().parseFromString(reference, 'text/html').documentElement.textContent,
  );
}

/** The screenshot as a model gets it: cropped, reduced, and with its blurs burned in. */
export async function aiScreenshot(step: Step): Promise<AiImage | null> {
  const { rasterizeStep } = await import('@/export/rasterizeStep');
  const image = await rasterizeStep(step, {
    format: 'jpeg',
    quality: 0.85,
    maxSide: 1280,
    clickMarkers: true,
    frame: false,
  });
  return image && { mime: image.mime, base64: toDataUri(image.bytes, image.mime).split(',')[1]! };
}
