import type { DocumentTemplate } from './template';

/** Marks the pages of an unapproved guide, unless they show a watermark of the design's own. */
export function draftMark(
  design: DocumentTemplate,
  draft: boolean,
  shows: (watermark: string) => boolean,
): DocumentTemplate {
  const { page } = design;
  if (!draft || shows(page.watermark.text)) return design;
  return { ...design, page: { ...page, watermark: { ...page.watermark, text: 'DRAFT' } } };
}
