import type { PublishJob } from '@shared/publish';
import type { NinjaDocumentSelection } from '@shared/publish/ninjaone';
import { PublishError, unlessGone } from '../http';
import { isId, type NinjaContext, type NinjaSelectionEntry } from './context';
import { liesIn, type NinjaDocument, readDocument, readLive } from './documents';
import { isFolder, readFolder } from './folders';
import { digest, randomToken } from './secret';

const LIFETIME_MS = 15 * 60_000;
const MAX_SELECTIONS = 100;

/** Without the refresh token, so that its rotation keeps selections valid. */
function selectionScope({ account: { host, auth, secret } }: NinjaContext): string {
  return digest([host, auth, secret.clientId, secret.clientSecret]);
}

function documentFingerprint(document: NinjaDocument): string {
  return digest({
    id: document.id,
    name: document.name,
    org: document.organizationId ?? 0,
    parent: document.parentFolderId ?? 0,
    native: document.isNinjaArticle,
    archived: document.isArchived,
    updated: document.updateTime,
    html: document.content?.html,
    text: document.content?.text,
    attachments: document.attachments
      ?.map(({ id, uploadStatus, metadata }) => [id, uploadStatus, metadata?.name, metadata?.contentId])
      .sort(([a], [b]) => String(a).localeCompare(String(b))),
  });
}

/** Remembers a document as it is now, for a publication to replace. */
export async function selectDocument(
  ctx: NinjaContext,
  guideId: string,
  where: string,
  path: string,
  id: string,
): Promise<NinjaDocumentSelection> {
  const number = Number(id);
  if (!isId(number) || String(number) !== id) throw new PublishError('Invalid document ID.');
  const { organizationId, folderPath, ...folder } = await readFolder(ctx, where, path);
  const entry = folder.entries.find((each) => each.id === number && !isFolder(each));
  if (!entry)
    throw new PublishError('That document is no longer in this folder. Refresh and choose it again.');
  const document = await readLive(ctx, number);
  const folderId = folder.folderId ?? entry.parentFolderId ?? 0;
  const same = document?.id === number && document.name === entry.name;
  if (!same || !liesIn(document, { organizationId, folderId }))
    throw new PublishError(
      'That document changed or belongs to a different knowledge base. Refresh and choose it again.',
    );

  const selections = ctx.documentSelections;
  for (const [token, { expires }] of selections)
    if (expires <= Date.now() || selections.size >= MAX_SELECTIONS) selections.delete(token);
  const native = document.isNinjaArticle === true;
  const info = { token: randomToken(), id, title: document.name ?? '', where, folderPath, native };
  selections.set(info.token, {
    info,
    guideId,
    scope: selectionScope(ctx),
    expires: Date.now() + LIFETIME_MS,
    fingerprint: documentFingerprint(document),
    folderId,
    busy: false,
  });
  return info;
}

export function selectionOf(ctx: NinjaContext, job: PublishJob): NinjaSelectionEntry | null {
  if (!job.replaceToken) return null;
  const entry = ctx.documentSelections.get(job.replaceToken);
  const ours = entry?.guideId === job.guideId && entry?.scope === selectionScope(ctx);
  if (!ours || entry.expires <= Date.now() || job.mode !== 'update')
    throw new PublishError(
      'The document selection expired or the connection changed. Choose the document again.',
    );
  if (entry.busy) throw new PublishError('This document replacement is already in progress.');
  return entry;
}

export async function verifySelection(ctx: NinjaContext, entry: NinjaSelectionEntry): Promise<void> {
  const document = await unlessGone(readDocument(ctx, Number(entry.info.id)));
  if (document && documentFingerprint(document) === entry.fingerprint) return;
  throw new PublishError(
    'The selected document changed, moved or was archived. Choose it again before replacing it.',
  );
}
