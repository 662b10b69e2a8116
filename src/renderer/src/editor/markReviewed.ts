import type { Guide } from '@shared/records';
import { toast } from '@/components/dialogs';
import { attempt } from '@/lib/actions';

/** The next review is counted from now. */
export async function markReviewed({ id, settings }: Guide): Promise<void> {
  await attempt(async () => {
    const review = { ...settings.review, lastReviewed: new Date().toISOString() };
    await api.guides.update(id, { settings: { review } });
    toast('Marked as reviewed');
  });
}
