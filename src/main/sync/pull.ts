import { randomUUID } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { objectOrNull, objectsIn } from '@shared/json';
import { pool } from '@shared/pool';
import type { GuidePackage, PackageGuide } from '@shared/transfer/package/guidePackage';
import type { CloudTransport } from '../cloud';
import { CloudError, unreadable } from '../cloud/cloudError';
import { decryptFile } from '../cloud/container';
import { openPicture } from '../cloud/sealedPictures';
import { PARALLEL } from '../cloud/signedLinks';
import type { Db } from '../db/database';
import { hiddenInPackage, hiddenSince, hideAlso } from '../db/hideAlso';
import { readGuideFile } from '../transfer/guideFile';
import { type LoadedPackage, packageFromDb, stepsFromDb } from '../transfer/guidePackage';
import { type Importer, showTheSame } from '../transfer/importer';
import { goneWithSets, linkedLike } from '../transfer/linksHere';
import { assertAbout, guidePath, revisionOf } from './answers';
import { noteKeptBack } from './keptBack';
import type { SyncLink, SyncLinks } from './links';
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
        hiddenAgain,
        arrived: (_, hidesMore) => {
          const differs = restore !== undefined || hidesMore;
          const changedAt = differs ? '' : this.links.changeTime(guideId);
          this.links.saveLink(guideId, cloudId, fetched.newest, changedAt);
          noteKeptBack(this.db, guideId, loaded.pkg);
        },
      });
      this.changed();
    });
  }

  /**
   * A computer that lacks a reusable set sends its linked copies as ordinary steps. Answers what it hid there, which the
   * set is to hide too.
   */
  private async keepLinks(link: SyncLink, fetched: FetchedGuide) {
    const { pkg } = fetched.file;
    const here = stepsFromDb(this.db, link.guideId);
    const hidden = hiddenInPackage(pkg);
    let hiddenAgain: ReadonlySet<string> | undefined;
    const lacksCopies = () => {
      const copies = new Set(pkg.steps.map(({ settings }) => settings.sharedFrom?.insertId));
      return here.some(
        ({ deletedAt, settings: { sharedFrom } }) =>
          !deletedAt && sharedFrom && !copies.has(sharedFrom.insertId),
      );
    };
    const gone = goneWithSets(this.db, here);
    /** Whether steps come back as ordinary ones that their set deleted. */
    const bringsBack = () => pkg.steps.some(({ id, settings }) => !settings.sharedFrom && gone.has(id));
    const linkLike = async (revision: number) => {
      const earlier = await this.packageOf(link.cloudId, revision);
      const hiddenBefore = hiddenInPackage(earlier);
      hiddenAgain = hiddenSince(hiddenBefore, hidden);
      // It also names what the set had uncovered, which is no choice for the linked copy.
      const ids = new Set(hiddenBefore.flatMap(({ blurs }) => blurs.map(({ id }) => id)));
      pkg.steps = linkedLike(this.db, earlier.steps, here, pkg.steps).map((step) => ({
        ...step,
        hidden: step.hidden?.map((on) => ({
          ...on,
          uncovered: on.uncovered.filter(({ id }) => !step.settings.sharedFrom || ids.has(id)),
        })),
      }));
    };
    try {
      if (lacksCopies()) await linkLike(link.revision);
      // Whoever settled a conflict with their own copy has not seen what this guide followed since.
      const base = lacksCopies() || bringsBack() ? await this.commonBase(link, fetched) : link.revision;
      if (base < link.revision) await linkLike(base);
    } catch (error) {
      // The service keeps only the newest revisions.
      if (!(error instanceof CloudError && error.status === 404)) throw error;
    }
    return hiddenAgain;
  }

  /** The last revision that both the guide here and the newest revision were made of. */
  private async commonBase({ cloudId, revision }: SyncLink, { file, newest }: FetchedGuide): Promise<number> {
    let [older, newer] = [revision, newest];
    while (older < newer) {
      const { basedOn } = newer === newest ? file.pkg : await this.packageOf(cloudId, newer);
      const base = Math.min(basedOn || newer, newer - 1);
      [older, newer] = [Math.min(older, base), Math.max(older, base)];
    }
    return older;
  }

  /**
   * Links a cloud guide, which is added when it is not here yet. Resolves to its id here, and to what it is where it
   * was made.
   */
  link(cloudId: string): Promise<{ guideId: string; source: PackageGuide }> {
    return inWorkFolder(async (tmp) => {
      const fetched = await this.fetchGuide(cloudId, undefined, tmp);
      const source = fetched.file.pkg.guide;
      const isFree = (id: string) => !this.links.get(id);
      const guideId = this.linkAgain(cloudId, fetched, isFree) ?? (await this.add(cloudId, fetched, tmp));
      this.changed();
      return { guideId, source };
    });
  }

  /** Links the guide that a cloud guide was made of if it is among these, and then takes it out of them. */
  linkOneOf(guideIds: Set<string>, cloudId: string): Promise<void> {
    return inWorkFolder(async (tmp) => {
      const fetched = await this.fetchGuide(cloudId, undefined, tmp);
      this.linkAgain(cloudId, fetched, (id) => guideIds.delete(id));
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
  async settle({ guideId, cloudId }: SyncLink, revision: number): Promise<boolean> {
    const pkg = await this.packageOf(cloudId, revision);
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
    this.links.saveLink(guideId, cloudId, revision, this.links.changeTime(guideId));
    noteKeptBack(this.db, guideId, pkg);
  }

  /** Whether this revision shows just what the one does that the guide here was made of. */
  async isUnedited(link: SyncLink, newest: number): Promise<boolean> {
    const { guideId, cloudId, revision, localUpdatedAt } = link;
    // What a backup brought back was made of an earlier one, and may lack pictures.
    if (!localUpdatedAt || this.importer.lacksPictures(packageFromDb(this.db, guideId), guideId))
      return false;
    try {
      return showTheSame(await this.packageOf(cloudId, revision), await this.packageOf(cloudId, newest));
    } catch (error) {
      // The service keeps only the newest revisions.
      if (error instanceof CloudError && error.status === 404) return false;
      throw error;
    }
  }

  private async add(cloudId: string, fetched: FetchedGuide, tmp: string): Promise<string> {
    const loaded = await this.fetchPictures(fetched, tmp);
    const { guideId } = await this.importer.importOne(loaded, {
      folderId: 'keep',
      conflict: 'copy',
      sameIds: true,
      arrived: (id) => this.links.saveLink(id, cloudId, fetched.newest, this.links.changeTime(id)),
    });
    return guideId;
  }

  /** The ids of what this newer copy of the guide hides and the last revision that it was in step with here did not. */
  async hiddenAgain({ cloudId, revision }: SyncLink, newer: GuidePackage): Promise<ReadonlySet<string>> {
    // What steps show that are gone there follows the others by itself.
    const now = hiddenInPackage({ ...newer, hidden: [] });
    try {
      return hiddenSince(hiddenInPackage(await this.packageOf(cloudId, revision)), now);
    } catch (error) {
      // The service keeps only the newest revisions. Any of it may have been uncovered by then.
      if (error instanceof CloudError && error.status === 404) return hiddenSince([], now);
      throw error;
    }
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
