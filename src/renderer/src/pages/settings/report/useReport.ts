import type { Diagnostics } from '@shared/support';
import { supportSubmissionEnabled } from '@shared/support';
import { useEffect, useState } from 'react';
import { errorMessage } from '@/lib/errorMessage';
import { prepareImage } from '@/lib/prepareImage';
import { recentReportErrors } from '@/lib/reportErrors';
import { emptyDraft, type ReportDraft, useReportDraft } from '@/stores/reportDraft';
import { attachImages } from './attachImages';
import { buildReport } from './buildReport';

/** How the last actions ended. */
interface Notices {
  failure?: string;
  /** The saved file's path. */
  saved?: string | null;
  /** The reference of the sent report. */
  sent?: string;
}

/** Everything the report page knows and does. The draft stays when the page goes. */
export function useReport() {
  const draft = useReportDraft();
  const [diagnostics, setDiagnostics] = useState<Diagnostics | null>(null);
  const [diagnosticsFailure, setDiagnosticsFailure] = useState('');
  const [errors, setErrors] = useState(recentReportErrors);
  const [reviewed, setReviewed] = useState(false);
  const [busy, setBusy] = useState(false);
  const [notices, setNotices] = useState<Notices>({});

  const report = buildReport(draft, diagnostics, errors);
  const images = draft.images.map(({ bytes }) => ({ bytes }));

  const refresh = () => {
    setReviewed(false);
    setDiagnosticsFailure('');
    setErrors(recentReportErrors());
    api.app.diagnostics().then(setDiagnostics, (error) => setDiagnosticsFailure(errorMessage(error)));
  };
  useEffect(refresh, []);

  const edit = (change: Partial<ReportDraft>) => {
    useReportDraft.setState(change);
    setNotices(({ failure }) => ({ failure }));
    // A changed report must be looked at again before it is sent.
    setReviewed(false);
  };

  const act = async (action: () => Promise<Notices | undefined>) => {
    setBusy(true);
    setNotices(({ sent }) => ({ sent }));
    try {
      const outcome = await action();
      setNotices((now) => ({ ...now, ...outcome }));
    } catch (error) {
      setNotices((now) => ({ ...now, failure: errorMessage(error) }));
    }
    setBusy(false);
  };

  return {
    draft,
    report,
    errorCount: errors.length,
    diagnosticsFailure,
    reviewed,
    setReviewed,
    busy,
    notices,
    complete: Boolean(report.title && report.description),
    refresh,
    edit,
    attach: (files: File[]) =>
      act(async () => {
        edit({ images: await attachImages(draft.images, files, prepareImage) });
        return undefined;
      }),
    save: () => act(async () => ({ saved: await api.app.saveReport(report, images) })),
    send: () =>
      act(async () => {
        if (!supportSubmissionEnabled() || !reviewed)
          throw new Error('Review the report before submitting it.');
        return { sent: (await api.app.sendReport(report, images)).id };
      }),
    clear: () => {
      edit(emptyDraft);
      setNotices({});
    },
  };
}

export type Report = ReturnType<typeof useReport>;
