import { ask, type Ref } from './bus';
import { ROLE } from './roles';
import { ancestorsOf, roleOf, sameRef } from './tree';

const DEEPEST = 100;

interface WebPage {
  document: Ref;
  /** Without what follows the path. */
  place: string | undefined;
}

export async function addressOf(document: Ref): Promise<string | undefined> {
  const about = await ask<Record<string, string>>(document, 'Document.GetAttributes');
  return about.URI || about.DocURL || undefined;
}

/** The page, or the frame of one, that a control stands in; null when there is none or the control has gone. */
export async function pageAround(control: Ref): Promise<WebPage | null> {
  for await (const above of ancestorsOf(control, DEEPEST)) {
    if ((await roleOf(above)) !== ROLE.documentWeb) continue;
    const address = await addressOf(above).catch(() => undefined);
    return { document: above, place: address?.replace(/[?#].*/s, '') };
  }
  return null;
}

/** Whether two pages are the same one, which may have been loaded again. */
export const isSamePage = (one: WebPage, other: WebPage) =>
  sameRef(one.document, other.document) || one.place === other.place;
