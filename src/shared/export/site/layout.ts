import { fontStack } from '../../brand';
import { inkOn, mix, readableOn, safeAccent } from '../../colors';
import { cutText } from '../../json';
import { GENERATOR_TAG, SITE_HOME, SITE_STYLES } from '../../site/manifest';
import { escapeHtml } from '../richtext';
import { safeImage } from '../safeValues';
import { siteIcon } from './look';
import { link, navTree, type SiteContext } from './navigation';
import { SITE_SCRIPT, THEME_SCRIPT } from './script';
import { SEARCH_INDEX } from './searchIndex';
import { ACCENT_SHARE, PAGE_COLORS } from './siteCss';

interface SitePage {
  title: string;
  /** The page's own path from the site's root. */
  current: string;
  body: string;
  /** The "On this page" panel. */
  toc?: string;
  description?: string;
}

/** The whole document around a page's body. */
export function layout(ctx: SiteContext, page: SitePage): string {
  const { options, root } = ctx;
  const title = page.title === options.name ? page.title : `${page.title} · ${options.name}`;
  const description = escapeHtml(cutText(page.description, 160));
  const lines = [
    '<!DOCTYPE html>',
    `<html lang="en" data-theme-default="${escapeHtml(options.theme)}">`,
    '<head>',
    '<meta charset="utf-8">',
    '<meta name="viewport" content="width=device-width, initial-scale=1">',
    GENERATOR_TAG,
    description && `<meta name="description" content="${description}">`,
    `<title>${escapeHtml(title)}</title>`,
    `<link rel="icon" href="${siteIcon(options)}">`,
    `<link rel="stylesheet" href="${root}${SITE_STYLES}">`,
    `<style>:root { ${accentProperties(safeAccent(options.accent))} --font: ${fontStack(options.font)}; }</style>`,
    `<script>${THEME_SCRIPT}</script>`,
    '</head>',
    `<body data-root="${root}">`,
    '<a class="skip" href="#content">Skip to content</a>',
    header(ctx),
    '<div class="shell">',
    `<nav class="side" aria-label="Guides">${navTree(ctx, page.current)}</nav>`,
    `<main id="content">${page.body}</main>`,
    page.toc && `<aside class="toc" aria-label="On this page">${page.toc}</aside>`,
    '</div>',
    `<footer class="foot">${options.footer && `<span>${escapeHtml(options.footer)}</span>`}</footer>`,
    `<script src="${root}${SEARCH_INDEX}"></script>`,
    `<script src="${root}${SITE_SCRIPT}"></script>`,
    '</body>',
    '</html>',
  ];
  return `${lines.filter(Boolean).join('\n')}\n`;
}

/** A brand's black or yellow would leave links, numbers and buttons unreadable in one of the themes. */
function accentProperties(accent: string): string {
  const { light, darkCard } = PAGE_COLORS;
  // The lightest that links of the dark theme stand on.
  const dark = mix(darkCard, accent, ACCENT_SHARE);
  return `--accent: ${accent}; --on-accent: ${inkOn(accent)}; --link-light: ${readableOn(accent, light)}; --link-dark: ${readableOn(accent, dark)};`;
}

function header(ctx: SiteContext): string {
  const logo = safeImage(ctx.options.logo);
  const plate = ctx.logoPlate ? ' class="plate"' : '';
  const brand = `${logo && `<img${plate} src="${logo}" alt="">`}<span>${escapeHtml(ctx.options.name)}</span>`;
  return `<header class="top">
<button class="menu" type="button" aria-label="Menu" aria-expanded="false">☰</button>
${link(ctx, SITE_HOME, brand, ' class="brand"')}
<div class="search" role="search">
<input type="search" placeholder="Search guides" aria-label="Search guides" autocomplete="off">
<div class="results" role="listbox" aria-label="Search results" hidden></div>
</div>
<button class="theme" type="button" aria-label="Switch light or dark">◐</button>
</header>`;
}
