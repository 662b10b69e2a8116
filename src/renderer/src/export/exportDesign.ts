import { type ApprovalState, approvalState } from '@shared/approval/state';
import { activeBrand } from '@shared/brand';
import { brandTemplate } from '@shared/brand/brandTemplate';
import { draftMark } from '@shared/export/draftMark';
import type { ExportOptions } from '@shared/export/options';
import type { PlaceholderTable } from '@shared/export/placeholderValues';
import { fillPlaceholders } from '@shared/export/richtext';
import type { DocumentTemplate } from '@shared/export/template';
import { BUILT_IN_TEMPLATES, DEFAULT_TEMPLATE_ID } from '@shared/export/template/builtInTemplates';
import { isLegible } from '@shared/export/watermarkLabel';
import type { Guide } from '@shared/records';
import type { AppSettings } from '@shared/settings';

const FINAL: ApprovalState[] = ['none', 'approved'];

/** The design that lays out a guide's pages: in the brand, and marked while the guide is not approved. */
export async function exportDesign(
  { templateId, format }: ExportOptions,
  guide: Guide,
  settings: AppSettings,
  values: PlaceholderTable,
  given?: DocumentTemplate,
): Promise<DocumentTemplate> {
  const design = brandTemplate(await resolveTemplate(templateId, given), activeBrand(settings.brand));
  const draft = settings.export.draftWatermark && !FINAL.includes(approvalState(guide));
  return draftMark(design, draft, (watermark) => {
    const text = fillPlaceholders(watermark, values);
    return format === 'pdf' ? isLegible(text) : text.trim() !== '';
  });
}

/** A design that was deleted since gives way to the default one. */
async function resolveTemplate(id: string, given?: DocumentTemplate): Promise<DocumentTemplate> {
  const builtIn = (wanted: string) => BUILT_IN_TEMPLATES.find((design) => design.id === wanted);
  const found = given ?? builtIn(id) ?? (await api.designs.list()).find((design) => design.id === id);
  return found ?? builtIn(DEFAULT_TEMPLATE_ID)!;
}
