import { type SiteLibrary, siteGuides } from '@shared/site/siteGuides';
import type { SiteScope } from '@shared/site/siteScope';
import { useEffect, useEffectEvent, useMemo, useState } from 'react';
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

/** Which guides go on the website. `cloudSite` is the chosen help center, or empty. */
export function useScopeChoice(folderId: string | null, selected: string[], cloudSite: string) {
  const [library, setLibrary] = useState<SiteLibrary>();
  const [first] = useState<Offer>({
    kind: selected.length > 0 ? 'guides' : folderId ? 'folder' : 'library',
    folderId,
    ids: selected,
  });
  const [offer, setOffer] = useState(first);
  const choose = (patch: Partial<Offer>) => setOffer((now) => ({ ...now, ...patch }));

  useEffect(() => {
    void attempt(loadLibrary).then(setLibrary);
  }, []);

  const saved = useSettings(({ settings }) =>
    settings.publish.cloud.scopes.find(({ site }) => site === cloudSite),
  );
  const remembered = saved && library ? rememberedScope(saved, library) : null;
  const recall = useEffectEvent(() => {
    // An open folder or ticked guides say what the person wants this time.
    if (remembered && first.kind === 'library') choose(remembered.scope);
  });
  useEffect(() => {
    if (cloudSite && library) recall();
  }, [cloudSite, library]);

  const scope = useMemo(() => scopeOf(offer), [offer]);
  const split = useMemo(
    () => siteGuides(scope, library?.guides ?? [], library?.folders ?? []),
    [scope, library],
  );
  const folderTitle = library?.folders.find(({ id }) => id === offer.folderId)?.title;
  return { scope, ...split, folderTitle, ticked: offer.ids.length, remembered, choose };
}

export type ScopeChoice = ReturnType<typeof useScopeChoice>;
