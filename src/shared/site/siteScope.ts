import { CLOUD_SITE_NAME } from '../cloud';
import { cutText, type JsonObject, objectsIn, textsIn } from '../json';

export type SiteScope =
  { kind: 'library' } | { kind: 'folder'; folderId: string } | { kind: 'guides'; ids: string[] };

export interface SiteOptions {
  name: string;
  tagline: string;
  /** Image data addresses, or empty. */
  logo: string;
  favicon: string;
  accent: string;
  footer: string;
  /** Each guide also gets a click-through demo. */
  demos: boolean;
  theme: 'auto' | 'light' | 'dark';
  /** Empty is the default font. */
  font: string;
}

export const defaultSiteOptions: SiteOptions = {
  name: 'Help center',
  tagline: 'Step-by-step guides',
  logo: '',
  favicon: '',
  accent: '#1f66dd',
  footer: '',
  demos: true,
  theme: 'auto',
  font: '',
};

/** What was last published to one hosted help center. */
export interface SavedSiteScope {
  site: string;
  kind: SiteScope['kind'];
  folderId: string;
  ids: string[];
}

const MAX_SAVED = 25;
const MAX_IDS = 2000;
const MAX_ID_LENGTH = 100;

function savedScope({ site, kind, folderId, ids }: JsonObject): SavedSiteScope | null {
  if (typeof site !== 'string' || !CLOUD_SITE_NAME.test(site)) return null;
  if (kind !== 'folder' && kind !== 'guides' && kind !== 'library') return null;
  return {
    site,
    kind,
    folderId: kind === 'folder' ? cutText(folderId, MAX_ID_LENGTH) : '',
    ids: textsIn(kind === 'guides' ? ids : [])
      .slice(0, MAX_IDS)
      .map((id) => cutText(id, MAX_ID_LENGTH)),
  };
}

/** The saved scopes out of a value that may be hand-edited or from another version. */
export function normalizeSavedScopes(raw: unknown): SavedSiteScope[] {
  const bySite = new Map<string, SavedSiteScope>();
  for (const item of objectsIn(raw)) {
    if (bySite.size === MAX_SAVED) break;
    const scope = savedScope(item);
    if (scope && !bySite.has(scope.site)) bySite.set(scope.site, scope);
  }
  return [...bySite.values()];
}

/** Puts `next` last, in place of any entry of the same help center; a full list loses its oldest. */
export function withSavedScope(list: readonly SavedSiteScope[], next: SavedSiteScope): SavedSiteScope[] {
  return normalizeSavedScopes([...list.filter(({ site }) => site !== next.site), next].slice(-MAX_SAVED));
}
