import type { SyncedGuide, SyncState, SyncStatus } from '@shared/cloud/sync';
import type { SyncLink } from '../db/syncLinks';
import { stateOf } from '../db/syncState';
import type { SyncList } from './answers';

/** Guides that need a decision come first. */
const inOrder = (a: SyncedGuide, b: SyncedGuide) =>
  Number(b.state === 'conflict') - Number(a.state === 'conflict') || a.title.localeCompare(b.title);

export function describe(list: SyncList, links: SyncLink[]): Pick<SyncStatus, 'guides' | 'cloudOnly'> {
  const linked = new Set(links.map(({ cloudId }) => cloudId));
  const guides = links.flatMap((link) => {
    const { guideId, cloudId, title, revision, syncedAt } = link;
    const cloudRevision = list.guides.get(cloudId)?.revision;
    if (cloudRevision === undefined) return [];
    const state = stateOf(link, cloudRevision);
    return { guideId, cloudId, title, state, revision, cloudRevision, syncedAt };
  });
  return {
    guides: guides.sort(inOrder),
    cloudOnly: [...list.guides.values()].filter(({ id }) => !linked.has(id)),
  };
}

/** Without a list, or for a guide that is newer than the list, only a change here shows. */
export function badgesOf(list: SyncList | null, links: SyncLink[]): Record<string, SyncState> {
  const shown = links.filter(({ cloudId }) => !list?.deleted.has(cloudId));
  return Object.fromEntries(
    shown.map((link) => [
      link.guideId,
      stateOf(link, list?.guides.get(link.cloudId)?.revision ?? link.revision),
    ]),
  );
}
