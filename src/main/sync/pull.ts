import { randomUUID } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { objectOrNull, objectsIn } from '@shared/json';
import { pool } from '@shared/pool';
import type { GuidePackage, PackageStep } from '@shared/transfer/package/guidePackage';
import { sanitizePackage } from '@shared/transfer/package/sanitizePackage';
import { sanitizeStep } from '@shared/transfer/package/sanitizeStep';
import type { CloudTransport } from '../cloud';
import { CloudError, unreadable } from '../cloud/cloudError';
import { DecryptError, decryptFile } from '../cloud/container';
import { openPicture } from '../cloud/sealedPictures';
import { PARALLEL } from '../cloud/signedLinks';
import type { Db } from '../db/database';
import { isCopy, isSameIn } from '../db/hidden';
import {
  hiddenInPackage,
  hiddenSince,
  hideAlso,
  hidesMore,
  missingFrom,
  uncoveredSince,
} from '../db/hideAlso';
import { edition, setStamps } from '../db/setStamps';
import { PlainError } from '../errors';
import { isWaiting } from '../library/sameSteps';
import { readGuideFile } from '../transfer/guideFile';
import { type LoadedPackage, packageFromDb, stepsFromDb, wasLinked } from '../transfer/guidePackage';
import { type Importer, showTheSame } from '../transfer/importer';
import { hiddenInSet, type UncoversOn } from '../transfer/insertSteps';
import { goneWithSets, insertIdOf, linkedLike } from '../transfer/linksHere';
import { withoutBlurs } from '../transfer/pairSteps';
import { assertAbout, guidePath, revisionOf } from './answers';
import { noteKeptBack, originsKeptBack } from './keptBack';
import { hasFollowed, noteUnsent, type SyncLink, type SyncLinks } from './links';
import { inWorkFolder } from './workFolder';

interface PullOptions {
  /** Throws to keep the guide as it is. Runs before the download, and again just before replacing. */
  check?: () => void;
  /** An older revision to go back to. */
  restore?: number;
  /** Runs just before the guide is replaced, in the same transaction. */
  before?: () => void;
}

/** A downloaded revision, without its pictures. */
interface FetchedGuide {
  file: LoadedPackage;
  /** The newest revision of the cloud guide, whichever this one is. */
  newest: number;
  key: Buffer;
  blobs: unknown;
}

/** The service keeps only the newest revisions. */
const isGone = (error: unknown) => error instanceof CloudError && error.status === 404;

/** Whether a revision arrived and will never open here, as it is damaged or was made by a newer version. */
export const staysUnreadable = (error: unknown): boolean =>
  error instanceof DecryptError || (error instanceof PlainError && !(error instanceof CloudError));

/** Whether the step still follows a set, or lost its link only on a computer that lacks that. */
const followsSet = (step: PackageStep) => step.settings.sharedFrom !== null || wasLinked(step);

/** Brings cloud guides into the library. */
export class Puller {
  constructor(
    private readonly db: Db,
    private readonly transport: CloudTransport,
    private readonly importer: Importer,
    private readonly links: SyncLinks,
    private readonly changed: () => void,
  ) {}

