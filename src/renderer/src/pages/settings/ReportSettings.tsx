import { REPORT_INTAKE, supportSubmissionEnabled } from '@shared/support';
import { Button } from '@/components/ui/Button';
import { Checkbox } from '@/components/ui/Checkbox';
import { tooltip } from '@/components/ui/tooltip';
import { useWindowEvent } from '@/lib/useWindowEvent';
import { Card, PageHeader } from './layout';
import { ReportDetails } from './report/ReportDetails';
import { ReportImages } from './report/ReportImages';
import { ReportNotices } from './report/ReportNotices';
import { ReportTexts } from './report/ReportTexts';
import { useReport } from './report/useReport';
import './report/report.css';

const online = supportSubmissionEnabled();

export function ReportSettings() {
  const report = useReport();
  const { busy, complete, reviewed } = report;

  useWindowEvent('paste', (event) => {
    const images = [...(event.clipboardData?.files ?? [])].filter(({ type }) => type.startsWith('image/'));
    if (!images.length) return;
    event.preventDefault();
    if (!busy) void report.attach(images);
  });

  return (
    <>
      <PageHeader
        title="Submit error report"
        description="Describe a problem and attach screenshots or photos to help us troubleshoot it."
      />
      <p className="report-intake">
        {online
          ? `Reports are sent to ${REPORT_INTAKE}. Review the data and images before submitting.`
          : 'Online submission is not configured yet. Save a report ZIP to share manually. Nothing is uploaded.'}
      </p>
      <fieldset disabled={busy} className="report-form">
        <Card label="Description">
          <div className="report-part">
            <ReportTexts {...report} />
          </div>
        </Card>
        <Card label="Pictures">
          <div className="report-part">
            <ReportImages {...report} />
          </div>
        </Card>
        <Card label="Details">
          <div className="report-part">
            <ReportDetails {...report} />
          </div>
        </Card>
        {online && (
          <Checkbox checked={reviewed} onChange={report.setReviewed}>
            I reviewed the report data and images and want to send them.
          </Checkbox>
        )}
        <div className="report-actions">
          <Button variant="primary" disabled={!complete} onClick={report.save}>
            Save report ZIP
          </Button>
          <Button
            disabled={!online || !reviewed || !complete}
            onClick={report.send}
            {...(!online && tooltip('A real reporting endpoint needs to be configured first'))}
          >
            Submit error report
          </Button>
          <Button variant="ghost" onClick={report.clear}>
            Clear form
          </Button>
        </div>
      </fieldset>
      <ReportNotices {...report} />
      <p className="settings-note">
        This draft stays available while the app is open, including when switching Settings pages. Save the
        ZIP before closing the app.
      </p>
    </>
  );
}
