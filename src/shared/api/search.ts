import type { SearchResults } from '../search';
import { operations } from './operations';

export interface SearchApi {
  query(text: string): Promise<SearchResults>;
}

export const searchMethods = operations<SearchApi>()('query');
