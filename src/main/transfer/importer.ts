import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { isDeepStrictEqual } from 'node:util';
import { type Approval, type ApprovalEvent, noApproval, wasApproved } from '@shared/approval';
import { keepSignOff, withoutSignOff } from '@shared/export/applyApproval';
import { parseJson } from '@shared/json';
import type { GuideSettings } from '@shared/records';
import { relinkText, type StepCopies } from '@shared/stepLinks';
import type { ImportCandidate, ImportOptions, ImportResult } from '@shared/transfer';
import { placeOf, placesOf } from '@shared/transfer/lostPictures';
import { type GuidePackage, type PackageStep, pictureNames } from '@shared/transfer/package/guidePackage';
import { sanitizePackage } from '@shared/transfer/package/sanitizePackage';
import { type Db, nowIso, transaction } from '../db/database';
import { insertRow } from '../db/insertRow';
import { guideSettings, type Row } from '../db/rows';
import { StepTable } from '../db/stepTable';
import type { VersionRepo } from '../db/versions';
import { messageFor, PlainError } from '../errors';
import type { GuideFiles } from '../library/files';
import { carryPictures } from './carryPictures';
import { ensureFolders } from './ensureFolders';
import { type LoadedPackage, packageFromDb, stepsFromDb } from './guidePackage';
import { arrivalOf, goneSteps, insertSteps } from './insertSteps';
import { hideAgain, knowsMoreBlurs, mergeBlurs, showBlursIn } from './mergeBlurs';
import { withWhatStayed } from './sharedPictures';

/*
 * Guides arrive in four ways, and each brings less than the one before:
 *
 * - A `revision`, the newest in the cloud, brings the ids of its steps, their links to reusable steps, and its sign-off. Its
 *   blurs are merged with those here (`db/blurCounts.ts`).
 * - An `earlier` state, from a backup or the cloud's history, brings the same, but uncovers nothing: what was hidden then is
 *   hidden again. So does an earlier version of the guide (`db/versions.ts`).
 * - A `returned` file replaces the guide that it was made of, or what was imported of that before. It brings neither ids nor a
 *   sign-off. Screenshots stay as they are here, unless somebody changed them, and copies of reusable steps stay linked,
 *   unless something in them differs (`linksHere.ts`).
 * - A `foreign` file is any other. It brings neither ids nor a sign-off, and only links to reusable steps that are here.
 *
 * No guide arrives as approved, and the pages that it was published to stay as they are here. What an approval wrote into the
 * guide stays until something arrives that was approved as late, or a revision that was made of the guide as it is here.
 */
const BRINGS = {
  revision: { ids: true, links: true, signOff: true, blurs: mergeBlurs },
  earlier: { ids: true, links: true, signOff: true, blurs: hideAgain },
  returned: { ids: false, links: false, signOff: false, blurs: mergeBlurs },
  foreign: { ids: false, links: false, signOff: false, blurs: mergeBlurs },
};

type Kind = keyof typeof BRINGS;

interface Place {
  /** The guide to replace. */
  into: string | null;
  /** The name of the version that is saved of it first. */
  label?: string;
  /** Whether the package is a revision that was made of the guide as it is here. */
  isNext?: boolean;
  /** Where a new guide goes. */
  folderId?: ImportOptions['folderId'];
  /** Runs in the replacing transaction, after the pictures were written. It may throw to keep the guide. */
  check?: () => void;
  /** Runs at the end of the transaction that brings the guide in, which may have blurs or signatures that the package lacks. */
  arrived?: (guideId: string, knowsMore: boolean) => void;
}

interface Imported {
  guideId: string;
  replaced: boolean;
  /** Where pictures are missing that are damaged in the package. */
  lostPictures: string[];
  keptPictures: string[];
}

const UUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/;

type OwnRecords = Pick<GuideSettings, 'published' | 'approval' | 'sop'>;

/** What tells a guide here that came from a package, or is the one that the package was made of. */
interface KnownGuide {
  id: string;
  importedFrom: string | null;
}

