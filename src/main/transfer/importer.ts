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
import { hideAgain, knowsMoreBlurs, mergeBlurs, showHidden } from './mergeBlurs';
import { withWhatStayed } from './sharedPictures';

/** The guide that a package replaces, and the name of the version that is saved of it first. */
interface ImportTarget {
  into: string;
  label: string;
  /** Runs in the replacing transaction, after the pictures were written. It may throw to keep the guide. */
  check?: () => void;
  /** Whether the package is an earlier state of the guide. */
  isEarlier?: boolean;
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

interface PlaceOptions extends Pick<ImportOptions, 'folderId' | 'conflict'> {
  /** The guides that others of the same import became: a guide and its copy share their source. */
  taken?: string[];
  /**
   * Whether what is new keeps its id where that is free, so that all computers with the guide know it by one. What
   * comes back from a backup always does.
   */
  sameIds?: boolean;
  /** Runs at the end of the transaction that brings the guide in, which may have blurs or signatures that the package lacks. */
  arrived?: (guideId: string, knowsMore: boolean) => void;
}

interface Arriving extends Pick<PlaceOptions, 'arrived' | 'sameIds'> {
  into: string | null;
  folderId: string | null;
  newStepId: (id: string) => string;
  isOwn: boolean;
}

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
    return showTheSame(here, pkg) && !this.lacksPictures(here, guideId);
  }

  lacksPictures({ steps }: GuidePackage, guideId: string): boolean {
    return [...pictureNames(steps)].some((picture) => !existsSync(this.files.pathFor(guideId, picture)));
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

  private async importInto(result: ImportResult, p: LoadedPackage, options: ImportOptions): Promise<void> {
    const { title } = p.pkg.guide;
    const taken = result.imported.map(({ guideId }) => guideId);
    try {
      const { lostPictures, keptPictures, ...guide } = await this.importOne(p, { ...options, taken });
      result.imported.push({ key: p.key, title, ...guide });
      result.lostPictures.push(...lostPictures);
      result.keptPictures.push(...keptPictures);
    } catch (error) {
      console.error('[import] A guide could not be imported', error);
      result.errors.push({ title, message: messageFor(error) });
    }
  }

  async importOne(
    p: LoadedPackage,
    { folderId, conflict, taken = [], sameIds = false, arrived }: PlaceOptions,
    target?: ImportTarget,
  ): Promise<Imported> {
    const free = () => this.knownGuides().filter(({ id }) => !taken.includes(id));
    const into = target?.into ?? (conflict === 'replace' ? this.existing(p, free()) : null);
    // Beside the guide that is here, what a backup brings is a copy.
    const isBack = p.source === 'backup' && (into !== null || this.isFree('guides', p.pkg.guide.id));
    const isOwn = sameIds || isBack;
    const newId = (table: 'guides' | 'steps') => (id: string) =>
      isOwn && this.isFree(table, id) ? id : randomUUID();
    const guideId = into ?? newId('guides')(p.pkg.guide.id);
    const finish = this.files.noteUnfinished(guideId);
    try {
      const arriving = { into, folderId, newStepId: newId('steps'), arrived, sameIds, isOwn };
      const { lost, kept } = await this.bringIn(p, guideId, arriving, target);
      const { guide, steps } = p.pkg;
      return {
        ...{ guideId, replaced: into !== null, lostPictures: placesOf(lost, guide.title, steps) },
        keptPictures: kept.map((step) => placeOf(step, guide.title)),
      };
    } finally {
      finish();
    }
  }

  /** Answers which pictures are damaged in the package, and the steps whose pictures stay as they are here. */
  private async bringIn(
    p: LoadedPackage,
    guideId: string,
    { into, folderId, newStepId, arrived, sameIds, isOwn }: Arriving,
    target?: ImportTarget,
  ): Promise<{ lost: string[]; kept: PackageStep[] }> {
    const isReturned = into !== null && !target && p.source === 'dovra';
    const { steps, kept } = isReturned
      ? withWhatStayed(p.pkg.steps, stepsFromDb(this.db, into))
      : { steps: p.pkg.steps, kept: [] };
    const pictures = await carryPictures({ ...p, pkg: { ...p.pkg, steps } }, this.files.ensureDir(guideId));
    try {
      transaction(this.db, () => {
        target?.check?.();
        if (into) this.versions.create(into, target?.label ?? 'Before import');
        const { steps } = pictures;
        const idOfGone = goneSteps(this.db, guideId);
        const newId = (step: PackageStep) => {
          const id = newStepId(step.id);
          return id === step.id ? id : (idOfGone(step) ?? id);
        };
        const arrival = arrivalOf(steps, into ? stepsFromDb(this.db, into) : [], newId);
        const time = nowIso();
        const records = this.ownRecords(into, p, isOwn);
        const isEarlier = target?.isEarlier ?? p.source === 'backup';
        const changeTime = sameIds && !isEarlier ? syncedTime(p, time) : time;
        const content = contentOf(p, arrival.ids, changeTime, records);
        if (into) this.replaceContent(into, content, steps, arrival.ids);
        else this.insertGuide(guideId, p, content, folderId);
        const sent = { ...p.pkg, steps };
        (isEarlier ? hideAgain : mergeBlurs)(this.db, guideId, sent, arrival.ids);
        insertSteps(this.db, steps, { ...arrival, guideId, time, isOwn: isOwn || p.source === 'backup' });
        showHidden(this.db, guideId);
        if (into === null && isOwn) p.relink?.(this.db);
        const hidesMore = knowsMoreBlurs(this.db, guideId, sent, arrival.ids);
        // Linked copies that followed what was sent are out of date.
        if (hidesMore && p.pkg.guide.settings.reusable) new StepTable(this.db).touchGuides([guideId]);
        arrived?.(guideId, hidesMore || !isDeepStrictEqual(records.sop, p.pkg.guide.settings.sop));
      });
      return { lost: pictures.lost, kept };
    } catch (error) {
      await pictures.undo();
      throw error;
    }
  }

  private isFree(table: 'guides' | 'steps', id: string): boolean {
    return UUID.test(id) && !this.db.prepare(`SELECT 1 FROM ${table} WHERE id = ?`).get(id);
  }

  /** Gives a guide the content of a package, after saving a version of it under this name. */
  async replaceGuide(
    p: LoadedPackage,
    guideId: string,
    label: string,
    { arrived, ...target }: Omit<ImportTarget, 'into' | 'label'> & Pick<PlaceOptions, 'arrived'> = {},
  ): Promise<void> {
    if (!this.db.prepare('SELECT 1 FROM guides WHERE id = ?').get(guideId))
      throw new PlainError('This guide no longer exists');
    await this.importOne(
      p,
      { conflict: 'replace', folderId: null, sameIds: true, arrived },
      { into: guideId, label, ...target },
    );
  }

  /**
   * What no package tells: the pages that the guide here was published to, which the next time has to update,
   * and its approval. Only sync and backups bring a sign-off: they hold the person's own guides.
   */
  private ownRecords(id: string | null, { pkg }: LoadedPackage, isOwn: boolean): OwnRecords {
    const settings = this.db.prepare('SELECT settings FROM guides WHERE id = ?').pluck().get(id);
    const { published, approval, sop } = guideSettings(parseJson(settings));
    const sent = pkg.guide.settings;
    const arriving = isOwn ? sent : { sop: withoutSignOff(sent.sop, sent.approval), approval: noApproval };
    return {
      published,
      approval: withApprovalsOf(arriving.approval, approval),
      sop: keepSignOff(arriving, { sop, approval }),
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

/**
 * A sign-off of another library is for that one to vouch for. Its record only tells copies what to leave out, and what
 * arrives later whether it is known.
 */
function withApprovalsOf(sent: Approval, approval: Approval): Approval {
  if (!wasApproved(sent)) return approval;
  // Earlier versions on other computers drop the fingerprint.
  const keyOf = (event: ApprovalEvent) => JSON.stringify({ ...event, fingerprint: undefined });
  const known = new Set(approval.history.map(keyOf));
  const elsewhere = sent.history.filter((event) => !known.has(keyOf(event)));
  const history = [...elsewhere, ...approval.history].toSorted((a, b) => a.at.localeCompare(b.at));
  return { ...approval, status: approval.status === 'none' ? 'draft' : approval.status, history };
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

/**
 * The change time of a guide that sync brings. Linked copies of a reusable set tell by it whether they are up to
 * date, and find their set by it where that has another id.
 */
function syncedTime({ pkg }: LoadedPackage, now: string): string {
  return pkg.guide.settings.reusable ? pkg.guide.updatedAt : now;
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
