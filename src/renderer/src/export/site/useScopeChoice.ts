import { type SiteLibrary, siteGuides } from '@shared/site/siteGuides';
import type { SiteScope } from '@shared/site/siteScope';
import { useEffect, useMemo, useState } from 'react';
import { attempt } from '@/lib/actions';
import { useSettings } from '@/stores/settings';
import { loadLibrary } from './loadLibrary';
import { rememberedScope } from './rememberedScope';

/** The folder and the ids are kept while another kind is chosen, so that they stay on offer. */
interface Offer {
  kind: SiteScope['kind'];
  folderId: string | null;
  ids: string[];
}

function scopeOf({ kind, folderId, ids }: Offer): SiteScope {
  if (kind === 'guides') return { kind, ids };
  return kind === 'folder' && folderId ? { kind, folderId } : { kind: 'library' };
}

/** Which guides go on the website. `cloudSite` is the chosen help center; it is empty for a folder or a new one. */
export function useScopeChoice(folderId: string | null, selected: string[], cloudSite: string) {
  const [library, setLibrary] = useState<SiteLibrary>();
  const [first] = useState<Offer>({
    kind: selected.length > 0 ? 'guides' : folderId ? 'folder' : 'library',
    folderId,
    ids: selected,
  });
  /** What was chosen for each help center, and under the empty name for the rest. */
  const [chosen, setChosen] = useState<Record<string, Offer>>({});

  useEffect(() => {
    void attempt(loadLibrary).then(setLibrary);
  }, []);

  const saved = useSettings(({ settings }) =>
    settings.publish.cloud.scopes.find(({ site }) => site === cloudSite),
  );
  const remembered = useMemo(
    () => (saved && library ? rememberedScope(saved, library) : null),
    [saved, library],
  );
  const offer = useMemo(() => {
    const own = chosen[''] ?? first;
    // An open folder or ticked guides say what the person wants this time.
    const recalled = first.kind === 'library' ? remembered?.scope : null;
    return chosen[cloudSite] ?? { ...own, ...recalled };
  }, [chosen, cloudSite, first, remembered]);
  const choose = (patch: Partial<Offer>) => setChosen({ ...chosen, [cloudSite]: { ...offer, ...patch } });

  const scope = useMemo(() => scopeOf(offer), [offer]);
  const split = useMemo(
    () => siteGuides(scope, library?.guides ?? [], library?.folders ?? []),
    [scope, library],
  );
  const folderTitle = library?.folders.find(({ id }) => id === offer.folderId)?.title;
  return { scope, ...split, folderTitle, ticked: offer.ids.length, remembered, choose };
}

export type ScopeChoice = ReturnType<typeof useScopeChoice>;
