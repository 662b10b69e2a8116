import { useEffect } from 'react';
import { useSearchParams } from 'react-router';
import type { EditorDialog } from './editorDialog';
import { revealStep } from './revealStep';
import { useEditor } from './store';
import { enterField } from './strayTyping';

/** Does once what the address of the open guide asks for: to show a step, to name a new guide, or to open a dialog. */
export function useRouteQuery(openDialog: (dialog: EditorDialog) => void): void {
  const [query, setQuery] = useSearchParams();
  const flag = ['capture', 'write'].find((name) => query.get(name) === '1');
  const isNew = query.get('new') === '1';
  const step = query.get('step');
  const found = useEditor((state) => state.steps.some(({ id }) => id === step));

  useEffect(() => {
    if (!flag) return;
    openDialog(flag === 'write' ? 'ai-steps' : 'capture');
    setQuery(
      (now) => {
        now.delete(flag);
        return now;
      },
      { replace: true },
    );
  }, [flag, openDialog, setQuery]);

  useEffect(() => {
    if (!isNew) return;
    const title = document.querySelector<HTMLInputElement>('[data-guide-title]');
    if (title) {
      // Unlike `select`, this leaves the keyboard where it is.
      title.setSelectionRange(0, title.value.length);
      // React undoes what is written into a field while an effect runs.
      queueMicrotask(() => enterField(title));
    }
    setQuery({}, { replace: true });
  }, [isNew, setQuery]);

  useEffect(() => {
    if (!step || !found) return;
    useEditor.getState().select(step);
    revealStep(step);
    setQuery({}, { replace: true });
  }, [step, found, setQuery]);
}
