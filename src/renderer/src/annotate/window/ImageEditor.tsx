import { useEffect } from 'react';
import { useEditor } from '@/editor/store';
import { lazyNamed } from '@/lib/lazyNamed';
import { annotate, useAnnotate } from '../store';

const EditorWindow = lazyNamed(() => import('./EditorWindow'), 'EditorWindow');

/** Shows the image editor while a screenshot is open, and closes it when that screenshot or the guide goes. */
export function ImageEditor() {
  const stepId = useAnnotate((state) => state.stepId);
  const step = useEditor(({ steps }) => (stepId ? steps.find(({ id }) => id === stepId) : undefined));
  const isGone = stepId !== null && !step?.imagePath;

  useEffect(() => {
    if (isGone) void annotate().close();
  }, [isGone]);
  useEffect(() => () => void annotate().close(), []);

  return step?.imagePath ? <EditorWindow step={step} /> : null;
}
