import type { PublishedRecord, PublishJob, PublishResult } from '@shared/publish';
import type { Guide } from '@shared/records';
import { type Db, nowIso } from '../db/database';
import { GuideRepo } from '../db/guides';
import { PublishError } from './http';

export function requireGuide(db: Db, id: string): Guide {
  const guide = new GuideRepo(db).get(id);
  if (!guide) throw new PublishError('This guide no longer exists');
  return guide;
}

/** Notes the publication in the guide's settings and leaves the guide's change time alone. */
export function writeRecord(db: Db, job: PublishJob, result: PublishResult): void {
  const { settings, updatedAt } = requireGuide(db, job.guideId);
  const { id, url, connection, destination } = result;
  const { title, format, guideUpdatedAt = updatedAt } = job;
  // An edit made since the content was read is not published, so the record must be older than it.
  const at = guideUpdatedAt === updatedAt ? nowIso() : guideUpdatedAt;
  const record: PublishedRecord = { id, url, at, title, format, connection, destination };
  const next = { ...settings, published: { ...settings.published, [job.target]: record } };
  db.prepare('UPDATE guides SET settings = ? WHERE id = ?').run(JSON.stringify(next), job.guideId);
}
