import type { OutlineItem } from '@shared/steptree';

/** The accessible name of a step's card; the names of its fields begin with it. */
export function cardLabel({ number }: Pick<OutlineItem, 'number'>): string {
  return number ? `Step ${number}` : 'Text section';
}
