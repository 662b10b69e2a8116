import { RefreshCw } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { Checkbox } from '@/components/ui/Checkbox';
import type { Report } from './useReport';

/** What the application adds, for the person to choose and to look at. */
export function ReportDetails({ draft, report, errorCount, diagnosticsFailure, edit, refresh }: Report) {
  const attachments = draft.images.map(({ bytes }, place) => ({
    name: `screenshot-${place + 1}.jpg`,
    bytes: bytes.length,
  }));
  return (
    <>
      <div className="report-choices">
        <Checkbox checked={draft.diagnostics} onChange={(diagnostics) => edit({ diagnostics })}>
          Include app and system diagnostics
        </Checkbox>
        <Checkbox checked={draft.errors} onChange={(errors) => edit({ errors })}>
          Include recent errors ({errorCount})
        </Checkbox>
      </div>
      <p className="report-aside">
        Versions, build type, display sizes and recent errors only. Automatic diagnostics exclude guide
        content, account details and credential files. Error filtering is best effort; review the details
        before sharing.
      </p>
      {diagnosticsFailure && (
        <p role="alert" className="report-failure">
          Diagnostics unavailable: {diagnosticsFailure.replace(/\.$/, '')}. You can still save your
          description and images.
        </p>
      )}
      <Button className="report-refresh" onClick={refresh}>
        <RefreshCw /> Refresh diagnostics
      </Button>
      <details className="report-preview">
        <summary>Review report data</summary>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: so that the arrow keys can scroll it */}
        <section aria-label="Report data preview" tabIndex={0}>
          <pre>{JSON.stringify({ ...report, attachments }, null, 2)}</pre>
        </section>
      </details>
    </>
  );
}
