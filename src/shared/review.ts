export interface ReviewSchedule {
  /** Days between reviews; 0 means no schedule. */
  everyDays: number;
  lastReviewed: string | null;
}
