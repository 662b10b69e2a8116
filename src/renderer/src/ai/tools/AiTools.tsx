import { REWRITE_ACTIONS, type RewriteAction } from '@shared/ai/prompts';
import { type Editor, useEditorState } from '@tiptap/react';
import { Mic, Sparkles, Square } from 'lucide-react';
import { useState } from 'react';
import { ToolButton } from '@/components/richText/ToolButton';
import { ToolMenu } from '@/components/richText/ToolMenu';
import { Spinner } from '@/components/ui/Spinner';
import { attempt } from '@/lib/actions';
import { checkReady } from './checkReady';
import { rewrite } from './rewrite';
import { useDictation } from './useDictation';
import './aiTools.css';

/** The end of the formatting toolbar: rewriting and dictation. */
export function AiTools({ editor }: { editor: Editor }) {
  const [busy, setBusy] = useState(false);
  const whole = useEditorState({ editor, selector: ({ editor }) => editor.state.selection.empty });
  const { recording, transcribing, toggle } = useDictation(editor);

  const run = async (action: RewriteAction) => {
    // The button is about to be disabled. By the end, the person may be writing elsewhere.
    editor.view.focus();
    if (!(await checkReady('rewrite'))) return;
    setBusy(true);
    await attempt(() => rewrite(editor, action));
    setBusy(false);
  };

  return (
    <>
      <hr />
      <ToolMenu
        label="AI writing tools"
        className="ai-tools-button"
        disabled={busy}
        header={whole ? 'Whole text' : 'Selected text'}
        items={REWRITE_ACTIONS.map(({ action, label }) => ({
          key: action,
          content: label,
          onSelect: () => run(action),
        }))}
      >
        {busy ? <Spinner /> : <Sparkles />} AI
      </ToolMenu>
      <ToolButton
        label={recording ? 'Stop dictation' : 'Dictate'}
        active={recording}
        disabled={transcribing}
        onClick={toggle}
      >
        {transcribing ? <Spinner /> : recording ? <Square className="ai-tools-recording" /> : <Mic />}
      </ToolButton>
    </>
  );
}