/** Brings guides into the library. Each comes in whole or not at all, and one that fails stops no other. */
export class Importer {
  constructor(
    private readonly db: Db,
    private readonly files: GuideFiles,
    private readonly versions: VersionRepo,
  ) {}

  /**
   * The guide here that the package was made of, or that somebody else imported it from, or else that was imported
   * from the same source before.
   */
  existing(p: LoadedPackage, known = this.knownGuides()): string | null {
    const origin = originOf(p);
    const found =
      known.find(({ id }) => id === p.pkg.guide.id) ??
      // A backup has the original beside its copies, none of which is to take its place.
      known.find(({ id }) => p.source !== 'backup' && origin === `dovra:${id}`) ??
      known.find(({ importedFrom }) => importedFrom === origin);
    return found?.id ?? null;
  }

  /** Whether a guide here shows just what the package does. */
  isSame(pkg: GuidePackage, guideId: string): boolean {
    const here = sanitizePackage(packageFromDb(this.db, guideId));
    const isThere = (picture: string) => existsSync(this.files.pathFor(guideId, picture));
    return showTheSame(here, pkg) && [...pictureNames(here.steps)].every(isThere);
  }

  /** The newest change first. */
  private knownGuides(): KnownGuide[] {
    return this.db
      .prepare(
        `SELECT id, iif(json_valid(settings), settings ->> '$.importedFrom', NULL) AS importedFrom
         FROM guides ORDER BY updated_at DESC, id`,
      )
      .all() as KnownGuide[];
  }

  async candidates(packages: AsyncIterable<LoadedPackage>): Promise<ImportCandidate[]> {
    const known = this.knownGuides();
    const candidates: ImportCandidate[] = [];
    for await (const p of packages) {
      const { guide, steps } = p.pkg;
      candidates.push({
        key: p.key,
        source: p.source,
        file: p.file,
        title: guide.title,
        stepCount: steps.filter((step) => !step.deletedAt && !step.settings.contentBlock).length,
        folderPath: guide.folderPath,
        existingId: this.existing(p, known),
        updatedAt: guide.updatedAt,
      });
    }
    return candidates;
  }

  /**
   * Takes one package after the other: all guides of a library at once would fill the memory. Whoever asked
   * announces the change when a guide came in.
   */
  async import(packages: AsyncIterable<LoadedPackage>, options: ImportOptions): Promise<ImportResult> {
    const result: ImportResult = { imported: [], errors: [], lostPictures: [], keptPictures: [] };
    const keys = options.keys && new Set(options.keys);
    let last: LoadedPackage | undefined;
    try {
      for await (const p of packages) {
        last = p;
        if (!keys || keys.has(p.key)) await this.importInto(result, p, options);
      }
    } catch (error) {
      if (!last) throw error;
      // The guides before it are in the library, and a second try would bring them in again.
      console.error('[import] The remaining guides could not be read', error);
      result.errors.push({ title: last.file || 'Folge', message: messageFor(error) });
    }
    return result;
  }

  private async importInto(
    result: ImportResult,
    p: LoadedPackage,
    { folderId, conflict }: ImportOptions,
  ): Promise<void> {
    const { title } = p.pkg.guide;
    // A guide and its copy share their source.
    const isLeft = ({ id }: KnownGuide) => result.imported.every(({ guideId }) => guideId !== id);
    try {
      const into = conflict === 'replace' ? this.existing(p, this.knownGuides().filter(isLeft)) : null;
      const place = { into, folderId };
      const { lostPictures, keptPictures, ...guide } = await this.bringIn(p, this.kindOf(p, into), place);
      result.imported.push({ key: p.key, title, ...guide });
      result.lostPictures.push(...lostPictures);
      result.keptPictures.push(...keptPictures);
    } catch (error) {
      console.error('[import] A guide could not be imported', error);
      result.errors.push({ title, message: messageFor(error) });
    }
  }

