import { Camera, Clipboard, FileText, Image, Import, MousePointerClick, SquarePlus } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '@/components/ui/Button';
import { editorActions } from '../commands';
import type { EditorDialog } from '../editorDialog';
import './emptyGuide.css';

/** Stands where the steps will be. */
export function EmptyGuide({ openDialog }: { openDialog: (dialog: EditorDialog) => void }) {
  return (
    <section aria-label="Start building your guide" className="empty-guide">
      <h2>Start building your guide</h2>
      <p>Record a workflow click by click, or build it yourself from screenshots, images and text.</p>
      <Button variant="primary" className="empty-guide-capture" onClick={() => openDialog('capture')}>
        <MousePointerClick /> Capture steps
      </Button>
      <div className="empty-guide-options">
        <Option icon={<Camera />} label="Screenshot" onClick={() => editorActions.screenshot('end')} />
        <Option icon={<Clipboard />} label="Paste image" onClick={() => editorActions.paste('end')} />
        <Option
          icon={<Image />}
          label="Images from files"
          onClick={() => editorActions.addImagesFromFiles('end')}
        />
        <Option icon={<SquarePlus />} label="Empty step" onClick={() => editorActions.addStep('end')} />
        <Option
          icon={<FileText />}
          label="Content block"
          onClick={() => editorActions.addStep('end', true)}
        />
        <Option icon={<Import />} label="From another guide" onClick={() => openDialog({ import: 'end' })} />
      </div>
      <p className="empty-guide-tip">
        Tip: drop image files anywhere here, or press Ctrl+K for every command.
      </p>
    </section>
  );
}

function Option({ icon, label, onClick }: { icon: ReactNode; label: string; onClick: () => void }) {
  return (
    <button type="button" className="empty-guide-option" onClick={onClick}>
      {icon}
      {label}
    </button>
  );
}
