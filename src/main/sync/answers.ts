import type { CloudGuideSummary, SyncRevision } from '@shared/cloud/sync';
import { type JsonObject, numberOr, objectOrNull, objectsIn, textOr } from '@shared/json';
import { unreadable } from '../cloud/cloudError';
import { cloudId } from '../cloud/ids';

/** The service's paths for synced guides, and readers for its answers. */

export const GUIDES = '/api/v1/sync/guides';

export const guidePath = (id: unknown) => `${GUIDES}/${cloudId(id)}`;

export interface SyncList {
  /** By cloud id; those removed on some computer are only in `deleted`. */
  guides: Map<string, CloudGuideSummary>;
  deleted: Set<string>;
  usedBytes: number;
  limitBytes: number | null;
}

/** Refuses an answer about one cloud guide that names another. Not every answer names one. */
export function assertAbout(wanted: string, guide: unknown): void {
  const { id } = objectOrNull(guide) ?? {};
  if (typeof id === 'string' && id.toLowerCase() !== wanted.toLowerCase()) throw unreadable();
}

export function revisionOf(guide: unknown): number {
  const revision = objectOrNull(guide)?.revision;
  if (!Number.isSafeInteger(revision)) throw unreadable();
  return revision as number;
}

/** Strict, because a guide that is missing from the list loses its link. */
export function readList({ guides, usedBytes, limitBytes }: JsonObject): SyncList {
  if (!Array.isArray(guides)) throw unreadable();
  const list: SyncList = {
    guides: new Map(),
    deleted: new Set(),
    usedBytes: numberOr(usedBytes, 0),
    limitBytes: numberOr(limitBytes, null),
  };
  for (const entry of guides) {
    const { id, title, steps, updatedAt, deleted } = objectOrNull(entry) ?? {};
    if (typeof id !== 'string') throw unreadable();
    if (deleted) list.deleted.add(id);
    else
      list.guides.set(id, {
        id,
        title: textOr(title, ''),
        steps: numberOr(steps, null),
        revision: revisionOf(entry),
        updatedAt: textOr(updatedAt, ''),
      });
  }
  return list;
}

export function readRevisions(answer: JsonObject, linkedAt: number): SyncRevision[] {
  const entries = objectsIn(answer.revisions);
  const newest = Math.max(0, ...entries.map(revisionOf));
  return entries.map((entry) => ({
    revision: revisionOf(entry),
    createdAt: textOr(entry.createdAt, ''),
    device: textOr(entry.device, ''),
    steps: numberOr(entry.steps, null),
    pictures: numberOr(entry.pictures, 0),
    size: numberOr(entry.size, 0),
    here: entry.revision === linkedAt,
    latest: entry.revision === newest,
  }));
}