  /** Replaces a linked guide's content, after a version of it was saved. */
  into(link: SyncLink, { check, restore, before }: PullOptions = {}): Promise<void> {
    const { guideId, cloudId } = link;
    return inWorkFolder(async (tmp) => {
      check?.();
      const fetched = await this.fetchGuide(cloudId, restore, tmp);
      const loaded = await this.fetchPictures(fetched, tmp);
      // A guide that followed its sets or linked copies may hide more than was ever sent.
      const isInStep = () => check !== undefined && !hasFollowed(this.links.get(guideId) ?? link);
      if (!restore) this.keepEditions(link, loaded.pkg, isInStep());
      const hiddenAgain = restore ? undefined : await this.keepLinks(link, fetched);
      const label = restore ? 'Before restoring from the cloud' : 'Before cloud update';
      // Checked inside the replacing transaction: the person can still edit while pictures are written.
      await this.importer.replaceGuide(loaded, guideId, label, {
        check: () => {
          // Fails for a guide that was deleted meanwhile.
          this.links.changeTime(guideId);
          check?.();
          before?.();
        },
        // Nothing was changed here since it was last in step.
        isLater: check !== undefined,
        uncovers: restore || isInStep() ? undefined : await this.uncovers(link, loaded.pkg),
        hiddenAgain,
        arrived: (_, hidesMore) => {
          const changedAt = restore ? '' : this.links.changeTime(guideId);
          const common = restore ? undefined : loaded.pkg;
          this.links.saveLink(guideId, cloudId, fetched.newest, changedAt, common);
          if (hidesMore) noteUnsent(this.db, guideId);
          noteKeptBack(this.db, guideId, loaded.pkg);
        },
      });
      this.changed();
    });
  }

  /**
   * Linked copies take over each edition of their set only once. Where that is not synced, another computer has its own, and
   * the two would go on taking back what the other one sent.
   */
  private keepEditions(link: SyncLink, pkg: GuidePackage, isInStep: boolean): void {
    const now = new Set([...setStamps(this.db).values()].map(edition));
    // While it shows the same, a guide takes over an edition without a change of its own.
    const before = isInStep ? stepsFromDb(this.db, link.guideId) : this.links.common(link)?.steps;
    const live = before?.filter((step) => !step.deletedAt);
    const stamps = new Map(live?.map(({ settings: { sharedFrom: copy } }) => [copy?.insertId, copy?.stamp]));
    for (const { settings } of pkg.steps) {
      const stamp = stamps.get(settings.sharedFrom?.insertId);
      if (stamp && now.has(edition(stamp))) settings.sharedFrom!.stamp = stamp;
    }
  }

  /**
   * A computer that lacks a reusable set sends its linked copies as ordinary steps. Answers what it hid there, which the
   * set is to hide too.
   */
  private async keepLinks(link: SyncLink, fetched: FetchedGuide): Promise<ReadonlySet<string> | undefined> {
    const { pkg } = fetched.file;
    const here = stepsFromDb(this.db, link.guideId);
    const linked = here.filter((step) => step.settings.sharedFrom && (!step.deletedAt || isWaiting(step)));
    const gone = goneWithSets(this.db, here);
    const isLinked = ({ steps }: GuidePackage) => {
      const copies = new Set(steps.map(({ settings }) => settings.sharedFrom?.insertId));
      return linked.every(({ settings }) => copies.has(settings.sharedFrom!.insertId));
    };
    if (isLinked(pkg) && !pkg.steps.some(({ id, settings }) => !settings.sharedFrom && gone.has(id))) return;

    // Whoever settled a conflict with their own copy has not seen what this guide followed since.
    const { common, later } = await this.commonRevision(link, fetched, isLinked);
    const hiddenBefore = common ? hiddenInPackage(common) : [];
    const hiddenAgain = hiddenSince(hiddenBefore, hiddenInPackage(pkg));
    // The sets may have changed since the common revision, and the copies there with them.
    const earlier = (later ?? common)?.steps ?? here;
    pkg.steps = linkedLike(this.db, earlier, here, pkg);
    const bareBefore = common?.steps.flatMap(({ hidden = [] }) => hidden.flatMap((on) => on.uncovered)) ?? [];
    const known = new Set([...hiddenBefore.flatMap(({ blurs }) => blurs), ...bareBefore].map(({ id }) => id));
    const ids = new Set(linked.map(({ id }) => id));
    for (const step of pkg.steps) {
      if (wasLinked(step) || !(step.settings.sharedFrom || ids.has(step.id))) continue;
      // Earlier versions took for uncovered in the copy what its set had uncovered.
      for (const on of step.hidden ?? []) on.uncovered = on.uncovered.filter(({ id }) => known.has(id));
    }
    return hiddenAgain;
  }

