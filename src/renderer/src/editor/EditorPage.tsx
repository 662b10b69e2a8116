import type { Guide } from '@shared/records';
import { useState } from 'react';
import { useParams } from 'react-router';
import { ImageEditor } from '@/annotate/window/ImageEditor';
import { Button } from '@/components/ui/Button';
import { EmptyMessage } from '@/components/ui/EmptyMessage';
import { goTo, routes } from '@/lib/routes';
import { EditorDialogs } from './dialogs/EditorDialogs';
import { GuideDocument } from './document/GuideDocument';
import { EditorHeader } from './EditorHeader';
import type { EditorDialog } from './editorDialog';
import { Outline } from './outline/Outline';
import { useEditorCommands } from './paletteCommands';
import { useRefreshReview } from './refresh/useRefreshReview';
import { useEditorShortcuts } from './shortcuts';
import { useEditor } from './store';
import { useOpenGuide } from './useOpenGuide';
import { useRouteQuery } from './useRouteQuery';
import './editorPage.css';

/** The place where a person works on one guide. */
export function EditorPage() {
  const { id = '' } = useParams();
  const [dialog, setDialog] = useState<EditorDialog | null>(null);
  // Until the store has opened the route's guide, it still holds the one before.
  const guide = useEditor((state) => (state.guideId === id ? state.guide : undefined));
  useOpenGuide(id);

  if (guide === undefined) return null;
  if (guide === null) return <Gone />;
  // Every guide gets fields of its own, so that no text ends up in another one.
  return <Editor key={id} guide={guide} dialog={dialog} setDialog={setDialog} />;
}

interface EditorProps {
  guide: Guide;
  dialog: EditorDialog | null;
  setDialog: (dialog: EditorDialog | null) => void;
}

function Editor({ guide, dialog, setDialog }: EditorProps) {
  useRouteQuery(setDialog);
  useEditorShortcuts(setDialog);
  useEditorCommands(setDialog);
  useRefreshReview(guide.id, setDialog);
  return (
    <div className="editor">
      <EditorHeader guide={guide} openDialog={setDialog} />
      <div className="editor-body">
        <Outline onShowTrash={() => setDialog('trash')} />
        <GuideDocument guide={guide} openDialog={setDialog} />
      </div>
      <ImageEditor />
      {dialog && (
        <EditorDialogs dialog={dialog} guide={guide} openDialog={setDialog} onClose={() => setDialog(null)} />
      )}
    </div>
  );
}

function Gone() {
  return (
    <EmptyMessage
      title="This guide no longer exists."
      action={<Button onClick={() => goTo(routes.library)}>Back to guides</Button>}
    />
  );
}
