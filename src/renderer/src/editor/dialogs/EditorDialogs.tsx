import type { Guide } from '@shared/records';
import { CaptureSetupDialog } from '@/components/captureSetup/CaptureSetupDialog';
import { attempt } from '@/lib/actions';
import { lazyNamed } from '@/lib/lazyNamed';
import type { EditorDialog } from '../editorDialog';
import { useEditor } from '../store';
import { GuideSettingsDialog } from './GuideSettingsDialog';
import { ImportStepsDialog } from './ImportStepsDialog';
import { SharedPicker } from './SharedPicker';
import { TrashPanel } from './TrashPanel';

const ExportDialog = lazyNamed(() => import('@/export/ExportDialog'), 'ExportDialog');
const StepWriterDialog = lazyNamed(() => import('@/ai/stepWriter/StepWriterDialog'), 'StepWriterDialog');
const SummaryDialog = lazyNamed(() => import('@/ai/SummaryDialog'), 'SummaryDialog');
const TranslateDialog = lazyNamed(() => import('@/ai/TranslateDialog'), 'TranslateDialog');
const ApprovalDialog = lazyNamed(() => import('../approval/ApprovalDialog'), 'ApprovalDialog');
const HealthPanel = lazyNamed(() => import('../health/HealthPanel'), 'HealthPanel');
const HistoryPanel = lazyNamed(() => import('../history/HistoryPanel'), 'HistoryPanel');
const RefreshReview = lazyNamed(() => import('../refresh/RefreshReview'), 'RefreshReview');

interface EditorDialogsProps {
  dialog: EditorDialog;
  guide: Guide;
  /** Opens another dialog in its place. */
  openDialog: (dialog: EditorDialog) => void;
  onClose: () => void;
}

/** The open dialog of the editor page. */
export function EditorDialogs({ dialog, guide, openDialog, onClose }: EditorDialogsProps) {
  if (typeof dialog === 'object') {
    if ('write' in dialog) {
      const { write, titlesOf } = dialog;
      return <StepWriterDialog guide={guide} stepIds={write} titlesOf={titlesOf} onClose={onClose} />;
    }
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
    case 'approval':
      return <ApprovalDialog guide={guide} onClose={onClose} />;
    case 'health':
      return (
        <HealthPanel
          guide={guide}
          onClose={onClose}
          onWriteSteps={(write, titlesOf) => openDialog({ write, titlesOf })}
          onWriteIntro={() => openDialog('ai-summary')}
        />
      );
    case 'history':
      return <HistoryPanel guideId={guide.id} onClose={onClose} />;
    case 'refresh-review':
      return (
        <RefreshReview
          guideId={guide.id}
          steps={useEditor.getState().steps}
          onClose={(count) => {
            onClose();
            if (count > 0) void attempt(useEditor.getState().reload);
          }}
        />
      );
    case 'ai-steps':
      return <StepWriterDialog guide={guide} stepIds={useEditor.getState().selected} onClose={onClose} />;
    case 'ai-improve':
      return <StepWriterDialog key="improve" guide={guide} stepIds={[]} mode="improve" onClose={onClose} />;
    case 'ai-summary':
      return <SummaryDialog guide={guide} onClose={onClose} />;
    case 'ai-translate':
      return <TranslateDialog guideId={guide.id} onClose={onClose} />;
    case 'export':
      return <ExportDialog guideId={guide.id} title={guide.title} onClose={onClose} />;
  }
}
