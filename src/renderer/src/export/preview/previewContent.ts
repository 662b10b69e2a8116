import type { ExportFormat, ExportOptions } from '@shared/export/options';
import { renderHtml } from '@shared/export/web/page';
import type { ExportBuild } from '../pipeline';

type PreviewContent =
  | { kind: 'images' }
  | { kind: 'text'; text: string }
  /** Only pages that people will run too may run their scripts. */
  | { kind: 'page'; html: string | Uint8Array; scripts: boolean };

/** How a build that is not printed is shown; `reading` shows Markdown as its readers see it. */
export function previewContent(
  build: ExportBuild,
  format: ExportFormat,
  options: ExportOptions,
  reading: boolean,
): PreviewContent {
  const { doc, embedPictures, main, files } = build;
  if (format === 'markdown' && reading) {
    const plain = { ...options, coverPage: false };
    return {
      kind: 'page',
      html: embedPictures((imageSrc) => renderHtml({ doc, options: plain, mode: 'html', imageSrc })),
      scripts: false,
    };
  }
  if (format === 'images' || format === 'video' || format === 'gif') return { kind: 'images' };
  const data = files.find(({ path }) => path === main)?.data ?? '';
  if (format === 'html' || format === 'demo') return { kind: 'page', html: data, scripts: true };
  const text = String(data);
  if (format === 'pptx') return { kind: 'page', html: asSheet(text, build), scripts: false };
  return { kind: 'text', text };
}

const SHEET =
  '<style>html { background: #e2e8f0; } body { box-sizing: border-box; width: 210mm; margin: 16px auto; ' +
  'padding: 16mm 15mm; background: #fff; box-shadow: 0 2px 12px rgb(15 23 42 / 0.15); }</style>';

/** A print page as a sheet of paper. The frame can load no files, so the pictures go inside. */
function asSheet(html: string, { doc, embedPictures }: ExportBuild): Uint8Array {
  return embedPictures((imageSrc) =>
    doc.steps.reduce(
      (page, { image }) => (image ? page.replace(`src="${image.name}"`, `src="${imageSrc(image)}"`) : page),
      html.replace('</head>', `${SHEET}</head>`),
    ),
  );
}
