import { expect, it } from 'vitest';
import { DAY, normalizeReview, reviewStatus } from './review';

it.each([
  [29.6, 30],
  ['90', 90],
  [5000, 3650],
  [-3, 0],
  ['often', 0],
  [undefined, 0],
])('reads a review every %j days as %i', (everyDays, expected) => {
  expect(normalizeReview({ everyDays }).everyDays).toBe(expected);
});

const now = Date.parse('2025-06-01T12:00:00.000Z');
const daysAgo = (days: number) => new Date(now - days * DAY).toISOString();

it.each([
  { everyDays: 90, lastReviewed: null, due: true, soon: false, daysLeft: -10 },
  { everyDays: 100, lastReviewed: null, due: true, soon: false, daysLeft: 0 },
  { everyDays: 105, lastReviewed: null, due: false, soon: true, daysLeft: 5 },
  { everyDays: 108, lastReviewed: null, due: false, soon: false, daysLeft: 8 },
  { everyDays: 90, lastReviewed: daysAgo(1), due: false, soon: false, daysLeft: 89 },
  // The last day a date can hold: no due time can be told from it.
  { everyDays: 30, lastReviewed: '+275760-09-13T00:00:00.000Z', due: false, soon: false, daysLeft: 30 },
])('a guide of 100 days: $everyDays days after $lastReviewed', ({ everyDays, lastReviewed, ...expected }) => {
  const status = reviewStatus(
    { createdAt: daysAgo(100), settings: { review: { everyDays, lastReviewed } } },
    now,
  );
  const dueAt = new Date(now + expected.daysLeft * DAY).toISOString();
  expect(status).toEqual({ scheduled: true, dueAt, ...expected });
});

it('expects no review without a schedule', () => {
  const review = { everyDays: 0, lastReviewed: daysAgo(500) };
  expect(reviewStatus({ createdAt: '', settings: { review } })).toMatchObject({
    scheduled: false,
    due: false,
  });
});
