import type { EmailReviewRequest } from '@shared/approval/requests';
import { reviewSnapshot } from '@shared/approval/reviewSnapshot';
import { defaultExportOptions } from '@shared/export/options';
import { fillSections } from '@shared/export/print/sections';
import type { Guide } from '@shared/records';
import { useSettings } from '@/stores/settings';

const MAX_SIDE = 1000;

/** Builds the review copy, with blurs drawn into its pictures, and has the core send it. */
export async function emailApproval(
  guideId: string,
  asked: Pick<EmailReviewRequest, 'reviewer' | 'note' | 'revision'>,
  resend = false,
): Promise<Guide> {
  const { connected } = await api.cloud.status();
  if (!connected) throw new Error('Sign in to Dovra Cloud in Settings before emailing a review request.');
  const [{ buildExport }, { waitForScans }] = await Promise.all([
    import('@/export/pipeline'),
    import('@/export/waitForScans'),
  ]);
  // Before the change time is read: a scan that adds a blur moves it.
  await waitForScans(guideId, {});
  const guide = await api.guides.get(guideId);
  if (!guide) throw new Error('This guide is no longer available.');
  const { settings } = useSettings.getState();
  const { doc, fill, imageSrc, warnings } = await buildExport(guideId, {
    settings,
    options: {
      ...defaultExportOptions,
      format: 'json',
      imageFormat: 'jpeg',
      jpegQuality: 0.75,
      imageMaxWidth: MAX_SIDE,
    },
    maxSide: MAX_SIDE,
  });
  if (warnings.length > 0) {
    throw new Error(`The review could not include all guide content: ${warnings.join(' ')}`);
  }
  const request: EmailReviewRequest = {
    email: true,
    ...asked,
    expectedUpdatedAt: guide.updatedAt,
    expectedContext: JSON.stringify(settings.placeholders),
    snapshot: reviewSnapshot(doc, fillSections(guide.settings.sop, fill), imageSrc),
  };
  return resend ? api.approval.resend(guideId, request) : api.approval.request(guideId, request);
}
