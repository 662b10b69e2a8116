import { toast } from '@/components/dialogs';
import { attempt } from '@/lib/actions';
import { plural } from '@/lib/format';
import { goTo, routes } from '@/lib/routes';
import { toastDone, useBadgeStore } from '@/stores/syncBadges';

export async function keepInCloud(guideIds: string[]): Promise<void> {
  await attempt(async () => {
    // Not the sync status: it reports each guide that was removed elsewhere only once, for its own page.
    if (!(await api.cloud.status()).connected) {
      toast('Connect Dovra Cloud first: Settings → Integrations');
      return goTo(routes.settings('integrations'));
    }
    const { pushed } = await api.sync.keep(guideIds);
    if (pushed > 0) toast(`${plural(pushed, 'guide')} kept in Dovra Cloud`);
    else await toastDone(guideIds, 'Already kept in Dovra Cloud');
  });
  await useBadgeStore.getState().load();
}