  /**
   * The last revision that both the guide here and the newest revision were made of, if anybody still has it, and the last
   * `later` one that the newest was made of and that still has its links.
   */
  private async commonRevision(
    link: SyncLink,
    { file, newest }: FetchedGuide,
    isLinked: (pkg: GuidePackage) => boolean,
  ): Promise<Record<'common' | 'later', GuidePackage | null>> {
    const { cloudId, revision } = link;
    let [older, newer] = [revision, newest];
    let later: GuidePackage | null = null;
    try {
      while (older < newer) {
        const pkg = newer === newest ? file.pkg : await this.packageOf(cloudId, newer);
        if (newer > revision && newer < newest && isLinked(pkg)) later ??= pkg;
        const base = Math.min(pkg.basedOn || newer, newer - 1);
        [older, newer] = [Math.min(older, base), Math.max(older, base)];
      }
      if (older < revision) return { common: await this.packageOf(cloudId, older), later };
    } catch (error) {
      if (!isGone(error)) throw error;
    }
    return { common: await this.lastInStep(link), later };
  }

  /** The revision that the guide here was last in step with. */
  async lastInStep(link: SyncLink): Promise<GuidePackage | null> {
    const common = this.links.common(link);
    if (common) return common;
    try {
      return await this.packageOf(link.cloudId, link.revision);
    } catch (error) {
      if (isGone(error)) return null;
      throw error;
    }
  }

  /** Links a cloud guide, which is added when it is not here yet. Resolves to its id here. */
  link(cloudId: string): Promise<string> {
    return inWorkFolder(async (tmp) => {
      const fetched = await this.fetchGuide(cloudId, undefined, tmp);
      const isFree = (id: string) => !this.links.get(id);
      const guideId = this.linkAgain(cloudId, fetched, isFree) ?? (await this.add(cloudId, fetched, tmp));
      this.changed();
      return guideId;
    });
  }

  /**
   * Links the guide that a cloud guide was made of if it is among these, and then takes it out of them. Answers its id in any
   * case.
   */
  linkOneOf(guideIds: Set<string>, cloudId: string): Promise<string> {
    return inWorkFolder(async (tmp) => {
      const fetched = await this.fetchGuide(cloudId, undefined, tmp);
      this.linkAgain(cloudId, fetched, (id) => guideIds.delete(id));
      return fetched.file.pkg.guide.id;
    });
  }

  /**
   * Links the guide here that a cloud guide was made of. Whatever the two differ in is a conflict, for the person to
   * settle.
   */
  private linkAgain(
    cloudId: string,
    { file, newest }: FetchedGuide,
    isMeant: (guideId: string) => boolean,
  ): string | null {
    const { id } = file.pkg.guide;
    if (!this.links.guide(id) || !isMeant(id)) return null;
    if (this.importer.isSame(file.pkg, id)) this.putInStep(id, cloudId, newest, file.pkg);
    else this.links.saveLink(id, cloudId, newest - 1, '');
    return id;
  }

  /** Puts a guide in step that shows just what this revision does. Answers whether it does. */
  settle({ guideId, cloudId }: SyncLink, revision: number, pkg: GuidePackage): boolean {
    const isSame = this.importer.isSame(pkg, guideId);
    if (isSame) this.putInStep(guideId, cloudId, revision, pkg);
    return isSame;
  }

  /** Though both show the same, only one of them may know that copied steps have to keep details back. */
  private putInStep(guideId: string, cloudId: string, revision: number, pkg: GuidePackage): void {
    hideAlso(this.db, guideId, hiddenInPackage(pkg));
    // By the change time of their set, linked copies tell whether they are up to date. With two times, two computers
    // would go on sending each other the guides with these copies.
    if (pkg.guide.settings.reusable)
      this.db.prepare('UPDATE guides SET updated_at = ? WHERE id = ?').run(pkg.guide.updatedAt, guideId);
    this.links.saveLink(guideId, cloudId, revision, this.links.changeTime(guideId), pkg);
    noteKeptBack(this.db, guideId, pkg);
  }

