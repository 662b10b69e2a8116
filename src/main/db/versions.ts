import { randomUUID } from 'node:crypto';
import type { Annotation } from '@shared/annotations';
import { keepSignOff } from '@shared/export/applyApproval';
import { cutText, listOrEmpty, objectOrNull, objectsIn, parseJson, textOr, textsIn } from '@shared/json';
import type {
  Guide,
  GuideSettings,
  GuideVersion,
  GuideVersionDetail,
  GuideVersionStep,
  StepState,
} from '@shared/records';
import { pictureOf } from '@shared/stepPicture';
import { decidesNothing } from './blurCounts';
import { type Clock, type Db, nowIso, transaction } from './database';
import type { GuideRepo } from './guides';
import { marksWithHidden } from './hidden';
import { guideSettings, type Row, stepSettings } from './rows';
import type { StepRepo } from './steps';

/** The most automatic versions kept of a guide. */
export const MAX_AUTO = 30;

const AUTO_INTERVAL = 30 * 60_000;
const MAX_LABEL = 120;

/** The list can do without the content, which is large. */
const LISTED = 'id, guide_id, label, auto, step_count, created_at';
const NEWEST_FIRST = 'ORDER BY created_at DESC, rowid DESC';

/**
 * What a version holds. Image files are not copied: those that a version names stay in the guide's
 * folder while it exists.
 */
export interface GuideVersionData {
  guide: Pick<Guide, 'title' | 'description' | 'settings' | 'tags'>;
  steps: StepState[];
}

export class VersionRepo {
  constructor(
    private readonly db: Db,
    private readonly guides: GuideRepo,
    private readonly steps: StepRepo,
    private readonly now: Clock = nowIso,
  ) {}

  list(guideId: string): GuideVersion[] {
    const rows = this.db
      .prepare(`SELECT ${LISTED} FROM guide_versions WHERE guide_id = ? ${NEWEST_FIRST}`)
      .all(guideId);
    return (rows as Row[]).map(toVersion);
  }

  /** Whether its guide has another version since, as it gets before each change from elsewhere. */
  hasNewer(id: string): boolean {
    const guideId = this.row(id)?.guide_id;
    return typeof guideId === 'string' && this.list(guideId).find(({ auto }) => !auto)?.id !== id;
  }

  get(id: string): GuideVersionDetail | null {
    const row = this.row(id);
    const data = row && versionData(row.data);
    if (!data) return null;
    const version = toVersion(row);
    return {
      ...version,
      title: data.guide.title,
      steps: data.steps.map((step) => this.toVersionStep(version, step)),
    };
  }

  /** The picture shows with what is hidden on it now: the scan that blurred it may have ended after the version. */
  private toVersionStep({ guideId, createdAt }: GuideVersion, step: StepState): GuideVersionStep {
    const { id, parentId, orderIndex, title = '', imagePath } = step;
    const settings = stepSettings(JSON.stringify(step.settings));
    const marks = listOrEmpty(step.annotations) as Annotation[];
    const annotations = imagePath ? marksWithHidden(this.db, id, imagePath, marks) : marks;
    const picture = pictureOf({ ...step, guideId, annotations, settings, updatedAt: createdAt });
    return { id, parentId, orderIndex, title, picture, contentBlock: settings.contentBlock === true };
  }

  /** The version's content, provided that it belongs to the guide. */
  content(id: string, guideId: string): GuideVersionData | null {
    const row = this.row(id);
    return row?.guide_id === guideId ? versionData(row.data) : null;
  }

  private row(id: string): Row | undefined {
    return this.db.prepare('SELECT * FROM guide_versions WHERE id = ?').get(id) as Row | undefined;
  }

  create(guideId: string, label = '', auto = false): GuideVersion {
    const { title, description, settings, tags } = this.guides.require(guideId);
    const steps = this.steps.snapshot(guideId, { text: true }).filter((step) => step.deletedAt === null);
    const data: GuideVersionData = { guide: { title, description, settings, tags }, steps };
    const version: GuideVersion = {
      id: randomUUID(),
      guideId,
      label: cleanLabel(label),
      auto,
      stepCount: steps.filter((step) => !step.settings.contentBlock).length,
      createdAt: this.now(),
    };
    transaction(this.db, () => {
      this.db
        .prepare(
          `INSERT INTO guide_versions (id, guide_id, label, auto, step_count, created_at, data)
           VALUES (@id, @guideId, @label, @auto, @stepCount, @createdAt, @data)`,
        )
        .run({ ...version, auto: auto ? 1 : 0, data: JSON.stringify(data) });
      if (auto) this.prune(guideId);
    });
    return version;
  }

