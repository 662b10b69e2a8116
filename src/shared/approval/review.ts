import { dateOrNull, objectOrNull } from '../json';
import type { Guide } from '../records';

export interface ReviewSchedule {
  /** Days between reviews; 0 means no schedule. */
  everyDays: number;
  lastReviewed: string | null;
}

interface ReviewStatus {
  scheduled: boolean;
  dueAt: string | null;
  due: boolean;
  /** Due within a week. */
  soon: boolean;
  daysLeft: number | null;
}

export const DAY = 86_400_000;

export const REVIEW_INTERVALS = [
  { days: 0, label: 'Never' },
  { days: 30, label: 'Every month' },
  { days: 90, label: 'Every 3 months' },
  { days: 180, label: 'Every 6 months' },
  { days: 365, label: 'Every year' },
];

const LONGEST_INTERVAL = 3650;

export const noReview: ReviewSchedule = { everyDays: 0, lastReviewed: null };

export function normalizeReview(value: unknown): ReviewSchedule {
  const saved = objectOrNull(value) ?? {};
  // Number() throws on some objects.
  const days = typeof saved.everyDays === 'object' ? 0 : Math.round(Number(saved.everyDays));
  return {
    everyDays: Number.isFinite(days) && days > 0 ? Math.min(days, LONGEST_INTERVAL) : 0,
    lastReviewed: dateOrNull(saved.lastReviewed),
  };
}

type ReviewedGuide = Pick<Guide, 'createdAt'> & { settings: Pick<Guide['settings'], 'review'> };

export function reviewStatus(guide: ReviewedGuide, now = Date.now()): ReviewStatus {
  const { everyDays, lastReviewed } = guide.settings.review;
  if (everyDays <= 0) return { scheduled: false, dueAt: null, due: false, soon: false, daysLeft: null };
  const due = dueDate(lastReviewed ?? guide.createdAt, everyDays) ?? new Date(now + everyDays * DAY);
  const daysLeft = Math.ceil((due.getTime() - now) / DAY);
  const isDue = due.getTime() <= now;
  return { scheduled: true, dueAt: due.toISOString(), due: isDue, soon: !isDue && daysLeft <= 7, daysLeft };
}

/** None when the base is no date, or so late that the due time is beyond what a date can hold. */
function dueDate(base: string, everyDays: number): Date | null {
  const due = new Date(Date.parse(base) + everyDays * DAY);
  return Number.isNaN(due.getTime()) ? null : due;
}
