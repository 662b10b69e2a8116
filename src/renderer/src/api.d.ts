import type { PageApi } from '@shared/api';

declare global {
  /** The page's only way into the core. */
  const api: PageApi;
}
