import { DEFAULT_ACCENT, safeAccent } from '../colors';
import type { ExportOptions } from '../export/options';
import type { SiteOptions } from '../site/siteScope';

/** The person's brand, laid over exports and websites while it is enabled. */
export interface BrandKit {
  enabled: boolean;
  name: string;
  /** An image data address, or empty. */
  logo: string;
  color: string;
  font: string;
  /** Empty means the text font. */
  headingFont: string;
}

export const defaultBrand: BrandKit = {
  enabled: false,
  name: '',
  logo: '',
  color: DEFAULT_ACCENT,
  font: 'Segoe UI',
  headingFont: '',
};

/** The kit to apply, or null while it is off. */
export function activeBrand(kit: BrandKit | null | undefined): BrandKit | null {
  if (!kit?.enabled) return null;
  return { ...kit, color: safeAccent(kit.color), font: kit.font.trim() || defaultBrand.font };
}

export function brandOptions(options: ExportOptions, kit: BrandKit | null): ExportOptions {
  if (!kit) return options;
  const { cover } = options;
  return {
    ...options,
    accent: kit.color,
    font: kit.font,
    cover: { ...cover, logo: cover.logo || kit.logo, author: cover.author || kit.name },
  };
}

export function brandSite(options: SiteOptions, kit: BrandKit | null): SiteOptions {
  if (!kit) return options;
  return { ...options, accent: kit.color, font: kit.font, logo: options.logo || kit.logo };
}

/** The CSS font list of a font name, for web pages and canvases. */
export function fontStack(font: string): string {
  const name = font.replace(/['";{}<>]/g, '').trim();
  const standard = "'Segoe UI', system-ui, -apple-system, sans-serif";
  return name && name !== 'Segoe UI' ? `'${name}', ${standard}` : standard;
}
