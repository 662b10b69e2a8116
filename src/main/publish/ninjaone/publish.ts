import type { PublishedRecord, PublishJob, PublishResult } from '@shared/publish';
import { toNinjaOne } from '@shared/publish/ninjaArticle';
import { baseFolder, ninjaFolderPath } from '@shared/publish/ninjaone';
import { PublishError, unlessGone } from '../http';
import { api, location, type NinjaContext, type NinjaSelectionEntry } from './context';
import {
  ARTICLES,
  createArticle,
  liesIn,
  linked,
  type NinjaPlace,
  ninjaImageSrc,
  one,
  readLive,
  uploadFile,
  uploadImages,
} from './documents';
import { validateOrganization } from './organizations';
import { type Earlier, retireForFile, retireSelected } from './replacement';
import { digest } from './secret';
import { selectionOf, verifySelection } from './selections';

const MAX_HTML = 200_000;
const USE_A_FILE = 'Upload as PDF or Word to include them.';

interface Written {
  id: number;
  updated: boolean;
  warnings: (string | undefined)[];
}

export async function publish(
  ctx: NinjaContext,
  job: PublishJob,
  previous: PublishedRecord | null,
): Promise<PublishResult> {
  const { host, secret } = ctx.account;
  const connection = digest([host, secret.clientId]).slice(0, 24);
  const selection = selectionOf(ctx, job);
  if (!selection && previous?.connection && previous.connection !== connection)
    throw new PublishError(
      'This guide was published to a different NinjaOne account than the one connected now. Publish it as a new copy, or reconnect the account you used before.',
      409,
    );
  if (selection) selection.busy = true;
  try {
    const earlier = earlierOf(selection, previous);
    const organizationId = location(selection?.info.where ?? job.parentId, ctx.settings);
    const organizationName = await validateOrganization(ctx, organizationId, job.parentName);
    const place = await placeOf(ctx, job, earlier, organizationId);
    const write = job.format === 'article' ? writeArticle : writeFile;
    const { id, updated, warnings } = await write(ctx, job, place, earlier);
    if (selection) ctx.documentSelections.delete(selection.info.token);
    const warning = warnings.filter(Boolean).join(' ');
    const destination = {
      parentId: place.organizationId ? `org:${place.organizationId}` : 'global',
      // An update can verify it by this name even when the settings have forgotten the organization.
      parentName: organizationName ?? job.parentName,
      folder: place.folderId === 0 ? '' : place.folderPath,
    };
    return { id: String(id), url: `${host}/`, updated, ...(warning && { warning }), connection, destination };
  } finally {
    if (selection) selection.busy = false;
  }
}

function earlierOf(selection: NinjaSelectionEntry | null, previous: PublishedRecord | null): Earlier | null {
  if (selection) return { id: Number(selection.info.id), article: selection.info.native, selection };
  return (
    previous && { id: Number(previous.id), article: (previous.format ?? 'article') === 'article', selection }
  );
}

/** A replacement goes where the earlier document lies now. */
async function placeOf(
  ctx: NinjaContext,
  job: PublishJob,
  earlier: Earlier | null,
  organizationId: number,
): Promise<NinjaPlace> {
  const { settings } = ctx;
  const selection = earlier?.selection;
  const folderPath =
    selection?.info.folderPath ??
    job.folder ??
    ninjaFolderPath(baseFolder(settings), settings.mirrorFolders ? job.folders : []);
  const place = { organizationId, folderPath, folderId: selection?.folderId };

  if (selection) await verifySelection(ctx, selection);
  const document = earlier && (await readLive(ctx, earlier.id));
  if (!document) return place;
  if (!liesIn(document, { organizationId }))
    throw new PublishError(
      'The previously published article belongs to a different organization. Publish a new copy instead.',
    );
  const folderId = document.parentFolderId === null ? 0 : document.parentFolderId;
  return Number.isInteger(folderId) && folderId! >= 0 ? { ...place, folderId } : place;
}

async function writeFile(
  ctx: NinjaContext,
  job: PublishJob,
  place: NinjaPlace,
  earlier: Earlier | null,
): Promise<Written> {
  if (!job.file) throw new PublishError('The PDF or Word file for NinjaOne is missing.');
  const id = await uploadFile(ctx, job.file, place);
  const warnings = earlier ? [await retireForFile(ctx, earlier, id, place)] : [];
  return { id, updated: earlier !== null, warnings };
}

async function writeArticle(
  ctx: NinjaContext,
  job: PublishJob,
  place: NinjaPlace,
  earlier: Earlier | null,
): Promise<Written> {
  const contentIds = ctx.settings.images === 'kept' ? await uploadImages(ctx, job.images) : null;
  const html = toNinjaOne(job.doc, (name) => ninjaImageSrc(contentIds?.get(name)), job);
  if (html.length > MAX_HTML)
    throw new PublishError(
      'This article exceeds NinjaOne’s 200,000-character HTML limit. Publish it as a PDF or Word file, or split the guide.',
    );
  const changed = earlier?.article ? await changeArticle(ctx, earlier, job.title, html) : null;
  const id = changed ?? (await createArticle(ctx, job.title, html, place));
  const retired = earlier && changed === null ? await retireSelected(ctx, earlier, id, place) : undefined;
  return {
    id,
    updated: changed !== null || earlier?.article === false,
    warnings: [retired, job.images.length > 0 ? await pictureWarning(ctx, id, contentIds) : undefined],
  };
}

/** Answers null when the guide's earlier article is gone or archived. */
async function changeArticle(ctx: NinjaContext, { id, selection }: Earlier, name: string, html: string) {
  if (selection) await verifySelection(ctx, selection);
  else if (!(await readLive(ctx, id))) return null;
  const change = api(ctx, 'PATCH', ARTICLES, [{ id, name, content: { html } }]).then(one);
  return selection ? change : unlessGone(change);
}

async function pictureWarning(ctx: NinjaContext, id: number, contentIds: Map<string, string> | null) {
  if (ctx.settings.images !== 'kept')
    return `Published as text: NinjaOne’s API can’t place screenshots in articles. ${USE_A_FILE}`;
  // The article exists by now. Failing here would lose its record, and a retry would make a second one.
  const kept = contentIds ? await linked(ctx, id, [...contentIds.values()]).catch(() => null) : false;
  if (kept === null)
    return 'Published, but Dovra couldn’t check that the screenshots show. Check the article in NinjaOne.';
  ctx.saveImages(kept ? 'kept' : 'dropped');
  return kept ? undefined : `NinjaOne didn’t show the screenshots in this article. ${USE_A_FILE}`;
}
