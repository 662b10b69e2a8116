import { APPROVAL_LABELS, approvalState } from '@shared/approval/state';
import { type PlaceholderTable, placeholderValues, sopPlaceholders } from '@shared/export/placeholderValues';
import { fillPlaceholders } from '@shared/export/richtext';
import { useMemo } from 'react';
import { placeholderSource } from '@/export/placeholderSource';
import { useSettings } from '@/stores/settings';
import type { GuideState } from './guideStore';

/** What the cover canvas fills in. The company name comes with the brand kit, which only printing applies. */
export function useCanvasValues({ guide, sop, stepCount }: GuideState): PlaceholderTable {
  const settings = useSettings((store) => store.settings);
  return useMemo(() => {
    if (!guide) return sopPlaceholders(sop);
    const own = placeholderValues(placeholderSource(guide, settings), stepCount);
    const approval = approvalState(guide);
    return {
      ...own,
      ...sopPlaceholders(sop),
      Approval_Status: approval === 'none' ? '' : APPROVAL_LABELS[approval],
      // As it prints: a title may hold placeholders of its own.
      Guide_Title: fillPlaceholders(guide.title, own),
    };
  }, [guide, sop, stepCount, settings]);
}