  /**
   * Whether this revision shows just what the one does that the guide here was made of. Linked copies may also have followed
   * their set, and both may hide more: they do so by themselves where the other does.
   */
  async isUnedited(link: SyncLink, newer: GuidePackage): Promise<boolean> {
    const { guideId, localUpdatedAt } = link;
    const here = packageFromDb(this.db, guideId);
    // What a backup brought back was made of an earlier one, and may lack pictures.
    if (!localUpdatedAt || this.importer.lacksPictures(here, guideId)) return false;
    const common = await this.lastInStep(link);
    if (!common) return false;
    if (showTheSame(common, newer)) return true;
    const missing = [common, here].map((pkg) => missingFrom(hiddenInPackage(pkg)));
    // What is hidden here on other pictures was not uncovered there.
    if (hiddenInPackage(newer).some((on) => missing.every((from) => from(on).length > 0))) return false;

    const linked = new Set(newer.steps.filter(followsSet).map(({ id }) => id));
    // Where a set is not synced, only its copies tell other computers of its changes.
    const synced = this.copiesOf(guideId, (setId) => this.links.get(setId) !== undefined);
    const copies = new Set(newer.steps.map(insertIdOf).filter((id) => synced.has(id)));
    const shown = [common, newer].map(
      ({ steps }) => new Set(steps.flatMap(({ id, deletedAt }) => (deletedAt ? [] : id))),
    );
    const own = ({ guide, steps }: GuidePackage): GuidePackage => ({
      guide,
      steps: steps.flatMap((step) => {
        const copy = insertIdOf(step);
        if (!copies.has(copy)) return link.isReusable || linked.has(step.id) ? withoutBlurs(step) : step;
        if (!shown.every((ids) => ids.has(step.id))) return [];
        // Somebody may have moved the copy in the guide. The order within it is that of the set.
        const parent = steps.find(({ id }) => id === step.parentId);
        const parentId = parent && insertIdOf(parent) !== copy ? parent.id : null;
        return sanitizeStep({ id: copy, parentId }, 0, '');
      }),
    });
    return showTheSame(own(common), own(newer));
  }

  /** Whether a guide has nothing new but what its linked copies show of these sets. */
  async onlyFollowed(link: SyncLink, sets: ReadonlySet<string>): Promise<boolean> {
    if (sets.size === 0 || !hasFollowed(link)) return false;
    const copies = this.copiesOf(link.guideId, (setId) => sets.has(setId));
    const common = copies.size > 0 && (await this.lastInStep(link));
    if (!common) return false;
    const [here, sent] = [sanitizePackage(packageFromDb(this.db, link.guideId)), common].map(
      ({ guide, steps }): GuidePackage => ({
        guide,
        steps: steps.filter((step) => !copies.has(insertIdOf(step))),
      }),
    ) as [GuidePackage, GuidePackage];
    const told = originsKeptBack(sent);
    return (
      showTheSame(here, sent) &&
      !hidesMore(hiddenInPackage(here), hiddenInPackage(sent)) &&
      [...originsKeptBack(here)].every((origin) => told.has(origin))
    );
  }

  /** The linked copies in a guide that are of these sets. */
  private copiesOf(guideId: string, isMeant: (setId: string) => boolean): ReadonlySet<string | undefined> {
    const links = stepsFromDb(this.db, guideId).map(({ settings }) => settings.sharedFrom);
    return new Set(links.flatMap((of) => (of && isMeant(of.guideId) ? of.insertId : [])));
  }