  /** Saves a version when the guide changed and the newest one is old enough; `now` in milliseconds. */
  autoSave(guideId: string, now = Date.now()): GuideVersion | null {
    const guide = this.guides.get(guideId);
    if (!guide) return null;
    const newest = this.list(guideId)[0];
    if (newest) {
      const age = now - Date.parse(newest.createdAt);
      if (guide.updatedAt <= newest.createdAt || age < AUTO_INTERVAL) return null;
    } else if (this.steps.treeItems(guideId).length === 0) {
      return null;
    }
    return this.create(guideId, '', true);
  }

  /** A version with a name is kept for good. */
  rename(id: string, label: string): void {
    this.db
      .prepare(`UPDATE guide_versions SET label = @label, auto = iif(@label = '', auto, 0) WHERE id = @id`)
      .run({ id, label: cleanLabel(label) });
  }

  delete(id: string): void {
    this.db.prepare('DELETE FROM guide_versions WHERE id = ?').run(id);
  }

  prune(guideId: string): void {
    this.db
      .prepare(
        `DELETE FROM guide_versions WHERE id IN (
           SELECT id FROM guide_versions WHERE guide_id = ? AND auto = 1 ${NEWEST_FIRST} LIMIT -1 OFFSET ?
         )`,
      )
      .run(guideId, MAX_AUTO);
  }

  /** Brings the guide back to the version, after saving its present state as a version of its own. */
  restore(id: string): void {
    const row = this.row(id);
    if (!row) throw new Error('That version no longer exists');
    const version = toVersion(row);
    const data = versionData(row.data);
    if (!data) throw new Error('This version is damaged and cannot be restored');
    const { guideId } = version;
    const { sop, approval, published, keepOffSites } = this.guides.require(guideId).settings;

    this.create(guideId, `Before restoring ${new Date(version.createdAt).toLocaleString()}`);
    transaction(this.db, () => {
      // A snapshot only changes steps that exist.
      for (const { id } of data.steps) this.steps.addBlank(id, guideId);
      // What was hidden since the version was saved stays hidden.
      this.steps.applySnapshot(guideId, data.steps, decidesNothing);
      // Approvals and publications happened outside the guide: going back does not undo them.
      const settings: GuideSettings = {
        ...data.guide.settings,
        ...{ approval, published },
        sop: keepSignOff(data.guide.settings, { sop, approval }),
      };
      // What was internal then shows again, and what was made internal since stays so.
      if (keepOffSites) settings.keepOffSites = true;
      this.db
        .prepare(
          'UPDATE guides SET title = ?, description = ?, settings = ?, tags = ?, updated_at = ? WHERE id = ?',
        )
        .run(
          data.guide.title,
          data.guide.description,
          JSON.stringify(settings),
          JSON.stringify(data.guide.tags),
          this.now(),
          guideId,
        );
    });
  }
}

function cleanLabel(label: string): string {
  return cutText(label.trim(), MAX_LABEL);
}

function toVersion(row: Row): GuideVersion {
  return {
    id: textOr(row.id, ''),
    guideId: textOr(row.guide_id, ''),
    label: textOr(row.label, ''),
    auto: row.auto === 1,
    stepCount: Number(row.step_count) || 0,
    createdAt: textOr(row.created_at, ''),
  };
}

/** Null when the stored text is no version: restoring it would empty the guide. */
function versionData(text: unknown): GuideVersionData | null {
  const data = objectOrNull(parseJson(text));
  const guide = objectOrNull(data?.guide);
  if (!guide || !Array.isArray(data?.steps)) return null;
  return {
    guide: {
      title: textOr(guide.title, ''),
      description: textOr(guide.description, ''),
      settings: guideSettings(guide.settings),
      tags: textsIn(guide.tags),
    },
    steps: objectsIn(data.steps).filter((step) => typeof step.id === 'string') as unknown as StepState[],
  };
}
