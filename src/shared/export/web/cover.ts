import { inkOn } from '../../colors';
import type { ExportDocument } from '../document';
import type { CoverOptions } from '../options';
import type { PlaceholderTable } from '../placeholderValues';
import { escapeHtml, fillPlaceholders } from '../richtext';
import { safeImage } from '../safeValues';
import { stepCountText } from '../stepTexts';

/** What stands on the title page of a guide. Plain texts, empty where there is nothing to say. */
export interface CoverContent {
  layout: CoverOptions['layout'];
  title: string;
  subtitle: string;
  meta: string;
  author: string;
  /** An image data address. */
  logo: string;
}

export function coverContent(
  doc: ExportDocument,
  cover: CoverOptions,
  values: PlaceholderTable,
): CoverContent {
  const fill = (text: string) => fillPlaceholders(text, values).trim();
  const facts = [cover.showDate && doc.date, cover.showStepCount && stepCountText(doc)];
  return {
    layout: cover.layout,
    title: doc.title,
    subtitle: fill(cover.subtitle),
    meta: facts.filter(Boolean).join(' · '),
    author: fill(cover.author),
    logo: safeImage(cover.logo),
  };
}

export function coverHtml(content: CoverContent, intro: string): string {
  const line = (name: 'subtitle' | 'meta' | 'author') =>
    content[name] && `<p class="${name}">${escapeHtml(content[name])}</p>`;
  const logo = content.logo && `<img class="logo" src="${content.logo}" alt="">`;
  const title = `<h1>${escapeHtml(content.title)}</h1>`;
  const parts =
    content.layout === 'banner'
      ? `<div class="band">${title}${line('subtitle')}${line('meta')}</div>` +
        `<div class="rest">${logo}${line('author')}${intro}</div>`
      : logo + title + line('subtitle') + line('meta') + line('author') + intro;
  return `<header class="cover cover-${content.layout}">${parts}</header>`;
}

/** `print` fills the first page with the cover. */
export function coverCss(accent: string, print: boolean): string {
  const ink = inkOn(accent);
  const [band, rest] = print ? ['70mm 18mm 18mm', '10mm 18mm'] : ['56px 40px 40px', '20px 40px'];
  return `
.cover {
  display: flex; flex-direction: column; justify-content: center; gap: 6px;
  margin-bottom: 32px; ${print ? 'min-height: 92vh; break-after: page;' : ''}
}
.cover h1 { font-size: 40px; line-height: 1.2; margin: 0; }
.cover :is(.subtitle, .meta, .author) { margin: 0; }
.cover .subtitle { font-size: 19px; color: var(--muted); }
.cover .author { font-size: 15px; margin-top: 14px; }
.cover .logo { display: block; max-width: 220px; max-height: 90px; object-fit: contain; margin-bottom: 22px; }
.cover-classic { border-inline-start: 6px solid var(--accent); padding-inline-start: 28px; }
.cover-classic .logo { align-self: flex-start; }
.cover-centered { align-items: center; text-align: center; }
.cover-centered .logo { margin-bottom: 30px; }
.cover-banner { justify-content: flex-start; padding: 0; gap: 0; }
.cover-banner .band {
  display: flex; flex-direction: column; gap: 6px; padding: ${band}; color: ${ink};
  background: var(--accent); ${print ? 'margin-top: -2px;' : 'border-radius: 14px;'}
}
.cover-banner .band .subtitle { color: inherit; opacity: 0.85; }
.cover-banner .band .meta { color: inherit; opacity: 0.75; }
.cover-banner .rest { padding: ${rest}; }
.cover-banner .rest:empty { display: none; }`;
}