  private kindOf({ source, pkg }: LoadedPackage, into: string | null): Kind {
    // Beside the guide that is here, what a backup brings is a copy, which nobody signed.
    if (source === 'backup' && (into || this.isFree('guides', pkg.guide.id))) return 'earlier';
    return source === 'dovra' && into ? 'returned' : 'foreign';
  }

  async bringIn(p: LoadedPackage, kind: Kind, place: Place): Promise<Imported> {
    const { into } = place;
    const { guide, steps } = p.pkg;
    const hasId = BRINGS[kind].ids && this.isFree('guides', guide.id);
    const guideId = into ?? (hasId ? guide.id : randomUUID());
    const finish = this.files.noteUnfinished(guideId);
    try {
      const { steps: wanted, kept } =
        into && kind === 'returned' ? withWhatStayed(steps, stepsFromDb(this.db, into)) : { steps, kept: [] };
      const withSteps = (steps: PackageStep[]) => ({ ...p, pkg: { ...p.pkg, steps } });
      const pictures = await carryPictures(withSteps(wanted), this.files.ensureDir(guideId));
      try {
        transaction(this.db, () => this.write(withSteps(pictures.steps), guideId, kind, place));
      } catch (error) {
        await pictures.undo();
        throw error;
      }
      return {
        ...{ guideId, replaced: into !== null, lostPictures: placesOf(pictures.lost, guide.title, steps) },
        keptPictures: kept.map((step) => placeOf(step, guide.title)),
      };
    } finally {
      finish();
    }
  }

  private write(p: LoadedPackage, guideId: string, kind: Kind, place: Place): void {
    const { into, label = 'Before import', folderId = null } = place;
    place.check?.();
    if (into) this.versions.create(into, label);
    const brings = BRINGS[kind];
    const { guide, steps } = p.pkg;
    const { reusable, sop } = guide.settings;
    const idOfGone = goneSteps(this.db, guideId);
    const { ids, known } = arrivalOf(steps, into ? stepsFromDb(this.db, into) : [], (step) =>
      brings.ids && this.isFree('steps', step.id) ? step.id : (idOfGone(step) ?? randomUUID()),
    );
    const time = nowIso();
    // Linked copies of a reusable set tell by its change time whether they are up to date, and find their set by it where
    // that has another id.
    const changeTime = kind === 'revision' && reusable ? guide.updatedAt : time;
    const records = this.ownRecords(place, guide.settings, brings.signOff);
    const content = contentOf(p, ids, changeTime, records);
    if (into) this.replaceContent(into, content, steps, ids);
    else this.insertGuide(guideId, p, content, folderId);
    brings.blurs(this.db, guideId, p.pkg, ids);
    insertSteps(this.db, steps, { ids, known, guideId, time, allLinks: brings.links });
    showBlursIn(this.db, guideId);
    if (!into && kind === 'earlier') p.relink?.(this.db);
    const hidesMore = knowsMoreBlurs(this.db, guideId, p.pkg, ids);
    // Linked copies that followed what was sent are out of date.
    if (hidesMore && reusable) new StepTable(this.db).touchGuides([guideId]);
    place.arrived?.(guideId, hidesMore || !isDeepStrictEqual(records.sop, sop));
  }

  private isFree(table: 'guides' | 'steps', id: string): boolean {
    return UUID.test(id) && !this.db.prepare(`SELECT 1 FROM ${table} WHERE id = ?`).get(id);
  }

  /**
   * What no package tells: the pages that the guide here was published to, which the next time has to update,
   * and its approval.
   */
  private ownRecords({ into, isNext }: Place, sent: GuideSettings, signOff: boolean): OwnRecords {
    const settings = this.db.prepare('SELECT settings FROM guides WHERE id = ?').pluck().get(into);
    const { published, approval, sop } = guideSettings(parseJson(settings));
    const arriving = signOff ? sent : { sop: withoutSignOff(sent.sop, sent.approval), approval: noApproval };
    return {
      published,
      approval: withApprovalsOf(arriving.approval, approval),
      sop: isNext ? sent.sop : keepSignOff(arriving, { sop, approval }),
    };
  }

