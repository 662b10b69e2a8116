import type { IPageBordersOptions, ISectionPropertiesOptions } from 'docx';
import { BAND_EDGE_MM, bandOffset, effectiveMargins } from '../print/bands';
import { num } from '../safeValues';
import type { DocumentTemplate, TemplatePage } from '../template';
import { PAPER_MM } from '../template/parts';
import { hex } from './looks';
import { tw } from './units';

type PageSetup = ISectionPropertiesOptions['page'];

export function coverPage({ page, cover }: DocumentTemplate): PageSetup {
  return {
    size: paper(page),
    margin: { top: 0, right: 0, bottom: 0, left: 0, header: 0, footer: 0 },
    borders: cover.pageBorder ? borders(page) : undefined,
  };
}

export function bodyPage(template: DocumentTemplate): PageSetup {
  const { top, right, bottom, left } = effectiveMargins(template);
  const band = tw(BAND_EDGE_MM + bandOffset(template));
  return {
    size: paper(template.page),
    margin: {
      top: tw(top),
      right: tw(right),
      bottom: tw(bottom),
      left: tw(left),
      header: band,
      footer: band,
    },
    borders: borders(template.page),
    pageNumbers: { start: 1 },
  };
}

/** The writer takes the portrait size and swaps it for landscape itself. */
function paper({ size, orientation }: TemplatePage) {
  return { width: tw(PAPER_MM[size].width), height: tw(PAPER_MM[size].height), orientation };
}

function borders({ border: { style, width, color, inset } }: TemplatePage): IPageBordersOptions | undefined {
  if (style === 'none' || width <= 0) return undefined;
  const side = {
    style: style === 'solid' ? 'single' : style,
    size: num(Math.round(width * 8), 2, 96),
    color: hex(color, '334155'),
    space: num(Math.round((inset * 72) / 25.4), 0, 31),
  } as const;
  return {
    pageBorders: { display: 'allPages', offsetFrom: 'page' },
    pageBorderTop: side,
    pageBorderRight: side,
    pageBorderBottom: side,
    pageBorderLeft: side,
  };
}
