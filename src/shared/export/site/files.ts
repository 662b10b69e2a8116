import { SITE_HOME, SITE_STYLES } from '../../site/manifest';
import { renderDemo } from '../demo/renderDemo';
import type { ExportDocument, ExportImageRef } from '../document';
import type { ExportFile } from '../job';
import { defaultExportOptions } from '../options';
import { renderGuidePage } from './guidePage';
import { SITE_LOOK, siteManifest } from './look';
import type { SiteContext } from './navigation';
import { renderCategory, renderHome } from './overviewPages';
import { allCategories, type SiteGuide } from './plan';
import { SITE_SCRIPT, siteScript } from './script';
import { SEARCH_INDEX, type SiteSearchEntry, searchIndexScript } from './searchIndex';
import { SITE_CSS } from './siteCss';

type Site = Omit<SiteContext, 'root'>;

const IMAGES = 'images/';

/** One guide's pictures, page and demo, out of its export. */
export function guideFiles(
  site: Site,
  guide: SiteGuide,
  { doc, files }: { doc: ExportDocument; files: readonly ExportFile[] },
  neighbours: { prev: SiteGuide | null; next: SiteGuide | null },
): ExportFile[] {
  const moved = (path: string) => `${IMAGES}${guide.slug}/${path.slice(IMAGES.length)}`;
  const imageSrc = ({ name }: ExportImageRef) => `../${moved(name)}`;
  const { demos, accent, font, theme } = site.options;
  const demo = demos && doc.steps.some(({ image }) => image) ? `demos/${guide.slug}.html` : null;
  const links = { ...neighbours, demo: demo && `../${demo}` };
  const batch = files
    .filter(({ path }) => path.startsWith(IMAGES))
    .map(({ path, data }) => ({ path: moved(path), data }));
  batch.push({
    path: guide.url,
    data: renderGuidePage({ ...site, root: '../' }, guide, doc, imageSrc, links),
  });
  if (demo) {
    const options = {
      ...defaultExportOptions,
      accent,
      font,
      theme: theme === 'dark' ? theme : ('light' as const),
    };
    batch.push({ path: demo, data: renderDemo({ doc, options, imageSrc }) });
  }
  return batch;
}

/** The files that belong to no single guide. `stepCounts` has the numbered steps by guide id. */
export function sharedFiles(
  site: Site,
  entries: readonly SiteSearchEntry[],
  stepCounts: ReadonlyMap<string, number>,
): ExportFile[] {
  return [
    { path: SITE_HOME, data: renderHome({ ...site, root: '' }, stepCounts) },
    ...allCategories(site.plan.categories).map((category) => ({
      path: category.url,
      data: renderCategory({ ...site, root: '../' }, category, stepCounts),
    })),
    { path: SITE_STYLES, data: SITE_CSS },
    { path: SITE_LOOK, data: siteManifest(site.options) },
    { path: SITE_SCRIPT, data: siteScript() },
    { path: SEARCH_INDEX, data: searchIndexScript(entries) },
  ];
}
