import { randomUUID } from 'node:crypto';
import { noApproval } from '@shared/approval';
import { reviewStatus } from '@shared/approval/review';
import { defaultGuideSettings } from '@shared/defaults';
import { withoutSignOff } from '@shared/export/applyApproval';
import { normalizeSop } from '@shared/export/sop';
import { cutText } from '@shared/json';
import type { CopyTexts, GuideInput, GuideListQuery, GuidePatch, TagChange, TagCount } from '@shared/library';
import type { Guide, GuideSettings, GuideSummary } from '@shared/records';
import { foldText } from '@shared/search';
import { relinkText, type StepCopies } from '@shared/stepLinks';
import { copyStepRows, retargetLinks } from './copyStepRows';
import { type Clock, type Db, nowIso, placeholders, transaction } from './database';
import { type Row, stepSettings, toGuide } from './rows';

const SORT_COLUMNS = new Map([
  ['title', 'title COLLATE NOCASE'],
  ['createdAt', 'created_at'],
  ['updatedAt', 'updated_at'],
]);

const MAX_TAG = 40;

export class GuideRepo {
  /** Counting reads all steps; whatever changes a count also changes the guide's change time. */
  private readonly stepCounts = new Map<string, { updatedAt: string; steps: number }>();

  constructor(
    readonly db: Db,
    private readonly now: Clock = nowIso,
  ) {}

  list(query: GuideListQuery = {}): GuideSummary[] {
    const filters: string[] = [];
    const values: unknown[] = [];
    const { folderId = 'all' } = query;
    if (folderId !== 'all') {
      filters.push('folder_id IS ?');
      values.push(folderId);
    }
    if (query.favoritesOnly) filters.push('is_favorite = 1');
    if (query.ids) {
      filters.push('id IN (SELECT value FROM json_each(?))');
      values.push(JSON.stringify(query.ids));
    }
    const column = SORT_COLUMNS.get(query.sortBy ?? 'updatedAt') ?? 'updated_at';
    const rows = this.db
      .prepare(
        `SELECT * FROM guides ${filters.length ? `WHERE ${filters.join(' AND ')}` : ''}
         ORDER BY ${column} ${query.sortDir === 'asc' ? 'ASC' : 'DESC'}, id`,
      )
      .all(values) as Row[];
    const search = foldText(query.search?.trim() ?? '');
    const found = rows.map(toGuide).filter((guide) => matches(guide, query) && holds(guide, search));
    return this.withStepCounts(found);
  }

  private withStepCounts(guides: Guide[]): GuideSummary[] {
    const count = this.db
      .prepare('SELECT count(*) FROM steps WHERE guide_id = ? AND deleted_at IS NULL')
      .pluck();
    return guides.map((guide) => {
      const { id, updatedAt } = guide;
      let known = this.stepCounts.get(id);
      if (known?.updatedAt !== updatedAt) {
        known = { updatedAt, steps: count.get(id) as number };
        this.stepCounts.set(id, known);
      }
      return { ...guide, stepCount: known.steps };
    });
  }

  get(id: string): Guide | null {
    const row = this.db.prepare('SELECT * FROM guides WHERE id = ?').get(id) as Row | undefined;
    return row ? toGuide(row) : null;
  }

  require(id: string): Guide {
    const guide = this.get(id);
    if (!guide) throw new Error(`Guide not found: ${id}`);
    return guide;
  }

  create(input: GuideInput = {}): Guide {
    const id = randomUUID();
    const time = this.now();
    this.db
      .prepare(
        'INSERT INTO guides (id, title, folder_id, settings, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?)',
      )
      .run(
        id,
        titleOr(input.title),
        input.folderId ?? null,
        JSON.stringify(defaultGuideSettings),
        time,
        time,
      );
    return this.require(id);
  }

  update(id: string, patch: GuidePatch): Guide {
    const guide = this.require(id);
    const sop = normalizeSop({ ...guide.settings.sop, ...patch.settings?.sop });
    this.db
      .prepare('UPDATE guides SET title = ?, description = ?, settings = ?, updated_at = ? WHERE id = ?')
      .run(
        patch.title === undefined ? guide.title : titleOr(patch.title),
        patch.description ?? guide.description,
        JSON.stringify({ ...guide.settings, ...patch.settings, sop }),
        this.now(),
        id,
      );
    return this.require(id);
  }

  touch(id: string): void {
    this.db.prepare('UPDATE guides SET updated_at = ? WHERE id = ?').run(this.now(), id);
  }

  setTags(ids: string[], change: TagChange): void {
    const added = (change.add ?? []).map(cleanTag).filter((tag) => tag !== '');
    const removed = (change.remove ?? []).map((tag) => cleanTag(tag).toLowerCase());
    const write = this.db.prepare('UPDATE guides SET tags = ?, updated_at = ? WHERE id = ?');
    transaction(this.db, () => {
      for (const id of ids) {
        const guide = this.get(id);
        if (!guide) continue;
        const seen = new Set(removed);
        const tags = [...guide.tags, ...added].filter((tag) => {
          const key = tag.toLowerCase();
          return !seen.has(key) && seen.add(key);
        });
        write.run(JSON.stringify(tags), this.now(), id);
      }
    });
  }

