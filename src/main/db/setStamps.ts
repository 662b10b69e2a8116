import type { Db } from './database';

/** Of every reusable set, a text that changes whenever the set's steps or title do. */
export function setStamps(db: Db): Map<string, string> {
  const rows = db
    .prepare(
      `SELECT guides.id, count(steps.id), coalesce(max(steps.updated_at), ''), guides.updated_at, guides.title
       FROM guides LEFT JOIN steps ON guide_id = guides.id AND deleted_at IS NULL
       WHERE iif(json_valid(guides.settings), json_type(guides.settings, '$.reusable'), '') = 'true'
       GROUP BY guides.id`,
    )
    .raw()
    .all() as [string, ...unknown[]][];
  return new Map(rows.map(([id, ...parts]) => [id, parts.join('|')]));
}

/**
 * A stamp without the change time of the steps, which also moves when their screenshots are only read. Every
 * edit moves that of the set too.
 */
export const edition = (stamp: unknown) => String(stamp).replace(/\|[^|]*/, '');

/** When the set was edited last, as far as its stamp tells. */
export const editedAt = (stamp: unknown): string => String(stamp).split('|')[2] ?? '';
