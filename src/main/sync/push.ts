import { existsSync, readdirSync } from 'node:fs';
import { rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { objectsIn, textOr } from '@shared/json';
import { pool } from '@shared/pool';
import { isPlainName } from '@shared/transfer/package/guidePackage';
import type { CloudTransport } from '../cloud';
import { CloudError, unreadable } from '../cloud/cloudError';
import { encryptedSize, encryptFile } from '../cloud/container';
import { cloudId } from '../cloud/ids';
import { describePictures, sealPicture } from '../cloud/sealedPictures';
import { PARALLEL } from '../cloud/signedLinks';
import type { Db } from '../db/database';
import type { SyncLinks } from '../db/syncLinks';
import type { GuideFiles } from '../library/files';
import { writeGuideFile } from '../transfer/guideFile';
import { packageFromDb } from '../transfer/guidePackage';
import { assertAbout, GUIDES, guidePath, revisionOf } from './answers';
import { inWorkFolder } from './workFolder';

export interface PushUses {
  db: Db;
  files: GuideFiles;
  transport: CloudTransport;
  version: string;
  computer: string;
  /** Resolves once the guide's queued scans have added their blurs. */
  scanned: (guideId: string) => Promise<void>;
  /** Brings linked copies of reusable steps up to date. */
  followSets: () => void;
}

/** A revision that was started and is not finished yet. */
interface Draft {
  path: string;
  revisionId: string;
  key: Buffer;
}

/** Names and paths of the files in a guide's image folder. */
function guideImageFiles(folder: string): Map<string, string> {
  const entries = existsSync(folder) ? readdirSync(folder, { withFileTypes: true }) : [];
  const pictures = entries.filter((entry) => entry.isFile() && isPlainName(entry.name));
  return new Map(pictures.map(({ name }) => [name, join(folder, name)]));
}

/** Offers every picture and sends those that the service lacks. */
async function sendPictures(
  transport: CloudTransport,
  { path, revisionId, key }: Draft,
  folder: string,
  tmp: string,
) {
  const pictures = await describePictures(guideImageFiles(folder), key);
  const blobs = pictures.map(({ id, size }) => ({ id, size }));
  const { upload } = await transport.request(`${path}/blobs`, {
    method: 'POST',
    body: { revisionId, blobs },
  });
  if (!Array.isArray(upload)) throw unreadable();
  const byId = new Map(pictures.map((picture) => [picture.id, picture]));
  await pool(objectsIn(upload), PARALLEL, async (wanted) => {
    const picture = byId.get(textOr(wanted.id, ''));
    if (!picture) throw new CloudError('Dovra Cloud asked for a picture Dovra didn’t offer.');
    const sealed = await sealPicture(picture, key, tmp);
    await transport.upload(wanted.upload, sealed, picture.size);
    await rm(sealed);
  });
}

/** Uploads the guide as a new revision on top of `base`, or as a new cloud guide. */
export async function push(
  uses: PushUses,
  links: SyncLinks,
  guideId: string,
  base?: { id: string; baseRevision: number },
): Promise<void> {
  const { transport, version } = uses;
  await uses.scanned(guideId);
  uses.followSets();
  const pkg = packageFromDb(uses.db, guideId);
  const steps = pkg.steps.filter((step) => !step.settings.contentBlock).length;
  const link = links.get(guideId);
  if (link?.local.is === 'followed') pkg.edited = links.editedRevision(link);
  const { title, updatedAt } = pkg.guide;

  await inWorkFolder(async (tmp) => {
    const plain = join(tmp, 'guide.dovra');
    await writeGuideFile(plain, pkg, new Map(), version);
    const { size: plainSize } = await stat(plain);
    const size = encryptedSize(plainSize);
    const started = await transport.request(GUIDES, {
      method: 'POST',
      body: { ...base, title, steps, size, plainSize, device: uses.computer, app: `Dovra ${version}` },
    });
    const id = cloudId(started.id);
    if (base) assertAbout(base.id, started);
    const draft = {
      path: guidePath(id),
      revisionId: cloudId(started.revisionId),
      key: transport.key(started.key),
    };
    await sendPictures(transport, draft, uses.files.dirFor(guideId), tmp);

    const sealed = `${plain}.enc`;
    if ((await encryptFile(plain, sealed, draft.key)).size !== size)
      throw new CloudError('The guide changed while it was being prepared. Try again.');
    await transport.upload(started.upload, sealed, size);
    // When the answer is lost, only this tells the new revision from another computer's.
    links.saveLink(guideId, id, link?.revision ?? 0, { is: 'sent', time: updatedAt });
    const { guide } = await transport.request(`${draft.path}/finish`, {
      method: 'POST',
      body: { revisionId: draft.revisionId },
    });
    assertAbout(id, guide);
    // The change time of what was packed: an edit made since then leaves the guide changed here.
    links.saveLink(guideId, id, revisionOf(guide), { is: 'inStep', time: updatedAt }, pkg.edited);
  });
}
