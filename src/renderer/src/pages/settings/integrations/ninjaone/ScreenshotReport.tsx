import { ChevronDown, ChevronRight, Copy } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { inputClass } from '@/components/ui/inputClass';
import { Spinner } from '@/components/ui/Spinner';
import { LinkButton } from '@/components/ui/TextLink';
import { Toggle } from '@/components/ui/Toggle';
import { errorMessage } from '@/lib/errorMessage';
import { copyText } from './copyText';

export function ScreenshotReport({ disabled }: { disabled: boolean }) {
  const [open, setOpen] = useState(false);
  const [articleName, setArticleName] = useState('');
  const [keep, setKeep] = useState(true);
  const [busy, setBusy] = useState(false);
  const [report, setReport] = useState('');

  async function make(): Promise<void> {
    setBusy(true);
    setReport('');
    const failed = (error: unknown) => `The report couldn’t be made: ${errorMessage(error)}`;
    setReport(await api.ninjaone.diagnose({ articleName, keep }).catch(failed));
    setBusy(false);
  }

  return (
    <div className="integration-opened">
      <LinkButton aria-expanded={open} onClick={() => setOpen(!open)}>
        {open ? <ChevronDown aria-hidden="true" size={14} /> : <ChevronRight aria-hidden="true" size={14} />}
        Screenshots broken in NinjaOne? Make a report
      </LinkButton>
      {open && (
        <div className="pick-box">
          <p className="integration-hint">
            This shows how your NinjaOne stores pictures, so Dovra can match it. It contains no keys or
            private links.
          </p>
          <p>
            <b>1. Optional but very helpful:</b> in NinjaOne, make an article, paste any picture into it, save
            it, and type its name here.
          </p>
          <input
            type="text"
            aria-label="Name of an article made in NinjaOne"
            className={inputClass}
            placeholder="e.g. Picture test"
            value={articleName}
            onChange={({ target }) => setArticleName(target.value)}
          />
          <div className="integration-line">
            <Toggle label="Keep Dovra’s test article" checked={keep} onChange={setKeep} />
            2. Keep Dovra’s test article in NinjaOne so you can check whether its picture shows
          </div>
          <div className="integration-line">
            <Button variant="primary" disabled={busy || disabled} onClick={make}>
              {busy && <Spinner />}
              Make report
            </Button>
            {report && (
              <Button onClick={() => copyText(report, 'Report copied. Paste it to Claude.')}>
                <Copy aria-hidden="true" />
                Copy details
              </Button>
            )}
          </div>
          {report && (
            <textarea
              readOnly
              aria-label="Screenshot report"
              rows={10}
              className={`${inputClass} ninja-report`}
              value={report}
            />
          )}
        </div>
      )}
    </div>
  );
}
