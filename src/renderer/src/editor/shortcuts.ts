import { openImageEditor } from '@/annotate/store';
import { isDialogOpen } from '@/components/ui/dialogStack';
import { isTyping } from '@/lib/isTyping';
import { shortcutKey } from '@/lib/shortcutKey';
import { useWindowEvent } from '@/lib/useWindowEvent';
import { editorActions, targets } from './commands';
import { copyOpenGuide } from './copyOpenGuide';
import type { EditorDialog } from './editorDialog';
import { insertPoint } from './insertionPoint';
import { replaceInGuide } from './replaceInGuide';
import { stepById, useEditor } from './store';
import { isStrayTyping } from './strayTyping';

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>;

/** What the editor does on this key; undefined when the key is not the editor's at this moment. */
export function shortcutFor(
  press: KeyPress,
  openDialog: (dialog: EditorDialog) => void,
): (() => unknown) | undefined {
  const { undo, redo, selected } = useEditor.getState();
  const chosen = targets();
  const key = shortcutKey(press);
  const { altKey: alt, shiftKey: shift } = press;

  if ((press.ctrlKey || press.metaKey) && !alt) {
    if (key === 'z') return shift ? redo : undo;
    if (key === 'y') return redo;
    if (key === 'v') return () => editorActions.paste(insertPoint());
    if (key === 'e') return () => openDialog('export');
    if (key === 'h') return replaceInGuide;
    if (key === 'c' && shift) return () => copyOpenGuide('rich');
    if (key === 'd' && chosen.length > 0) return () => editorActions.duplicate(chosen);
  }
  const first = stepById(chosen[0]);
  if (key === 'e' && !press.ctrlKey && !press.metaKey && !alt && first?.imagePath)
    return () => openImageEditor(first.id);
  if ((key === 'delete' || key === 'backspace') && selected.length > 0) {
    return () => editorActions.trash(selected);
  }
  if (alt && chosen.length > 0) {
    if (key === 'arrowup') return () => editorActions.rearrange('up', chosen);
    if (key === 'arrowdown') return () => editorActions.rearrange('down', chosen);
  }
  return undefined;
}

/** The editor's keys, for as long as its page is shown. Text fields and open dialogs keep theirs. */
export function useEditorShortcuts(openDialog: (dialog: EditorDialog) => void): void {
  useWindowEvent('keydown', (event) => {
    if (event.defaultPrevented || isTyping(event.target)) return;
    if (isDialogOpen() || isStrayTyping(event)) return;
    if (event.key === 'Escape') useEditor.getState().setSelected([]);
    const run = shortcutFor(event, openDialog);
    if (!run) return;
    event.preventDefault();
    void run();
  });
}
