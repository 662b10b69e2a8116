import { lazy, Suspense, useDeferredValue, useEffect } from 'react';
import { useEditor } from '@/editor/store';
import { annotate, useAnnotate } from '../store';

const EditorWindow = lazy(async () => ({ default: (await import('./EditorWindow')).EditorWindow }));

/** Shows the image editor while a screenshot is open, and closes it when that screenshot or the guide goes. */
export function ImageEditor() {
  const stepId = useAnnotate((state) => state.stepId);
  const step = useEditor(({ steps }) => (stepId ? steps.find(({ id }) => id === stepId) : undefined));
  // Deferred, so that loading the window's code shows no fallback: React keeps one for 300 ms.
  const isOpen = useDeferredValue(stepId !== null);
  const isGone = stepId !== null && !step?.imagePath;

  useEffect(() => {
    if (isGone) void annotate().close();
  }, [isGone]);
  useEffect(() => () => void annotate().close(), []);

  return <Suspense>{isOpen && step?.imagePath && <EditorWindow step={step} />}</Suspense>;
}
