import type { Guide } from '@shared/records';
import { ArrowLeft, Camera, MousePointerClick, Redo2, Settings2, Share, Undo2 } from 'lucide-react';
import { AiMenu } from '@/ai/AiMenu';
import { CommitInput } from '@/components/CommitField';
import { Button } from '@/components/ui/Button';
import { IconButton } from '@/components/ui/IconButton';
import { Spinner } from '@/components/ui/Spinner';
import { tooltip } from '@/components/ui/tooltip';
import { formatDate } from '@/lib/format';
import { goTo, routes } from '@/lib/routes';
import { useSettings } from '@/stores/settings';
import { CopyMenu } from './CopyMenu';
import { editorActions } from './commands';
import type { EditorDialog } from './editorDialog';
import { insertPoint } from './insertionPoint';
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
  const busy = useEditor((state) => state.busy);
  return (
    <header className="editor-header">
      <Button variant="ghost" className="editor-back" onClick={() => goTo(routes.library)}>
        <ArrowLeft /> Guides
      </Button>
      <h1 className="editor-title">
        <CommitInput
          {...title}
          aria-label="Guide title"
          className="quiet-field"
          // The name that new guides get is there to be replaced.
          onClick={({ currentTarget }) => title.value === 'Untitled' && currentTarget.select()}
        />
      </h1>
      {busy && (
        <span className="editor-busy" data-tooltip="Steps can be changed again in a moment">
          <Spinner />
        </span>
      )}
      <span className="editor-updated">Updated {formatDate(guide.updatedAt, dateFormat)}</span>
      <History />
      <AiMenu openDialog={openDialog} />
      <CopyMenu />
      <Button
        aria-label="Export"
        className="editor-export"
        {...tooltip('Download files or publish to a connected integration (Ctrl+E)')}
        onClick={() => openDialog('export')}
      >
        <Share /> <span>Export</span>
      </Button>
      <IconButton label="Guide settings" onClick={() => openDialog('settings')}>
        <Settings2 />
      </IconButton>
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
    </header>
  );
}

function History() {
  const { undo, redo } = useEditor.getState();
  const undone = useEditor((state) => state.undoStack.at(-1)?.label);
  const redone = useEditor((state) => state.redoStack.at(-1)?.label);
  return (
    <div>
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
