import type { ExportOptions } from '@shared/export/options';
import type { PublishTarget } from '@shared/publish';
import type { Guide } from '@shared/records';
import { CircleCheck } from 'lucide-react';
import { type ReactNode, type RefObject, useEffect, useRef } from 'react';
import { Button } from '@/components/ui/Button';
import { Notice } from '@/components/ui/Notice';
import { Spinner } from '@/components/ui/Spinner';
import { WebLink } from '@/components/ui/TextLink';
import { Note } from '../options/rows';
import { PublishFields } from './PublishFields';
import { type PublishForm, usePublishForm } from './usePublishForm';
import { usePublishStatus } from './usePublishStatus';
import './publishDialog.css';

export type PublishPreview = Pick<PublishForm, 'upload' | 'numbering' | 'intro' | 'title' | 'articleStyle'>;

interface PublishDialogProps {
  guide: Guide;
  initialTarget: PublishTarget;
  /** They shape a PDF or Word file for NinjaOne. */
  exportOptions: ExportOptions;
  /** Hands in the guide anew, with its latest records. Never fails. */
  reloadGuide: () => Promise<void>;
  onBusyChange: (busy: boolean) => void;
  /** Cancels the publication that runs. */
  running: RefObject<AbortController | null>;
  onPreviewChange: (preview: PublishPreview) => void;
  onClose: () => void;
}

function PublishFrame({ children }: { children: ReactNode }) {
  return (
    <section aria-label="Publish settings" className="publish-dialog">
      {children}
    </section>
  );
}

/** The section of the export dialog that publishes one guide to one target. */
export function PublishDialog(props: PublishDialogProps) {
  const { guide, initialTarget, exportOptions, reloadGuide, onBusyChange, onPreviewChange, onClose } = props;
  const { status, target, error, checking, check } = usePublishStatus(guide, initialTarget);
  const form = usePublishForm(guide, target, reloadGuide, props.running);
  const { upload, numbering, intro, title, articleStyle, replacement, done, failure } = form;
  const busy = form.busy !== null;
  const ready = target !== null && status?.ready[target] === true;

  useEffect(() => onBusyChange(busy), [busy]);
  useEffect(() => {
    if (target) onPreviewChange({ upload, numbering, intro, title, articleStyle });
  }, [target, upload, numbering, intro, title, articleStyle]);

  // The notice of the outcome may lie outside the visible part of the column.
  const outcome = useRef<HTMLDivElement>(null);
  useEffect(() => void outcome.current?.scrollIntoView({ block: 'center' }), [failure, done]);

  if (!status)
    return (
      <PublishFrame>
        {error ? (
          <Notice tone="error" role="alert">
            Could not check integrations: {error}
          </Notice>
        ) : (
          <Spinner />
        )}
        <Button disabled={checking} onClick={check}>
          Retry connection check
        </Button>
      </PublishFrame>
    );

  const blocked = !ready || form.browsing || (replacement !== null && (!form.confirmed || done !== null));
  const action = form.effectiveMode === 'update' ? 'Update page' : 'Publish';
  return (
    <PublishFrame>
      <fieldset disabled={busy}>
        {failure && (
          <div ref={outcome}>
            <Notice tone="error" role="alert">
              {failure}
            </Notice>
          </div>
        )}
        {target && !ready && (
          <Notice tone="warning" role="alert">
            This integration is no longer connected. Reconnect in Settings → Integrations, then check the
            connection here.
          </Notice>
        )}
        {!target && <Note>No connected integrations are available.</Note>}
        {ready && <PublishFields guideId={guide.id} target={target} form={form} />}
        {done && (
          <div ref={outcome}>
            <Notice tone="success" role="status" icon={<CircleCheck aria-hidden="true" />}>
              {done.updated ? 'Updated.' : 'Published.'}{' '}
              {done.url && (
                <WebLink href={done.url}>{target === 'ninjaone' ? 'Open NinjaOne' : 'Open page'}</WebLink>
              )}
            </Notice>
          </div>
        )}
        {done?.warning && (
          <Notice tone="warning" role="alert">
            {done.warning}
          </Notice>
        )}
        <footer className="publish-footer">
          {busy && (
            <p role="status">
              <Spinner size={14} />
              {form.busy}
            </p>
          )}
          <Button onClick={onClose}>Back to download</Button>
          <Button
            variant="primary"
            disabled={blocked}
            // The second click of a double click may come after a quick publication has ended.
            onClick={({ detail }) => detail < 2 && form.publish(exportOptions)}
          >
            {replacement ? 'Replace document' : action}
          </Button>
        </footer>
      </fieldset>
    </PublishFrame>
  );
}
