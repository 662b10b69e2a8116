import { toast } from '@/components/dialogs';
import { attempt } from '@/lib/actions';
import { plural } from '@/lib/format';
import { stayOpenFor } from '@/lib/stayOpen';
import type { CopyMode } from './copyGuide';

let copying = false;

/** Copies a guide and says what was copied. Requests made meanwhile are dropped. */
export async function copyAndTell(guideId: string | null | undefined, mode: CopyMode): Promise<void> {
  if (!guideId || copying) return;
  copying = true;
  await attempt(async () => {
    const { copyGuide } = await import('./copyGuide');
    const { steps, images } = await stayOpenFor(() => copyGuide(guideId, mode));
    const what =
      images > 0 ? `with ${plural(images, 'screenshot')}` : mode === 'markdown' ? 'as Markdown' : 'as text';
    toast(`Copied ${plural(steps, 'step')} ${what}. Paste it anywhere.`);
  });
  copying = false;
}
