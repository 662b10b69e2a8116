import { DEFAULT_ACCENT, safeAccent } from '../../colors';
import { cutText } from '../../json';
import type { SiteOptions } from '../../site/siteScope';
import { safeImage } from '../safeValues';

export const SITE_LOOK = 'dovra-look.json';

const BUILT_IN_ICON = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><rect width="64" height="64" rx="14" fill="${DEFAULT_ACCENT}"/>` +
    '<path d="M18 20h28M18 32h28M18 44h16" stroke="#fff" stroke-width="6" stroke-linecap="round"/></svg>',
)}`;

const safeIcon = (source: string) =>
  /^data:image\/(?:png|jpeg|webp);/.test(source) ? safeImage(source) : '';

/** The picture on the browser's tab. */
export function siteIcon({ favicon, logo }: SiteOptions): string {
  return safeIcon(favicon) || safeIcon(logo) || BUILT_IN_ICON;
}

/** The look file, from which the hosting service styles its own pages for the site. */
export function siteManifest({ name, accent, logo, favicon }: SiteOptions): string {
  return JSON.stringify({
    v: 1,
    name: cutText(name, 80),
    accent: safeAccent(accent).toLowerCase() === DEFAULT_ACCENT ? undefined : accent,
    logo: safeImage(logo) || undefined,
    favicon: safeIcon(favicon) || undefined,
  });
}
