import type { Diagnostics, ProblemReport, RecentError } from '@shared/support';
import type { ReportDraft } from '@/stores/reportDraft';

/** What would be sent now. */
export function buildReport(
  draft: ReportDraft,
  diagnostics: Diagnostics | null,
  errors: RecentError[],
): ProblemReport {
  return {
    title: draft.title.trim(),
    description: draft.description.trim(),
    steps: draft.steps.trim(),
    expected: draft.expected.trim(),
    category: draft.category,
    frequency: draft.frequency,
    contact: draft.contact.trim(),
    createdAt: new Date().toISOString(),
    diagnostics: draft.diagnostics ? diagnostics : null,
    errors: draft.errors ? errors : [],
  };
}
