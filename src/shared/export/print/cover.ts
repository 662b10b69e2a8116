import type { Size } from '../../geometry';
import type { ExportDocument } from '../document';
import type { PlaceholderTable } from '../placeholderValues';
import { escapeHtml, fillPlaceholders } from '../richtext';
import { lookCss, num, safeColor, safeImage } from '../safeValues';
import type { SopInfo } from '../sop';
import type { CoverElement, DocumentTemplate } from '../template';
import { pageMm } from '../template/parts';
import { controlRows, keyValueTable } from './sopTables';
import { templateText } from './templateText';
import { fittingLook } from './textHeight';

interface CoverInput {
  values: PlaceholderTable;
  sop: SopInfo;
}

const TOP_TO_BOTTOM = { top: 'flex-start', middle: 'center', bottom: 'flex-end' };

/** Millimetres at the sides, and above and below. */
const PLATE_PADDING = [2.5, 1.5] as const;

/** `page` is what the element's box is a part of. */
export function coverElementHtml(element: CoverElement, page: Size, { values, sop }: CoverInput): string {
  const block = (kind: string, css: string, content = '') =>
    `<div class="el el-${kind}" style="${boxCss(element)}; ${css}">${content}</div>`;

  switch (element.kind) {
    case 'text': {
      const { text, align, valign, background, lineHeight } = element;
      const [across, down] = background ? PLATE_PADDING : [0, 0];
      const look = fittingLook(element, fillPlaceholders(text, values), {
        width: (page.width * element.w) / 100 - 2 * across,
        height: (page.height * element.h) / 100 - 2 * down,
      });
      const plate = background
        ? `; background: ${safeColor(background)}; padding: ${down}mm ${across}mm`
        : '';
      return block(
        'text',
        `justify-content: ${TOP_TO_BOTTOM[valign]}; text-align: ${align}; ${lookCss(look)}; ` +
          `line-height: ${num(lineHeight, 0.8, 3)}${plate}`,
        `<div>${templateText(text, values)}</div>`,
      );
    }
    case 'image': {
      const src = safeImage(element.src);
      if (!src) return '';
      const css =
        `${boxCss(element)}; object-fit: ${element.fit === 'cover' ? 'cover' : 'contain'}; ` +
        `border-radius: ${num(element.radius, 0, 100)}mm`;
      return `<img class="el el-image" style="${css}" src="${src}" alt="">`;
    }
    case 'shape': {
      const { shape, fill, stroke, strokeWidth, radius, opacity } = element;
      const outline =
        stroke && strokeWidth > 0 ? `; border: ${num(strokeWidth, 0, 20)}pt solid ${safeColor(stroke)}` : '';
      return block(
        'shape',
        `background: ${safeColor(fill)}; opacity: ${num(opacity, 0, 1)}; ` +
          `border-radius: ${shape === 'ellipse' ? '50%' : `${num(radius, 0, 100)}mm`}${outline}`,
      );
    }
    case 'line': {
      const { stroke, strokeWidth, dashed } = element;
      const width = num(strokeWidth, 0.25, 20);
      return block(
        'line',
        `height: 0; border-top: ${width}pt ${dashed ? 'dashed' : 'solid'} ${safeColor(stroke, '#0f172a')}`,
      );
    }
    case 'table': {
      const accent = safeColor(element.accent, '#f1f5f9');
      return block(
        'table',
        `--label: ${accent}; ${lookCss(element.look)}`,
        keyValueTable('ctl', controlRows(sop)),
      );
    }
  }
}

export function boxCss({ x, y, w, h }: CoverElement): string {
  return (
    `left: ${num(x, -50, 150)}%; top: ${num(y, -50, 150)}%; ` +
    `width: ${num(w, 0, 200)}%; height: ${num(h, 0, 200)}%`
  );
}

export const COVER_CSS = `
.vl-cover { position: relative; overflow: hidden; box-sizing: border-box; }
.vl-cover .el {
  position: absolute; box-sizing: border-box; margin: 0; white-space: normal; overflow-wrap: anywhere;
}
.vl-cover .el-text { display: flex; flex-direction: column; }
.vl-cover :is(.el-text > div, th, td) { unicode-bidi: plaintext; }
.vl-cover .el-image { display: block; }
.vl-cover .ctl { width: 100%; border-collapse: collapse; font: inherit; color: inherit; }
.vl-cover .ctl th, .vl-cover .ctl td {
  border: 0.75pt solid #94a3b8; padding: 1.6mm 2.4mm; text-align: left; vertical-align: top; font-weight: inherit;
}
.vl-cover .ctl th { width: 38%; font-weight: 600; background: var(--label); }
`;

/** A cover as high as the paper would spill onto a second page. */
const SHORT_MM = 0.6;

/** The cover as a page of its own. */
export function renderCoverHtml(
  design: DocumentTemplate,
  { doc, ...input }: CoverInput & { doc: ExportDocument },
): string {
  const page = pageMm(design.page);
  const elements = design.cover.elements.map((element) => coverElementHtml(element, page, input));
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<title>${escapeHtml(doc.title)}</title>
<style>
@page { size: ${page.width}mm ${page.height}mm; margin: 0; }
html { background: ${safeColor(design.cover.background)}; }
html, body { margin: 0; padding: 0; print-color-adjust: exact; -webkit-print-color-adjust: exact; }
${COVER_CSS}
.vl-cover { width: ${page.width}mm; height: ${(page.height - SHORT_MM).toFixed(1)}mm; }
</style>
</head>
<body>
<div class="vl-cover">
${elements.join('\n')}
</div>
</body>
</html>
`;
}
