export type PublishTarget = 'ninjaone' | 'notion' | 'confluence' | 'wordpress';

/** Where a guide was last published to one target, so that the next time updates that page. */
export interface PublishedRecord {
  id: string;
  url: string;
}
