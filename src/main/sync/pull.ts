import { randomUUID } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { objectOrNull, objectsIn } from '@shared/json';
import { pool } from '@shared/pool';
import type { StepCopies } from '@shared/stepLinks';
import type { GuidePackage } from '@shared/transfer/package/guidePackage';
import type { CloudTransport } from '../cloud';
import { CloudError, unreadable } from '../cloud/cloudError';
import { DecryptError, decryptFile } from '../cloud/container';
import { openPicture } from '../cloud/sealedPictures';
import { PARALLEL } from '../cloud/signedLinks';
import { type Db, transaction } from '../db/database';
import { StepTable } from '../db/stepTable';
import type { SyncLink, SyncLinks } from '../db/syncLinks';
import { noteUnsent, stateOf } from '../db/syncState';
import { PlainError } from '../errors';
import { readGuideFile } from '../transfer/guideFile';
import { type LoadedPackage, stepsFromDb } from '../transfer/guidePackage';
import type { Importer } from '../transfer/importer';
import { arrivalOf } from '../transfer/insertSteps';
import { knowsMoreBlurs, mergeBlurs, showBlursIn } from '../transfer/mergeBlurs';
import { assertAbout, guidePath, revisionOf } from './answers';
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

/** Whether a revision arrived and will never open here, as it is damaged or was made by a newer version. */
export const staysUnreadable = (error: unknown): boolean =>
  error instanceof DecryptError || (error instanceof PlainError && !(error instanceof CloudError));

const SAME_IDS: StepCopies = new Map();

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
      await this.importer.bringIn(loaded, restore ? 'earlier' : 'revision', {
        into: guideId,
        label: restore ? 'Before restoring from the cloud' : 'Before cloud update',
        isNext: !restore && stateOf(link, fetched.newest) === 'cloud',
        // Checked inside the replacing transaction: the person can still edit while pictures are written.
        check: () => {
          // Fails for a guide that was deleted meanwhile.
          this.links.inStep(guideId);
          check?.();
          before?.();
        },
        arrived: (_, knowsMore) => {
          const local = restore ? { is: 'unrelated' as const } : this.links.inStep(guideId);
          this.links.saveLink(guideId, cloudId, fetched.newest, local, loaded.pkg.edited);
          if (knowsMore) noteUnsent(this.db, guideId);
        },
      });
      this.changed();
    });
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

  /** Links the guide here that a cloud guide was made of. If the two differ, it is put behind the cloud. */
  private linkAgain(
    cloudId: string,
    { file, newest }: FetchedGuide,
    isMeant: (guideId: string) => boolean,
  ): string | null {
    const { id } = file.pkg.guide;
    if (!this.links.guide(id) || !isMeant(id)) return null;
    if (this.importer.isSame(file.pkg, id)) this.putInStep(id, cloudId, newest, file.pkg);
    else this.links.saveLink(id, cloudId, newest - 1, { is: 'unrelated' });
    return id;
  }

  /** Puts a guide in step that shows just what this revision does. Answers whether it does. */
  settle({ guideId, cloudId }: SyncLink, revision: number, pkg: GuidePackage): boolean {
    const isSame = this.importer.isSame(pkg, guideId);
    if (isSame) this.putInStep(guideId, cloudId, revision, pkg);
    return isSame;
  }

  /** Though both show the same, one of them may know more of earlier pictures. */
  private putInStep(guideId: string, cloudId: string, revision: number, pkg: GuidePackage): void {
    mergeBlurs(this.db, guideId, pkg, SAME_IDS);
    showBlursIn(this.db, guideId);
    // By the change time of their set, linked copies tell whether they are up to date. With two times, two computers
    // would go on sending each other the guides with these copies.
    if (pkg.guide.settings.reusable)
      this.db.prepare('UPDATE guides SET updated_at = ? WHERE id = ?').run(pkg.guide.updatedAt, guideId);
    this.links.saveLink(guideId, cloudId, revision, this.links.inStep(guideId), pkg.edited);
    if (knowsMoreBlurs(this.db, guideId, pkg, SAME_IDS)) noteUnsent(this.db, guideId);
  }

  /** Has the guide here hide what the cloud does. Whoever keeps their own version has not uncovered that. */
  hideAsIn({ guideId }: SyncLink, pkg: GuidePackage): void {
    const { ids } = arrivalOf(pkg.steps, stepsFromDb(this.db, guideId), ({ id }) => id);
    transaction(this.db, () => {
      mergeBlurs(this.db, guideId, pkg, ids);
      showBlursIn(this.db, guideId);
      new StepTable(this.db).touchGuides([guideId]);
    });
  }

  private async add(cloudId: string, fetched: FetchedGuide, tmp: string): Promise<string> {
    const loaded = await this.fetchPictures(fetched, tmp);
    const { guideId } = await this.importer.bringIn(loaded, 'revision', {
      into: null,
      folderId: 'keep',
      arrived: (id) =>
        this.links.saveLink(id, cloudId, fetched.newest, this.links.inStep(id), loaded.pkg.edited),
    });
    return guideId;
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
