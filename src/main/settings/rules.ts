import { isAiProvider, MAX_INSTRUCTIONS } from '@shared/ai/types';
import { cloudSiteName } from '@shared/cloud';
import { safeAccent } from '@shared/colors';
import { EXPORT_FORMATS } from '@shared/export/options';
import type { Rect } from '@shared/geometry';
import { cutText, objectOrNull, oneOf, textsIn } from '@shared/json';
import { ninjaHost, normalizeNinjaArticleStyle } from '@shared/publish/ninjaone';
import type { AppSettings } from '@shared/settings';
import { normalizeSavedScopes } from '@shared/site/siteScope';

const MAX_USER_NAME = 120;
const MAX_LOGO = 3_000_000;
const LOGO = /^data:image\/(?:png|jpeg|webp);base64,/;

/** 0 and what is no number take the fallback. */
function wholeNumber(value: number, fallback: number, max: number): number {
  return Math.min(Math.max(Math.round(value) || fallback, 1), max);
}

function isPlaceholder(entry: unknown): boolean {
  const { key, value } = objectOrNull(entry) ?? {};
  return typeof key === 'string' && typeof value === 'string';
}

function isPreset(entry: unknown): boolean {
  const { id, name, options } = objectOrNull(entry) ?? {};
  const format = objectOrNull(options)?.format;
  return (
    typeof id === 'string' &&
    typeof name === 'string' &&
    EXPORT_FORMATS.some((info) => info.format === format)
  );
}

function isRegion({ x, y, width, height }: Rect): boolean {
  return [x, y, width, height].every(Number.isFinite) && width >= 1 && height >= 1;
}

/** Mends in place what a comparison of types lets through: a hand-edited file may hold anything. */
export function sanitize(settings: AppSettings): AppSettings {
  const { general, library, capture, ai, site, brand, backup, publish } = settings;

  general.theme = oneOf(general.theme, ['system', 'light', 'dark'], 'system');
  general.userName = cutText(general.userName.replace(/\s+/g, ' ').trim(), MAX_USER_NAME);

  library.sortBy = oneOf(library.sortBy, ['title', 'createdAt', 'updatedAt'], 'updatedAt');
  library.sortDir = oneOf(library.sortDir, ['asc', 'desc'], 'desc');

  if (capture.lastRegion && !isRegion(capture.lastRegion)) capture.lastRegion = null;

  settings.placeholders = settings.placeholders.filter(isPlaceholder);

  if (!isAiProvider(ai.provider)) ai.provider = 'none';
  ai.tone = oneOf(ai.tone, ['neutral', 'friendly', 'formal'], 'neutral');
  ai.instructions = cutText(ai.instructions, MAX_INSTRUCTIONS);

  for (const { format } of EXPORT_FORMATS) settings.export.last[format].format = format;
  settings.export.presets = settings.export.presets.filter(isPreset);

  backup.intervalHours = wholeNumber(backup.intervalHours, 24, 720);
  backup.keep = wholeNumber(backup.keep, 10, 100);

  site.theme = oneOf(site.theme, ['auto', 'light', 'dark'], 'auto');

  brand.color = safeAccent(brand.color);
  if (!LOGO.test(brand.logo) || brand.logo.length > MAX_LOGO) brand.logo = '';

  const { wordpress, cloud, ninjaone } = publish;
  wordpress.type = oneOf(wordpress.type, ['page', 'post'], 'page');
  wordpress.status = oneOf(wordpress.status, ['draft', 'publish'], 'draft');
  cloud.site = cloudSiteName(cloud.site) ?? '';
  cloud.scopes = normalizeSavedScopes(cloud.scopes);

  ninjaone.articleStyle = normalizeNinjaArticleStyle(ninjaone.articleStyle);
  ninjaone.host = ninjaHost(ninjaone.host) ?? '';
  ninjaone.auth = oneOf(ninjaone.auth, ['client', 'signin'], 'client');
  ninjaone.kb = oneOf(ninjaone.kb, ['global', 'organization'], 'global');
  // Not the default: an unknown format comes from a version that knew more than articles.
  ninjaone.format = oneOf(ninjaone.format, ['article', 'pdf', 'docx'], 'article');
  ninjaone.images = oneOf(ninjaone.images, ['unknown', 'kept', 'dropped'], 'unknown');
  ninjaone.clickedFolder = textsIn(ninjaone.clickedFolder);
  const { organizationId } = ninjaone;
  if (!Number.isInteger(organizationId) || organizationId < 1) ninjaone.organizationId = 0;

  return settings;
}
