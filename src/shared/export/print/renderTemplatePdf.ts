import type { PdfDecoration, PdfSettings } from '../pdfSettings';
import { fillPlaceholders } from '../richtext';
import { safeColor } from '../safeValues';
import type { DocumentTemplate } from '../template';
import { pageMm } from '../template/parts';
import { bandOffset, bandTemplate, bandUsed, effectiveMargins } from './bands';
import { type PrintInput, renderTemplateBody } from './body';
import { renderCoverHtml } from './cover';

interface PrintPages {
  body: string;
  /** Null when the design has no cover. */
  cover: string | null;
  settings: PdfSettings;
}

/** Everything the core needs to print a guide in a page design. */
export function renderTemplatePdf(input: PrintInput): PrintPages {
  const { template, values } = input;
  const { header, footer } = template;
  const paper = pageMm(template.page);
  const margins = effectiveMargins(template);
  const offset = bandOffset(template);
  const { html, contents } = renderTemplateBody(input);
  const decoration = decorationOf(template, (text) => fillPlaceholders(text, values));
  return {
    body: html,
    cover: template.cover.enabled ? renderCoverHtml(template, input) : null,
    settings: {
      pageSize: { width: inches(paper.width), height: inches(paper.height) },
      landscape: false,
      header: bandTemplate(header, 'header', margins, offset, values),
      footer: bandTemplate(footer, 'footer', margins, offset, values),
      displayHeaderFooter: bandUsed(header) || bandUsed(footer),
      margins: {
        top: inches(margins.top),
        bottom: inches(margins.bottom),
        left: inches(margins.left),
        right: inches(margins.right),
      },
      ...(decoration && { decoration }),
      ...(contents.length > 0 && {
        tocTitles: contents.map((entry) => entry.heading),
        tocTargets: contents.map((entry) => entry.target),
      }),
    },
  };
}

function inches(mm: number): number {
  return Math.round((mm / 25.4) * 1000) / 1000;
}

function decorationOf(
  { page, cover }: DocumentTemplate,
  fill: (text: string) => string,
): PdfDecoration | null {
  const border = page.border.style !== 'none' && page.border.width > 0 ? page.border : null;
  const watermark = page.watermark.text.trim()
    ? { ...page.watermark, text: fill(page.watermark.text) }
    : null;
  if (!border && !watermark && !page.background) return null;
  return { background: safeColor(page.background, ''), border, watermark, onCover: cover.pageBorder };
}
