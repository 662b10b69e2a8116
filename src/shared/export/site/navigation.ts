import { SITE_HOME } from '../../site/manifest';
import type { SiteOptions } from '../../site/siteScope';
import { escapeHtml } from '../richtext';
import { findCategory, type SiteCategory, type SiteGuide, type SitePlan } from './plan';

export interface SiteContext {
  plan: SitePlan;
  options: SiteOptions;
  /** Whether the logo is too dark for the dark theme. */
  logoPlate?: boolean;
  /** Leads from the page to the site's root: "" or "../". */
  root: string;
}

/** `attributes` is markup with a leading blank. */
export function link({ root }: SiteContext, url: string, html: string, attributes = ''): string {
  return `<a href="${root}${url}"${attributes}>${html}</a>`;
}

function holds({ url, guides, children }: SiteCategory, page: string): boolean {
  return (
    url === page || guides.some((guide) => guide.url === page) || children.some((child) => holds(child, page))
  );
}

export function navTree(ctx: SiteContext, current: string): string {
  const entry = ({ url, title }: SiteGuide | SiteCategory, attributes = '') =>
    link(ctx, url, escapeHtml(title), attributes + (url === current ? ' aria-current="page"' : ''));
  const items = (categories: SiteCategory[], guides: SiteGuide[]): string =>
    categories.map(categoryItem).join('') + guides.map((guide) => `<li>${entry(guide)}</li>`).join('');
  const categoryItem = (category: SiteCategory) =>
    `<li class="nav-cat">${entry(category, ' class="nav-cat-link"')}` +
    `<details${holds(category, current) ? ' open' : ''}>` +
    `<summary aria-label="Show or hide ${escapeHtml(category.title)}"></summary>` +
    `<ul>${items(category.children, category.guides)}</ul></details></li>`;
  return `<ul class="tree">${items(ctx.plan.categories, ctx.plan.rootGuides)}</ul>`;
}

export function crumbs(ctx: SiteContext, path: readonly string[]): string {
  const trail = path.map((title, index) => {
    const category = findCategory(ctx.plan.categories, path.slice(0, index + 1));
    return category ? link(ctx, category.url, escapeHtml(title)) : escapeHtml(title);
  });
  const parts = [link(ctx, SITE_HOME, 'Home'), ...trail].join('<span aria-hidden="true">/</span>');
  return `<nav class="crumbs" aria-label="Breadcrumb">${parts}</nav>`;
}
