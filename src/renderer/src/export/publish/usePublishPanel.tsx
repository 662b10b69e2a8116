import type { ExportOptions } from '@shared/export/options';
import type { PublishTarget } from '@shared/publish';
import type { Guide } from '@shared/records';
import { useRef, useState } from 'react';
import { toast } from '@/components/dialogs';
import { attempt } from '@/lib/actions';
import { errorMessage } from '@/lib/errorMessage';
import { lastOptions } from '../exportOptions';
import { PublishDialog, type PublishPreview } from './PublishDialog';
import { TargetButtons } from './TargetButtons';

/** The export options under which the preview shows what the panel would publish. */
function previewOptions(now: ExportOptions, { upload, numbering, intro }: PublishPreview): ExportOptions {
  const format = upload === 'article' ? 'html' : upload;
  if (now.format === format && now.numbering === numbering && now.includeIntro === intro) return now;
  const base = now.format === format ? now : lastOptions(format);
  return { ...base, format, templateId: now.templateId, numbering, includeIntro: intro };
}

/** The export dialog's "Publish to" area, and what the rest of the dialog needs to know of it. */
export function usePublishPanel(
  guideId: string,
  options: ExportOptions,
  changeOptions: (change: (now: ExportOptions) => ExportOptions) => void,
) {
  const [open, setOpen] = useState<{ target: PublishTarget; guide: Guide } | null>(null);
  const [busy, setBusy] = useState(false);
  const running = useRef<AbortController>(null);
  const [preview, setPreview] = useState<PublishPreview | null>(null);
  const target = open?.target ?? null;
  const close = () => setOpen(null);

  async function show(target: PublishTarget): Promise<void> {
    const guide = await attempt(() => api.guides.get(guideId));
    if (guide) setOpen({ target, guide });
  }

  const area = (
    <>
      <TargetButtons
        title="Publish to"
        value={target}
        onChoose={show}
        onError={(error) => toast(errorMessage(error), 'error')}
      />
      {open && (
        <PublishDialog
          key={open.target}
          guide={open.guide}
          initialTarget={open.target}
          exportOptions={options}
          reloadGuide={() => show(open.target)}
          onBusyChange={setBusy}
          running={running}
          onPreviewChange={(next) => {
            setPreview(next);
            changeOptions((now) => previewOptions(now, next));
          }}
          onClose={close}
        />
      )}
    </>
  );
  const article = target === 'ninjaone' && options.format === 'html' ? preview : null;
  return { target, busy, cancel: () => running.current?.abort(), article, area, close };
}
