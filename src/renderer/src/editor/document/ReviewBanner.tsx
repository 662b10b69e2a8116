import { reviewStatus } from '@shared/approval/review';
import type { Guide } from '@shared/records';
import { CalendarCheck, RefreshCw } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { formatDate } from '@/lib/format';
import { useSettings } from '@/stores/settings';
import { markReviewed } from '../markReviewed';
import { startGuideMe } from '../startGuideMe';
import './guideBanner.css';

/** Shown when it is time to check that the guide still matches the app. */
export function ReviewBanner({ guide }: { guide: Guide }) {
  const { dateFormat } = useSettings((state) => state.settings.general);
  const { due, dueAt } = reviewStatus(guide);
  const { owner } = guide.settings.sop;
  if (!due || !dueAt) return null;
  return (
    <div role="status" aria-label="Review due" className="guide-banner guide-banner-review">
      <div>
        <strong>This guide was due for review on {formatDate(dueAt, dateFormat, false)}.</strong>
        <p>
          Check that the steps still match the app{owner && ` (owner: ${owner})`}, then mark it as reviewed.
        </p>
      </div>
      <Button onClick={() => startGuideMe('refresh')}>
        <RefreshCw /> Refresh screenshots
      </Button>
      <Button variant="primary" onClick={() => markReviewed(guide)}>
        <CalendarCheck /> Mark as reviewed
      </Button>
    </div>
  );
}