  private async add(cloudId: string, fetched: FetchedGuide, tmp: string): Promise<string> {
    const loaded = await this.fetchPictures(fetched, tmp);
    const { guideId } = await this.importer.importOne(loaded, {
      folderId: 'keep',
      conflict: 'copy',
      sameIds: true,
      arrived: (id) =>
        this.links.saveLink(id, cloudId, fetched.newest, this.links.changeTime(id), loaded.pkg),
    });
    return guideId;
  }

  /** What this newer copy of the guide lacks on purpose, and not because more was hidden here since. */
  private async uncovers(link: SyncLink, newer: GuidePackage): Promise<UncoversOn> {
    const common = await this.lastInStep(link);
    const since = uncoveredSince(common ? hiddenInPackage(common) : [], hiddenInPackage(newer));
    if (!hasFollowed(this.links.get(link.guideId) ?? link)) return since;
    // Copies tell by their sets what was hidden in them since, unless they are gone there.
    const copies = newer.steps.filter((step) => followsSet(step) && isCopy(this.db, step.id));
    const uncovered = new Map(
      copies.map(({ id, hidden = [] }) => [id, hidden.flatMap((on) => on.uncovered)]),
    );
    return (on) => {
      const isRemoved = since(on);
      const bare = uncovered.get(on.stepId);
      if (!bare) return isRemoved;
      const inSet = hiddenInSet(this.db, { id: on.stepId, imagePath: on.picture });
      return (blur) => isRemoved(blur) || isSameIn(bare, blur) || !inSet(blur);
    };
  }

  /** The ids of what this newer copy of the guide hides and the last revision that it was in step with here did not. */
  async hiddenAgain(link: SyncLink, newer: GuidePackage): Promise<ReadonlySet<string>> {
    const common = await this.lastInStep(link);
    // Without it, any of this may have been uncovered by then. What steps show that are gone there follows the others.
    return hiddenSince(common ? hiddenInPackage(common) : [], hiddenInPackage({ ...newer, hidden: [] }));
  }

  /** What was uploaded as this revision, or as the newest one. */
  packageOf(cloudId: string, revision?: number): Promise<GuidePackage> {
    return inWorkFolder(async (tmp) => (await this.fetchGuide(cloudId, revision, tmp)).file.pkg);
  }

  private async fetchGuide(
    cloudId: string,
    revision: number | undefined,
    tmp: string,
  ): Promise<FetchedGuide> {
    const { transport } = this;
    const answer = await transport.request(guidePath(cloudId) + (revision ? `?revision=${revision}` : ''));
    assertAbout(cloudId, answer.guide);
    const newest = revisionOf(answer.guide);
    const key = transport.key(answer.key);
    const plain = join(tmp, 'guide.dovra');
    const { url, size } = objectOrNull(answer.download) ?? {};
    await transport.download(url, `${plain}.enc`, size ?? objectOrNull(answer.revision)?.size);
    await decryptFile(`${plain}.enc`, plain, key);
    return { file: await readGuideFile(plain), newest, key, blobs: answer.blobs };
  }

  /** Downloads and opens the pictures. They stay in `tmp` until the package asks for them. */
  private async fetchPictures({ file, key, blobs }: FetchedGuide, tmp: string): Promise<LoadedPackage> {
    const { transport } = this;
    // Without the list the guide would come in stripped of its screenshots.
    if (!Array.isArray(blobs)) throw unreadable();

    const pictures = join(tmp, 'pictures');
    const opened = new Set<string>();
    await pool(objectsIn(blobs), PARALLEL, async (blob) => {
      const sealed = join(tmp, `${randomUUID()}.pic`);
      await transport.download(objectOrNull(blob.download)?.url, sealed, blob.size);
      opened.add(await openPicture(sealed, key, pictures, tmp));
      await rm(sealed);
    });
    return {
      ...file,
      image: (name) => (opened.has(name) ? readFile(join(pictures, name)) : file.image(name)),
    };
  }
}
