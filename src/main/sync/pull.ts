import { randomUUID } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { objectOrNull, objectsIn } from '@shared/json';
import { pool } from '@shared/pool';
import type { GuidePackage, PackageGuide } from '@shared/transfer/package/guidePackage';
import type { CloudTransport } from '../cloud';
import { unreadable } from '../cloud/cloudError';
import { decryptFile } from '../cloud/container';
import { openPicture } from '../cloud/sealedPictures';
import { PARALLEL } from '../cloud/signedLinks';
import { readGuideFile } from '../transfer/guideFile';
import type { LoadedPackage } from '../transfer/guidePackage';
import type { Importer } from '../transfer/importer';
import { guidePath, revisionOf } from './answers';
import type { SyncLink, SyncLinks } from './links';
import { inWorkFolder } from './workFolder';

interface PullOptions {
  /** Throws to keep the guide as it is. Runs before the download, and again just before replacing. */
  check?: () => void;
  /** An older revision to go back to. */
  restore?: number;
}

/** Brings cloud guides into the library. */
export class Puller {
  constructor(
    private readonly transport: CloudTransport,
    private readonly importer: Importer,
    private readonly links: SyncLinks,
    private readonly changed: () => void,
  ) {}

  /** Replaces a linked guide's content, after a version of it was saved. */
  into({ guideId, cloudId }: SyncLink, { check, restore }: PullOptions = {}): Promise<void> {
    return inWorkFolder(async (tmp) => {
      check?.();
      const { loaded, newest } = await this.fetch(cloudId, restore, tmp);
      const label = restore ? 'Before restoring from the cloud' : 'Before cloud update';
      // Checked inside the replacing transaction: the person can still edit while pictures are written.
      await this.importer.replaceGuide(loaded, guideId, label, () => {
        // Fails for a guide that was deleted meanwhile.
        this.links.changeTime(guideId);
        check?.();
      });
      this.links.saveLink(guideId, cloudId, newest, restore ? '' : this.links.changeTime(guideId));
      this.changed();
    });
  }

  /** Adds a cloud guide as a new, linked guide and resolves to its id, and to what it is where it was made. */
  asNew(cloudId: string): Promise<{ guideId: string; source: PackageGuide }> {
    return inWorkFolder(async (tmp) => {
      const { loaded, newest } = await this.fetch(cloudId, undefined, tmp);
      const { guideId } = await this.importer.importOne(loaded, {
        folderId: 'keep',
        conflict: 'copy',
        sameIds: true,
      });
      this.links.saveLink(guideId, cloudId, newest, this.links.changeTime(guideId));
      this.changed();
      return { guideId, source: loaded.pkg.guide };
    });
  }

  /** What was uploaded as this revision, or as the newest one. */
  packageOf(cloudId: string, revision?: number): Promise<GuidePackage> {
    return inWorkFolder(async (tmp) => (await this.fetchGuide(cloudId, revision, tmp)).file.pkg);
  }

  private async fetchGuide(cloudId: string, revision: number | undefined, tmp: string) {
    const { transport } = this;
    const answer = await transport.request(guidePath(cloudId) + (revision ? `?revision=${revision}` : ''));
    const key = transport.key(answer.key);
    const plain = join(tmp, 'guide.dovra');
    const { url, size } = objectOrNull(answer.download) ?? {};
    await transport.download(url, `${plain}.enc`, size ?? objectOrNull(answer.revision)?.size);
    await decryptFile(`${plain}.enc`, plain, key);
    return { answer, key, file: await readGuideFile(plain) };
  }

  /** Downloads and opens a revision. Its pictures stay in `tmp` until the package asks for them. */
  private async fetch(cloudId: string, revision: number | undefined, tmp: string) {
    const { transport } = this;
    const { answer, key, file } = await this.fetchGuide(cloudId, revision, tmp);
    const newest = revisionOf(answer.guide);
    // Without the list the guide would come in stripped of its screenshots.
    if (!Array.isArray(answer.blobs)) throw unreadable();

    const pictures = join(tmp, 'pictures');
    const opened = new Set<string>();
    await pool(objectsIn(answer.blobs), PARALLEL, async (blob) => {
      const sealed = join(tmp, `${randomUUID()}.pic`);
      await transport.download(objectOrNull(blob.download)?.url, sealed, blob.size);
      opened.add(await openPicture(sealed, key, pictures, tmp));
      await rm(sealed);
    });
    const loaded: LoadedPackage = {
      ...file,
      image: (name) => (opened.has(name) ? readFile(join(pictures, name)) : file.image(name)),
    };
    return { loaded, newest };
  }
}
