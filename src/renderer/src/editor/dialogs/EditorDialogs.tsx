import type { Guide } from '@shared/records';
import { lazy, Suspense } from 'react';
import { CaptureSetupDialog } from '@/components/captureSetup/CaptureSetupDialog';
import type { EditorDialog } from '../editorDialog';
import { GuideSettingsDialog } from './GuideSettingsDialog';
import { ImportStepsDialog } from './ImportStepsDialog';
import { SharedPicker } from './SharedPicker';
import { TrashPanel } from './TrashPanel';

const ExportDialog = lazy(async () => ({ default: (await import('@/export/ExportDialog')).ExportDialog }));

interface EditorDialogsProps {
  dialog: EditorDialog;
  guide: Guide;
  onClose: () => void;
}

/** The open dialog of the editor page. */
export function EditorDialogs({ dialog, guide, onClose }: EditorDialogsProps) {
  if (typeof dialog === 'object') {
    if ('import' in dialog) return <ImportStepsDialog at={dialog.import} onClose={onClose} />;
    return <SharedPicker at={dialog.shared} onClose={onClose} />;
  }
  switch (dialog) {
    case 'capture':
      return <CaptureSetupDialog guideId={guide.id} onClose={onClose} />;
    case 'settings':
      return <GuideSettingsDialog guide={guide} onClose={onClose} />;
    case 'trash':
      return <TrashPanel onClose={onClose} />;
    case 'export':
      return (
        <Suspense>
          <ExportDialog guideId={guide.id} title={guide.title} onClose={onClose} />
        </Suspense>
      );
  }
}
