import { type ScopedGuide, siteGuides } from '@shared/site/siteGuides';
import { useEffect, useState } from 'react';
import { attempt } from '@/lib/actions';
import { loadLibrary } from '../site/loadLibrary';
import type { BatchGuide } from './runBatch';

/** Those of the guides that are marked to stay off websites, once `wanted`. */
export function useKeptOff(guides: readonly BatchGuide[], wanted: boolean): ScopedGuide[] {
  const [keptOff, setKeptOff] = useState<ScopedGuide[]>([]);
  useEffect(() => {
    const ids = guides.map(({ id }) => id);
    if (wanted)
      void attempt(loadLibrary).then((library) => {
        if (library) setKeptOff(siteGuides({ kind: 'guides', ids }, library.guides, library.folders).keptOff);
      });
  }, [guides, wanted]);
  return wanted ? keptOff : [];
}
