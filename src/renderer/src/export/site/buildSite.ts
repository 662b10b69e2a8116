import { activeBrand, brandSite } from '@shared/brand';
import { defaultExportOptions, type ExportOptions } from '@shared/export/options';
import { placeholderValues } from '@shared/export/placeholderValues';
import { fillPlaceholders } from '@shared/export/richtext';
import { guideFiles, sharedFiles } from '@shared/export/site/files';
import { planSite, readingOrder, type SitePlan } from '@shared/export/site/plan';
import { type SiteSearchEntry, searchEntry } from '@shared/export/site/searchIndex';
import type { AppSettings } from '@shared/settings';
import { type SiteLibrary, siteGuides, siteTitle } from '@shared/site/siteGuides';
import {
  defaultSiteOptions,
  type SavedSiteScope,
  type SiteOptions,
  type SiteScope,
} from '@shared/site/siteScope';
import { formatDate } from '@/lib/format';
import { ExportCancelled, stopIfCancelled } from '../cancelled';
import { DARK, needsPlate } from '../logoPlate';
import { buildExport } from '../pipeline';
import { placeholderSource } from '../placeholderSource';
import { loadLibrary } from './loadLibrary';
import { rememberedScope } from './rememberedScope';

export interface SiteBuildInput {
  scope: SiteScope;
  site: SiteOptions;
  settings: AppSettings;
  /** A folder chosen in this run; null builds for the hosted help center. */
  dir: string | null;
  /** What the hosted help center shows now, if it was published from here. */
  published?: SavedSiteScope;
  /** Asked before guides that are still in the library lose their pages. */
  mayRemove(pages: number): Promise<boolean>;
  signal?: AbortSignal;
  onProgress?: (done: number, total: number, label: string) => void;
}

/** The JSON format hands over the document and each picture as a file. */
const GUIDE_OPTIONS: ExportOptions = {
  ...defaultExportOptions,
  format: 'json',
  imageFormat: 'png',
  imageMaxWidth: 1600,
  clickMarkers: true,
};

function planScope(scope: SiteScope, { guides, folders }: SiteLibrary, settings: AppSettings): SitePlan {
  return planSite(
    siteGuides(scope, guides, folders).included.map(({ guide, folderPath }) => {
      const values = placeholderValues(placeholderSource(guide, settings), guide.stepCount);
      return {
        id: guide.id,
        title: siteTitle({ title: fillPlaceholders(guide.title, values) }),
        storedTitle: siteTitle(guide),
        folderPath,
        createdAt: guide.createdAt,
        updated: formatDate(guide.updatedAt, settings.general.dateFormat, false),
      };
    }),
  );
}

const pagesOf = ({ guides }: SitePlan) => guides.map(({ url }) => url);

/** Builds a website and has the core write it, holding one guide's pictures at a time. Returns the home page's path. */
export async function buildSite({
  scope,
  site,
  settings,
  dir,
  published,
  mayRemove,
  signal,
  onProgress,
}: SiteBuildInput): Promise<string> {
  const options = brandSite(site, activeBrand(settings.brand));
  const library = await loadLibrary();
  const planOf = (scope: SiteScope) => planScope(scope, library, settings);
  const plan = planOf(scope);
  if (plan.guides.length === 0)
    throw new Error(
      siteGuides(scope, library.guides, library.folders).keptOff.length > 0
        ? 'Every guide chosen is marked Keep off websites, so there is nothing to put on the website'
        : 'There are no guides to put on the website',
    );
  const look = { plan, options, logoPlate: await needsPlate(options.logo, DARK) };
  const order = readingOrder(plan.categories, plan.rootGuides);
  const name = options.name || defaultSiteOptions.name;
  const last = published && rememberedScope(published, library);
  const { token, earlier } =
    dir === null
      ? { token: await api.site.beginHosted(name), earlier: last ? pagesOf(planOf(last.scope)) : [] }
      : await api.site.begin(dir, name);
  try {
    const written = pagesOf(plan);
    const lost = pagesOf(planOf({ kind: 'library' })).filter(
      (page) => earlier.includes(page) && !written.includes(page),
    );
    if (lost.length > 0 && !(await mayRemove(lost.length))) throw new ExportCancelled();
    const entries: SiteSearchEntry[] = [];
    const stepCounts = new Map<string, number>();
    for (const [index, guide] of order.entries()) {
      stopIfCancelled(signal);
      onProgress?.(index, order.length, guide.title);
      const built = await buildExport(guide.id, { options: GUIDE_OPTIONS, settings, signal });
      const neighbours = { prev: order[index - 1] ?? null, next: order[index + 1] ?? null };
      await api.site.write(token, guideFiles(look, guide, built, neighbours));
      entries.push(searchEntry(guide, built.doc));
      stepCounts.set(guide.id, built.doc.steps.filter(({ number }) => number).length);
    }
    onProgress?.(order.length, order.length, 'Home page');
    await api.site.write(token, sharedFiles(look, entries, stepCounts));
    return await api.site.finish(token, { name, guides: order.length });
  } catch (error) {
    await api.site.cancel(token).catch(() => {});
    throw error;
  }
}
