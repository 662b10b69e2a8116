/** A change of the schema. Once released it is never edited again: a later change is a new migration. */
export interface Migration {
  version: number;
  name: string;
  /** May hold several statements. */
  up: string;
}
