import type { Report } from './useReport';

/** A failure gets no toast, and its alert lies at the end of a long form. */
const show = (notice: HTMLElement | null) => notice?.scrollIntoView({ block: 'nearest' });

/** What became of the last action. */
export function ReportNotices({ busy, notices: { failure, sent, saved } }: Pick<Report, 'busy' | 'notices'>) {
  return (
    <>
      {busy && <p role="status">Preparing report…</p>}
      {failure && (
        <p ref={show} role="alert" className="report-failure">
          {failure} Your report draft is still here.
        </p>
      )}
      {sent && (
        <p role="status" className="report-success">
          Your error report was submitted. Reference: {sent}. Keep this reference when contacting support.
        </p>
      )}
      {saved && (
        <p role="status" className="report-success">
          Report saved to {saved}. Nothing was uploaded.
        </p>
      )}
    </>
  );
}
