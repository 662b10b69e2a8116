import { designValues, type PlaceholderTable, sopPlaceholders } from '@shared/export/placeholderValues';
import { useMemo } from 'react';
import { placeholderSource } from '@/export/placeholderSource';
import { useSettings } from '@/stores/settings';
import type { GuideState } from './guideStore';

/** What the cover canvas fills in. The company name comes with the brand kit, which only printing applies. */
export function useCanvasValues({ guide, sop, stepCount }: GuideState): PlaceholderTable {
  const settings = useSettings((store) => store.settings);
  return useMemo(() => {
    if (!guide) return sopPlaceholders(sop);
    const edited = { ...guide, settings: { ...guide.settings, sop } };
    const values = designValues(placeholderSource(edited, settings), stepCount);
    return { ...values, Company: '[[Company]]' };
  }, [guide, sop, stepCount, settings]);
}
