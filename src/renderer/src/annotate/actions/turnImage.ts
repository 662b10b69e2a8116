import { type Turn, turnedSize, turnPoint, turnStep } from '@shared/annotations/imageTransform';
import type { Size } from '@shared/geometry';
import type { Step } from '@shared/records';
import { stepImageUrl } from '@/lib/imageAddresses';
import { annotate } from '../store';
import { editsSave, saveNow } from '../store/saving';

/** The turned picture as a PNG, and its size before the turn. */
async function turnPixels(address: string, turn: Turn): Promise<{ bytes: Uint8Array; size: Size }> {
  const bitmap = await createImageBitmap(await (await fetch(address)).blob());
  const size = { width: bitmap.width, height: bitmap.height };
  const turned = turnedSize(turn, size);
  const canvas = new OffscreenCanvas(turned.width, turned.height);
  const context = canvas.getContext('2d');
  const at = (x: number, y: number) => turnPoint(turn, { x, y }, size);
  const [origin, across, down] = [at(0, 0), at(1, 0), at(0, 1)];
  context?.setTransform(
    across.x - origin.x,
    across.y - origin.y,
    down.x - origin.x,
    down.y - origin.y,
    origin.x,
    origin.y,
  );
  context?.drawImage(bitmap, 0, 0);
  bitmap.close();
  const png = await canvas.convertToBlob().catch(() => null);
  if (!png) throw new Error('Could not turn the image');
  return { bytes: new Uint8Array(await png.arrayBuffer()), size };
}

export function turnImage(step: Step, turn: Turn): Promise<void> {
  return annotate().changePicture(async () => {
    const address = stepImageUrl(step);
    if (!address) return;
    await saveNow();
    const { bytes, size } = await turnPixels(address, turn);
    const { stepId, annotations, crop, reloadStep } = annotate();
    // Another screenshot was already on its way when the turn began.
    if (stepId !== step.id) return;
    void saveNow();
    await api.steps.turnImage(step.id, bytes, turnStep(turn, { ...step, annotations, crop }, size), turn);
    // Marks of the unturned picture must not be saved onto the turned one.
    editsSave.drop();
    await reloadStep();
  });
}