  allTags(): TagCount[] {
    return this.db
      .prepare(
        `SELECT tag.value AS tag, count(DISTINCT guides.id) AS count
         FROM guides, json_each(CASE WHEN json_valid(tags) THEN tags ELSE '[]' END) AS tag
         WHERE tag.type = 'text' AND typeof(tag.key) = 'integer'
         GROUP BY tag.value
         ORDER BY tag.value COLLATE NOCASE, tag.value`,
      )
      .all() as TagCount[];
  }

  setFavorite(ids: string[], favorite: boolean): void {
    this.db
      .prepare(`UPDATE guides SET is_favorite = ? WHERE id IN (${placeholders(ids.length)})`)
      .run(favorite ? 1 : 0, ...ids);
  }

  move(ids: string[], folderId: string | null): void {
    if (ids.length === 0) return;
    if (folderId !== null && !this.db.prepare('SELECT 1 FROM folders WHERE id = ?').get(folderId)) {
      throw new Error(`Folder not found: ${folderId}`);
    }
    this.db
      .prepare(`UPDATE guides SET folder_id = ? WHERE id IN (${placeholders(ids.length)})`)
      .run(folderId, ...ids);
  }

  /** Copies the guide with its live steps. The image files are the caller's to copy. */
  duplicate(id: string, texts?: CopyTexts): Guide {
    return transaction(this.db, () => {
      const guide = this.require(id);
      const copyId = randomUUID();
      const time = this.now();
      const steps = this.db
        .prepare(
          'SELECT id FROM steps WHERE guide_id = ? AND deleted_at IS NULL ORDER BY order_index, created_at',
        )
        .pluck()
        .all(id) as string[];
      const copies = copyStepRows(this.db, steps, copyId, time);
      // Only the first guide stands for what was published or imported.
      const { approval, sop } = guide.settings;
      const settings: GuideSettings = {
        ...guide.settings,
        approval: noApproval,
        sop: withoutSignOff(sop, approval),
        published: {},
        importedFrom: null,
      };
      this.db
        .prepare(
          `INSERT INTO guides (id, title, description, folder_id, settings, tags, created_at, updated_at)
           VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
        )
        .run(
          copyId,
          texts ? titleOr(texts.title) : `Copy of ${guide.title}`,
          relinkText(texts?.description ?? guide.description, copies),
          guide.folderId,
          JSON.stringify(settings),
          JSON.stringify(guide.tags),
          time,
          time,
        );
      if (texts) this.writeTexts(texts.steps, copies);
      retargetLinks(this.db, copies);
      return this.require(copyId);
    });
  }

  /** A linked copy of reusable steps would lose its new texts with the next change of its set. */
  private writeTexts(steps: CopyTexts['steps'], copies: StepCopies): void {
    const read = this.db.prepare('SELECT id, settings FROM steps WHERE id = ?');
    const write = this.db.prepare('UPDATE steps SET title = ?, description = ?, settings = ? WHERE id = ?');
    for (const { id, title, description, textBlocks } of steps) {
      const copy = read.get(copies.get(id)) as Row | undefined;
      if (!copy) continue;
      const settings = { ...stepSettings(copy.settings), textBlocks, sharedFrom: null };
      write.run(title, description, JSON.stringify(settings), copy.id);
    }
  }

  /**
   * Steps, versions and sync links go with the guides; their image folders are the caller's to remove. Linked copies of
   * reusable steps become ordinary ones.
   */
  delete(ids: string[]): void {
    const isOneOf = `IN (${placeholders(ids.length)})`;
    const unlink = this.db.prepare(
      `UPDATE steps SET settings = json_set(settings, '$.sharedFrom', NULL), updated_at = ?
       WHERE iif(json_valid(settings), settings ->> '$.sharedFrom.guideId', NULL) ${isOneOf} RETURNING guide_id`,
    );
    const holders = unlink.pluck().all(this.now(), ...ids) as string[];
    for (const id of new Set(holders)) this.touch(id);
    this.db.prepare(`DELETE FROM guides WHERE id ${isOneOf}`).run(...ids);
  }
}

function holds({ title, description, tags }: Guide, folded: string): boolean {
  return !folded || [title, description, ...tags].some((text) => foldText(text).includes(folded));
}

/** The filters on stored JSON work on the record as read, so that bad data cannot make the list fail. */
function matches({ settings, tags, ...guide }: Guide, query: GuideListQuery): boolean {
  return (
    (query.ids !== undefined || settings.reusable === (query.reusable === true)) &&
    (!query.awaitingApproval || settings.approval.status === 'review') &&
    (query.tag === undefined || tags.includes(query.tag)) &&
    (!query.reviewDue || reviewStatus({ ...guide, settings }).due)
  );
}

function titleOr(title = ''): string {
  return title.trim() || 'Untitled';
}

function cleanTag(tag: string): string {
  return cutText(tag.replace(/\s+/g, ' ').trim(), MAX_TAG);
}
