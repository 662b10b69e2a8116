import { type ApprovalState, approvalState } from '@shared/approval/state';
import { activeBrand } from '@shared/brand';
import { brandTemplate } from '@shared/brand/brandTemplate';
import { draftMark } from '@shared/export/draftMark';
import type { DocumentTemplate } from '@shared/export/template';
import { BUILT_IN_TEMPLATES, DEFAULT_TEMPLATE_ID } from '@shared/export/template/builtInTemplates';
import type { Guide } from '@shared/records';
import type { AppSettings } from '@shared/settings';

const FINAL: ApprovalState[] = ['none', 'approved'];

/** The design that lays out a guide's pages: in the brand, and marked while the guide is not approved. */
export async function exportDesign(
  id: string,
  guide: Guide,
  settings: AppSettings,
  given?: DocumentTemplate,
): Promise<DocumentTemplate> {
  const design = brandTemplate(await resolveTemplate(id, given), activeBrand(settings.brand));
  return draftMark(design, settings.export.draftWatermark && !FINAL.includes(approvalState(guide)));
}

/** A design that was deleted since gives way to the default one. */
async function resolveTemplate(id: string, given?: DocumentTemplate): Promise<DocumentTemplate> {
  const builtIn = (wanted: string) => BUILT_IN_TEMPLATES.find((design) => design.id === wanted);
  const found = given ?? builtIn(id) ?? (await api.designs.list()).find((design) => design.id === id);
  return found ?? builtIn(DEFAULT_TEMPLATE_ID)!;
}
