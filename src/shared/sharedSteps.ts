/** A guide that holds copies of a reusable step set. */
export interface SharedUsage {
  guideId: string;
  title: string;
  /** How often the set was inserted there. */
  count: number;
}
