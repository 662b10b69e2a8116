import { APPROVAL_LABELS, approvalState } from '@shared/approval/state';
import { type PlaceholderTable, placeholderValues, sopPlaceholders } from '@shared/export/placeholderValues';
import { fillPlaceholders } from '@shared/export/richtext';
import { useMemo } from 'react';
import { formatDate } from '@/lib/format';
import { useSettings } from '@/stores/settings';
import type { GuideState } from './guideStore';

/** What the cover canvas fills in. The company name comes with the brand kit, which only printing applies. */
export function useCanvasValues({ guide, sop, stepCount }: GuideState): PlaceholderTable {
  const globalPlaceholders = useSettings(({ settings }) => settings.placeholders);
  const dateFormat = useSettings(({ settings }) => settings.general.dateFormat);
  return useMemo(() => {
    if (!guide) return sopPlaceholders(sop);
    const now = new Date().toISOString();
    const dates = { date: formatDate(now, dateFormat, false), dateTime: formatDate(now, dateFormat) };
    const own = placeholderValues({ guide, globalPlaceholders, ...dates }, stepCount);
    const approval = approvalState(guide);
    return {
      ...own,
      ...sopPlaceholders(sop),
      Approval_Status: approval === 'none' ? '' : APPROVAL_LABELS[approval],
      // As it prints: a title may hold placeholders of its own.
      Guide_Title: fillPlaceholders(guide.title, own),
    };
  }, [guide, sop, stepCount, globalPlaceholders, dateFormat]);
}
