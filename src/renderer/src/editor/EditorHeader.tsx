import type { Guide } from '@shared/records';
import {
  ArrowLeft,
  Camera,
  Footprints,
  History,
  MousePointerClick,
  Redo2,
  RefreshCw,
  Replace,
  Settings2,
  Share,
  ShieldCheck,
  Undo2,
} from 'lucide-react';
import { AiMenu } from '@/ai/AiMenu';
import { CommitInput } from '@/components/CommitField';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { tooltip } from '@/components/ui/tooltip';
import { formatDate } from '@/lib/format';
import { goTo, routes } from '@/lib/routes';
import { useSettings } from '@/stores/settings';
import { ApprovalChip } from './approval/ApprovalChip';
import { CopyMenu } from './CopyMenu';
import { editorActions } from './commands';
import type { EditorDialog } from './editorDialog';
import { insertPoint } from './insertionPoint';
import { replaceInGuide } from './replaceInGuide';
import { startGuideMe } from './startGuideMe';
import { useEditor } from './store';
import { useSavedText } from './useSavedText';
import './editorHeader.css';

interface EditorHeaderProps {
  guide: Guide;
  openDialog: (dialog: EditorDialog) => void;
}

export function EditorHeader({ guide, openDialog }: EditorHeaderProps) {
  const { dateFormat } = useSettings((state) => state.settings.general);
  const title = useSavedText(guide, 'title');
  return (
    <header className="editor-header">
      <div className="editor-heading">
        <Button variant="ghost" className="editor-back" onClick={() => goTo(routes.library)}>
          <ArrowLeft /> Guides
        </Button>
        <h1 className="editor-title">
          <CommitInput {...title} aria-label="Guide title" data-guide-title className="quiet-field" />
        </h1>
        <ApprovalChip guide={guide} onOpen={() => openDialog('approval')} />
        <span className="editor-updated">Updated {formatDate(guide.updatedAt, dateFormat)}</span>
        <UndoRedo />
      </div>
      <div className="editor-tools">
        <AiMenu openDialog={openDialog} />
        <Button
          aria-label="Guide Me"
          className="editor-guide-me"
          {...tooltip('Walk through this guide live, in the real app')}
          onClick={() => startGuideMe('guide')}
        >
          <Footprints /> <span>Guide Me</span>
        </Button>
        <CopyMenu />
        <Button
          aria-label="Export"
          className="editor-export"
          {...tooltip('Download files or publish to a connected integration (Ctrl+E)')}
          onClick={() => openDialog('export')}
        >
          <Share /> <span>Export</span>
        </Button>
        <div className="editor-icons">
          <IconButton label="Refresh screenshots" onClick={() => startGuideMe('refresh')}>
            <RefreshCw />
          </IconButton>
          <IconButton label="Check this guide" onClick={() => openDialog('health')}>
            <ShieldCheck />
          </IconButton>
          <IconButton label="Find and replace (Ctrl+H)" onClick={replaceInGuide}>
            <Replace />
          </IconButton>
          <IconButton label="Version history" onClick={() => openDialog('history')}>
            <History />
          </IconButton>
          <IconButton label="Guide settings" onClick={() => openDialog('settings')}>
            <Settings2 />
          </IconButton>
        </div>
        <Button
          aria-label="Screenshot"
          className="editor-screenshot"
          {...tooltip('Take one screenshot as a new step')}
          onClick={() => editorActions.screenshot(insertPoint())}
        >
          <Camera /> <span>Screenshot</span>
        </Button>
        <Button variant="primary" onClick={() => openDialog('capture')}>
          <MousePointerClick /> Capture steps
        </Button>
      </div>
    </header>
  );
}

function UndoRedo() {
  const { undo, redo } = useEditor.getState();
  const undone = useEditor((state) => state.undoStack.at(-1)?.label);
  const redone = useEditor((state) => state.redoStack.at(-1)?.label);
  return (
    <div className="editor-icons">
      <IconButton
        label={undone ? `Undo ${undone} (Ctrl+Z)` : 'Nothing to undo'}
        disabled={!undone}
        onClick={undo}
      >
        <Undo2 />
      </IconButton>
      <IconButton
        label={redone ? `Redo ${redone} (Ctrl+Y)` : 'Nothing to redo'}
        disabled={!redone}
        onClick={redo}
      >
        <Redo2 />
      </IconButton>
    </div>
  );
}