  /**
   * Makes way for steps that are to have these ids. What was deleted here stays in the trash, behind them: no version
   * holds it. A deleted step that the package brings again is known by its creation time.
   */
  private replaceContent(id: string, content: Row, steps: readonly PackageStep[], ids: StepCopies): void {
    const again = steps.filter((step) => step.deletedAt).map((step) => step.createdAt);
    this.db
      .prepare(
        `DELETE FROM steps WHERE guide_id = ?
         AND (deleted_at IS NULL OR created_at IN (SELECT value FROM json_each(?))
              OR id IN (SELECT value FROM json_each(?)))`,
      )
      .run(id, JSON.stringify(again), JSON.stringify([...ids.values()]));
    const move = this.db.prepare('UPDATE steps SET order_index = order_index + ? WHERE guide_id = ?');
    move.run(steps.length, id);
    const changes = Object.keys(content).map((column) => `${column} = @${column}`);
    this.db.prepare(`UPDATE guides SET ${changes.join(', ')} WHERE id = @id`).run({ ...content, id });
  }

  private insertGuide(id: string, { pkg }: LoadedPackage, content: Row, folder: string | null): void {
    const { folderPath, isFavorite, createdAt } = pkg.guide;
    const folderId = folder === 'keep' ? ensureFolders(this.db, folderPath) : folder;
    if (folderId !== null && !this.db.prepare('SELECT 1 FROM folders WHERE id = ?').get(folderId))
      throw new PlainError('The chosen folder no longer exists');
    insertRow(this.db, 'guides', {
      ...content,
      id,
      folder_id: folderId,
      is_favorite: Number(isFavorite),
      created_at: createdAt,
    });
  }
}

/** Of approvals elsewhere, only the history arrives: it tells what a copy leaves out, and what other states know of. */
function withApprovalsOf(sent: Approval, approval: Approval): Approval {
  if (!wasApproved(sent)) return approval;
  const isKnown = ({ at, revision }: ApprovalEvent) =>
    approval.history.some((event) => event.at === at && event.revision === revision);
  const history = [...sent.history.filter((event) => !isKnown(event)), ...approval.history];
  const status = approval.status === 'none' ? 'draft' : approval.status;
  return { ...approval, status, history: history.toSorted((a, b) => a.at.localeCompare(b.at)) };
}

const showTheSame = (a: GuidePackage, b: GuidePackage): boolean => isDeepStrictEqual(shownBy(a), shownBy(b));

/** What a person made of a guide, without what differs between computers. */
function shownBy({ guide, steps }: GuidePackage) {
  const { title, description, tags, settings } = guide;
  const approval = settings.approval.history.filter(({ action }) => action === 'approved');
  return {
    guide: { title, description, tags, settings: { ...settings, importedFrom: null, approval } },
    steps: steps
      .filter((step) => !step.deletedAt)
      .map(({ orderIndex, updatedAt, ocrText, ocrWords, hidden, ...step }) => ({
        ...step,
        settings: { ...step.settings, sharedFrom: null },
      })),
  };
}

/** A guide that was imported before keeps pointing at its first source. */
function originOf({ source, pkg }: LoadedPackage): string {
  const { id, settings } = pkg.guide;
  return settings.importedFrom || `${source === 'folge' ? 'folge' : 'dovra'}:${id}`;
}

/** What a new guide and a replaced one take over alike, by column. */
function contentOf(p: LoadedPackage, ids: StepCopies, time: string, records: OwnRecords): Row {
  const { title, description, tags, settings } = p.pkg.guide;
  const own: GuideSettings = { ...settings, importedFrom: originOf(p), ...records };
  return {
    title,
    description: relinkText(description, ids),
    settings: JSON.stringify(own),
    tags: JSON.stringify(tags),
    updated_at: time,
  };
}
