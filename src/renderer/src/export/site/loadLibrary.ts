import type { SiteLibrary } from '@shared/site/siteGuides';

/** All guides, the most recently changed first, and all folders. Reusable step sets are not listed. */
export async function loadLibrary(): Promise<SiteLibrary> {
  const [guides, folders] = await Promise.all([
    api.guides.list({ folderId: 'all', sortBy: 'updatedAt', sortDir: 'desc' }),
    api.folders.list(),
  ]);
  return { guides, folders };
}
