import type { Db } from './database';

/** A reusable set at one time. Copies keep this as one text, by which they tell later whether the set has changed. */
interface SetStamp {
  stepCount: number;
  /** Also moves when screenshots are only read. An edit moves `editedAt` too. */
  stepsChangedAt: string;
  editedAt: string;
  title: string;
}

const write = ({ stepCount, stepsChangedAt, editedAt, title }: SetStamp): string =>
  [stepCount, stepsChangedAt, editedAt, title].join('|');

function read(stamp: unknown): SetStamp {
  const [stepCount, stepsChangedAt = '', editedAt = '', ...title] = String(stamp).split('|');
  return { stepCount: Number(stepCount), stepsChangedAt, editedAt, title: title.join('|') };
}

/** The stamps of all reusable sets, by their ids. */
export function setStamps(db: Db): Map<string, string> {
  const rows = db
    .prepare(
      `SELECT guides.id, count(steps.id) AS stepCount, coalesce(max(steps.updated_at), '') AS stepsChangedAt,
         guides.updated_at AS editedAt, guides.title
       FROM guides LEFT JOIN steps ON guide_id = guides.id AND deleted_at IS NULL
       WHERE iif(json_valid(guides.settings), json_type(guides.settings, '$.reusable'), '') = 'true'
       GROUP BY guides.id`,
    )
    .all() as (SetStamp & { id: string })[];
  return new Map(rows.map((row) => [row.id, write(row)]));
}

/** Stays the same until somebody edits the set. */
export const edition = (stamp: unknown): string => write({ ...read(stamp), stepsChangedAt: '' });

export const isLaterEdition = (stamp: unknown, other: unknown): boolean =>
  read(stamp).editedAt > read(other).editedAt;
