import { activeBrand, brandSite } from '@shared/brand';
import { defaultExportOptions, type ExportOptions } from '@shared/export/options';
import { placeholderValues } from '@shared/export/placeholderValues';
import { fillPlaceholders } from '@shared/export/richtext';
import { guideFiles, sharedFiles } from '@shared/export/site/files';
import { planSite, readingOrder, type SitePlan } from '@shared/export/site/plan';
import { type SiteSearchEntry, searchEntry } from '@shared/export/site/searchIndex';
import type { AppSettings } from '@shared/settings';
import { siteGuides, siteTitle } from '@shared/site/siteGuides';
import { defaultSiteOptions, type SiteOptions, type SiteScope } from '@shared/site/siteScope';
import { formatDate } from '@/lib/format';
import { stopIfCancelled } from '../cancelled';
import { DARK, needsPlate } from '../logoPlate';
import { buildExport } from '../pipeline';
import { placeholderSource } from '../placeholderSource';
import { loadLibrary } from './loadLibrary';

export interface SiteBuildInput {
  scope: SiteScope;
  site: SiteOptions;
  settings: AppSettings;
  /** A folder chosen in this run; null builds for the hosted help center. */
  dir: string | null;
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

async function planScope(scope: SiteScope, settings: AppSettings): Promise<SitePlan> {
  const { guides, folders } = await loadLibrary();
  const { included, keptOff } = siteGuides(scope, guides, folders);
  if (included.length === 0)
    throw new Error(
      keptOff.length > 0
        ? 'Every guide chosen is marked Keep off websites, so there is nothing to put on the website'
        : 'There are no guides to put on the website',
    );
  return planSite(
    included.map(({ guide, folderPath }) => {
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

/** Builds a website and has the core write it, holding one guide's pictures at a time. Returns the home page's path. */
export async function buildSite({
  scope,
  site,
  settings,
  dir,
  signal,
  onProgress,
}: SiteBuildInput): Promise<string> {
  const options = brandSite(site, activeBrand(settings.brand));
  const plan = await planScope(scope, settings);
  const look = { plan, options, logoPlate: await needsPlate(options.logo, DARK) };
  const order = readingOrder(plan.categories, plan.rootGuides);
  const name = options.name || defaultSiteOptions.name;
  const token = await (dir === null ? api.site.beginHosted(name) : api.site.begin(dir, name));
  try {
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
