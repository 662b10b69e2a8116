import { Camera, Clipboard, FileText, Image, Import, Plus, Repeat, SquarePlus } from 'lucide-react';
import { Menu } from '@/components/ui/Menu';
import { editorActions } from '../commands';
import type { EditorDialog } from '../editorDialog';
import type { InsertionPoint } from '../insertionPoint';
import { useEditor } from '../store';
import './insertBar.css';

interface InsertBarProps {
  at: InsertionPoint;
  openDialog: (dialog: EditorDialog) => void;
  /** Always visible, for the end of the guide. */
  prominent?: boolean;
}

/** The ways to add steps at one place of the document. */
export function InsertBar({ at, openDialog, prominent = false }: InsertBarProps) {
  const inSet = useEditor((state) => state.guide?.settings.reusable);
  return (
    <div className={prominent ? 'insert-bar insert-bar-prominent' : 'insert-bar'}>
      <Menu
        label={prominent ? 'Add a step: insert step here' : 'Insert step here'}
        buttonClassName="insert-pill"
        trigger={
          <>
            <Plus aria-hidden="true" size={prominent ? 16 : 12} />
            {prominent ? 'Add a step' : 'Insert'}
          </>
        }
        items={[
          { label: 'Empty step', icon: <SquarePlus />, onSelect: () => editorActions.addStep(at) },
          {
            label: 'Content block (text only)',
            icon: <FileText />,
            onSelect: () => editorActions.addStep(at, true),
          },
          '-',
          { label: 'Screenshot', icon: <Camera />, onSelect: () => editorActions.screenshot(at) },
          {
            label: 'Paste image',
            icon: <Clipboard />,
            hint: 'Ctrl+V',
            onSelect: () => editorActions.paste(at),
          },
          {
            label: 'Images from files…',
            icon: <Image />,
            onSelect: () => editorActions.addImagesFromFiles(at),
          },
          {
            label: 'Steps from another guide…',
            icon: <Import />,
            onSelect: () => openDialog({ import: at }),
          },
          // A set cannot hold other sets.
          ...(inSet
            ? []
            : [{ label: 'Reusable steps…', icon: <Repeat />, onSelect: () => openDialog({ shared: at }) }]),
        ]}
      />
    </div>
  );
}
