import type { ExportFormat, ExportOptions } from '@shared/export/options';
import { renderHtml } from '@shared/export/web/page';
import type { ExportBuild } from '../pipeline';

type PreviewContent =
  | { kind: 'images' }
  | { kind: 'text'; text: string }
  /** Only pages that people will run too may run their scripts. */
  | { kind: 'page'; html: string; scripts: boolean };

/** How a build that is not printed is shown; `reading` shows Markdown as its readers see it. */
export function previewContent(
  build: ExportBuild,
  format: ExportFormat,
  options: ExportOptions,
  reading: boolean,
): PreviewContent {
  const { doc, imageSrc, main, files } = build;
  if (format === 'markdown' && reading) {
    const plain = { ...options, coverPage: false };
    return {
      kind: 'page',
      html: renderHtml({ doc, options: plain, mode: 'html', imageSrc }),
      scripts: false,
    };
  }
  if (format === 'images' || format === 'video' || format === 'gif') return { kind: 'images' };
  const text = String(files.find(({ path }) => path === main)?.data ?? '');
  if (format === 'html' || format === 'demo') return { kind: 'page', html: text, scripts: true };
  return { kind: 'text', text: format === 'markdown' ? withPictureNames(text, build) : text };
}

/** Pictures inside the file would drown its text. */
function withPictureNames(text: string, { doc, imageSrc }: ExportBuild): string {
  return doc.steps.reduce(
    (shown, { image }) => (image ? shown.replaceAll(imageSrc(image), image.name) : shown),
    text,
  );
}
