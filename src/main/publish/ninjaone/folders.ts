import type { NinjaDocumentRow } from '@shared/publish/ninjaone';
import { PublishError, unlessGone } from '../http';
import { api, isId, location, type NinjaContext } from './context';
import { validateOrganization } from './organizations';

interface Entry {
  id?: number;
  name?: string;
  isFolder?: boolean;
  folder?: boolean;
  isArchived?: boolean;
  archived?: boolean;
  fileExtension?: string;
  parentFolderId?: number;
}

export const isFolder = (entry: Entry) => Boolean(entry.isFolder || entry.folder);
const isLive = (entry: Entry) => entry && !entry.isArchived && !entry.archived;

function listing(ctx: NinjaContext, organizationId: number, folderPath: string) {
  const query = new URLSearchParams();
  if (organizationId) query.set('organizationId', String(organizationId));
  if (folderPath) query.set('folderPath', folderPath);
  const path = `/v2/knowledgebase/folder${query.size > 0 ? `?${query}` : ''}`;
  return api<{ id?: number; content?: Entry[] }>(ctx, 'GET', path);
}

/** The names of the sub-folders; none for a folder that does not exist yet. Paths are in NinjaOne's form, "A|B|C". */
export async function folders(ctx: NinjaContext, where: string, path: string): Promise<string[]> {
  const answer = await unlessGone(listing(ctx, location(where, ctx.settings), path));
  return (answer?.content ?? []).filter(isLive).flatMap((entry) => (isFolder(entry) && entry.name) || []);
}

export async function readFolder(ctx: NinjaContext, where: string, folderPath: string) {
  if (typeof where !== 'string' || !/^(?:global|org:[1-9]\d*)$/.test(where))
    throw new PublishError('Choose a knowledge base first.');
  const organizationId = location(where, ctx.settings);
  if (typeof folderPath !== 'string' || folderPath.length > 4000)
    throw new PublishError('Invalid folder path.');
  await validateOrganization(ctx, organizationId);
  const { id, content } = await listing(ctx, organizationId, folderPath);
  if (!Array.isArray(content))
    throw new PublishError('NinjaOne returned an invalid folder listing. Refresh and try again.');
  return { organizationId, folderPath, folderId: id, entries: content.filter(isLive) };
}

function kindOf(entry: Entry): string {
  if (isFolder(entry)) return 'Folder';
  return entry.fileExtension === 'ninja' ? 'Article' : entry.fileExtension?.toUpperCase() || 'Document';
}

export async function browse(ctx: NinjaContext, where: string, path: string): Promise<NinjaDocumentRow[]> {
  const { entries } = await readFolder(ctx, where, path);
  return entries
    .filter(({ id, name }) => isId(id) && typeof name === 'string' && name.trim())
    .map((entry) => ({
      id: String(entry.id),
      title: entry.name!,
      folder: isFolder(entry),
      kind: kindOf(entry),
    }))
    .sort((a, b) => Number(b.folder) - Number(a.folder) || a.title.localeCompare(b.title));
}
