import type { DocumentTemplate } from './template';

/** Marks the pages of an unapproved guide, unless the design has a watermark of its own. */
export function draftMark(design: DocumentTemplate, draft: boolean): DocumentTemplate {
  const { page } = design;
  if (!draft || page.watermark.text.trim()) return design;
  return { ...design, page: { ...page, watermark: { ...page.watermark, text: 'DRAFT' } } };
}
