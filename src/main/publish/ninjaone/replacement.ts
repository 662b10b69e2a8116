import { hasStatus, PublishError } from '../http';
import { api, type NinjaContext, type NinjaSelectionEntry } from './context';
import { ARTICLES, liesIn, type NinjaPlace, readDocument } from './documents';
import { verifySelection } from './selections';

/** The document that a publication updates or replaces. */
export interface Earlier {
  id: number;
  /** Written in NinjaOne, so it can be changed in place. */
  article: boolean;
  /** Null for the guide's own earlier publication. */
  selection: NinjaSelectionEntry | null;
}

const bothKept =
  'The new document was uploaded, but the original could not be archived or changed during publishing. Both copies were kept. Check NinjaOne before removing either copy.';
const UNCONFIRMED =
  'The new file was uploaded, but NinjaOne has not confirmed it is ready. The original was kept and was not archived. Check both documents in NinjaOne before removing either copy.';

const MAX_READS = 8;
const READ_PAUSE_MS = 750;

/** Archives the earlier document once its replacement exists. Answers a warning when it stays. */
export async function retireSelected(
  ctx: NinjaContext,
  { id, selection }: Earlier,
  newId: number,
  { organizationId }: NinjaPlace,
): Promise<string | undefined> {
  if (newId === id) {
    if (!selection)
      return 'NinjaOne returned the earlier document’s ID for the new one. Nothing was archived.';
    throw new PublishError(
      'NinjaOne returned the original document ID for a replacement. Nothing was archived.',
    );
  }
  try {
    if (selection) await verifySelection(ctx, selection);
    else {
      const document = await readDocument(ctx, id);
      if (document.isArchived) return;
      if ((document.id ?? id) !== id || !liesIn(document, { organizationId })) return bothKept;
    }
    await api(ctx, 'POST', `${ARTICLES}/archive`, [id]);
  } catch (error) {
    if (selection || !hasStatus(error, 404)) return bothKept;
  }
}

async function isConfirmed(ctx: NinjaContext, id: number, place: NinjaPlace): Promise<boolean> {
  for (let read = 1; ; read += 1) {
    const copy = await readDocument(ctx, id);
    if (copy.id !== id || copy.isArchived || !liesIn(copy, place)) return false;
    const statuses = (copy.attachments ?? []).map(({ uploadStatus }) => uploadStatus);
    if (statuses.length > 0 && statuses.every((status) => status === 'SUCCESS')) return true;
    if (read === MAX_READS || statuses.includes('FAILURE') || statuses.includes('SUSPICIOUS')) return false;
    await ctx.wait(READ_PAUSE_MS, ctx.signal);
  }
}

/** An uploaded file takes the earlier document's place only when NinjaOne has accepted it. */
export async function retireForFile(ctx: NinjaContext, earlier: Earlier, newId: number, place: NinjaPlace) {
  try {
    return (await isConfirmed(ctx, newId, place))
      ? await retireSelected(ctx, earlier, newId, place)
      : UNCONFIRMED;
  } catch {
    return UNCONFIRMED;
  }
}
