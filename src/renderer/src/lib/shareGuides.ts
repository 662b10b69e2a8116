import { fileName } from '@shared/fileName';
import { toast } from '@/components/dialogs';
import { waitForScansWithToast } from '@/export/waitForScans';
import { attempt } from './actions';

/** Saves each guide as a file in a folder that the person chooses, and shows the first one there. */
export async function shareGuides(guideIds: string[]): Promise<void> {
  const paths = await attempt(async () => {
    await waitForScansWithToast(guideIds);
    return api.transfer.share(guideIds);
  });
  const first = paths?.[0];
  if (!first) return;
  toast(paths.length === 1 ? `Saved ${fileName(first)}` : `Saved ${paths.length} guide files`);
  await attempt(() => api.export.reveal(first));
}
