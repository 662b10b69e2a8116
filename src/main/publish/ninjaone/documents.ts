import { objectsIn } from '@shared/json';
import { hasStatus, multipart, PublishError, type UploadFile, unlessGone } from '../http';
import { api, isId, type NinjaContext } from './context';

/** An article or an uploaded file, in NinjaOne's own names. */
export interface NinjaDocument {
  id: number;
  name?: string;
  organizationId?: number;
  parentFolderId?: number | null;
  isNinjaArticle?: boolean;
  isArchived?: boolean;
  updateTime?: number;
  content?: { html?: string; text?: string };
  attachments?: {
    id?: string | number;
    uploadStatus?: string;
    metadata?: { name?: string; contentId?: string; inline?: boolean; mimeType?: string };
  }[];
}

/** Where a new document goes. 0 is the global knowledge base, and the top level. */
export interface NinjaPlace {
  organizationId: number;
  folderPath: string;
  /** Wins over the path when it is known. */
  folderId?: number;
}

export const ARTICLES = '/v2/knowledgebase/articles';

export const readDocument = (ctx: NinjaContext, id: number) =>
  api<NinjaDocument>(ctx, 'GET', `/v2/knowledgebase/article/${id}`);

/** Null for a document that is gone, or archived: nobody finds that. */
export async function readLive(ctx: NinjaContext, id: number): Promise<NinjaDocument | null> {
  const document = await unlessGone(readDocument(ctx, id));
  return document && !document.isArchived ? document : null;
}

export const searchGlobal = (ctx: NinjaContext, name: string) =>
  api(ctx, 'GET', `/v2/knowledgebase/global/articles?articleName=${encodeURIComponent(name)}`);

/** Whether the document lies in that knowledge base and, when the folder is known, in that folder. */
export function liesIn(
  document: NinjaDocument,
  { organizationId, folderId }: Omit<NinjaPlace, 'folderPath'>,
): boolean {
  const inFolder = folderId === undefined || (document.parentFolderId ?? 0) === folderId;
  return (document.organizationId ?? 0) === organizationId && inFolder;
}

/** A place as the fields of a request; undefined ones are not sent. */
function placeFields({ organizationId, folderId, folderPath }: NinjaPlace) {
  return {
    organizationId: organizationId || undefined,
    folderId: folderId || undefined,
    folderPath: (folderId === undefined && folderPath) || undefined,
  };
}

/** The id of the first document of an answer. */
export function one(answer: unknown): number {
  const id = (Array.isArray(answer) ? answer[0] : answer)?.id;
  if (!isId(id)) throw new PublishError('NinjaOne didn’t return the new article.');
  return id;
}

export async function createArticle(
  ctx: NinjaContext,
  name: string,
  html: string,
  place: NinjaPlace,
): Promise<number> {
  const { organizationId, folderId, folderPath } = placeFields(place);
  const article = {
    name,
    organizationId,
    destinationFolderId: folderId,
    destinationFolderPath: folderPath,
    content: { html },
  };
  try {
    return one(await api(ctx, 'POST', ARTICLES, [article]));
  } catch (error) {
    if (!hasStatus(error, 400)) throw error;
    throw new PublishError(
      `${error.message}. If an article called “${name}” is already in that NinjaOne folder, rename this one or update that article instead.`,
      400,
    );
  }
}

export async function uploadFile(ctx: NinjaContext, file: UploadFile, place: NinjaPlace): Promise<number> {
  return one(
    await api(ctx, 'POST', `${ARTICLES}/upload`, multipart({ ...placeFields(place), files: [file] })),
  );
}

/** Content ids by file name, or null when the instance does not take pictures this way. */
export async function uploadImages(
  ctx: NinjaContext,
  images: UploadFile[],
): Promise<Map<string, string> | null> {
  const ids = new Map<string, string>();
  if (images.length === 0) return ids;
  const path = '/v2/attachments/temp/upload?entityType=KB_DOCUMENT';
  const answer = await api(ctx, 'POST', path, multipart({ files: images })).catch((error) => {
    if (!hasStatus(error, 400, 404, 405, 415, 422)) throw error;
  });
  const entries = objectsIn(answer);
  for (const [at, { name }] of images.entries()) {
    const contentId = (entries.find((entry) => entry.name === name) ?? entries[at])?.contentId;
    if (!contentId) return null;
    ids.set(name, String(contentId));
  }
  return ids;
}

export const ninjaImageSrc = (contentId?: string) => (contentId ? `cid:${contentId}` : '');

/** Whether the saved article shows all these pictures: only inline attachments show. */
export async function linked(ctx: NinjaContext, id: number, contentIds: string[]): Promise<boolean> {
  const { attachments } = await readDocument(ctx, id);
  return contentIds.every((contentId) =>
    attachments?.some(({ metadata }) => metadata?.inline === true && metadata.contentId === contentId),
  );
}

/** For our own test articles only: people's documents are archived, never deleted. */
export async function remove(ctx: NinjaContext, id: number): Promise<void> {
  await api(ctx, 'POST', `${ARTICLES}/delete`, [id]).catch(() => {});
}
