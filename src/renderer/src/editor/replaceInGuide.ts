import { openReplace, someGuides } from '@/components/replace/store';
import { useEditor } from './store';

export function replaceInGuide(): void {
  const { guideId } = useEditor.getState();
  if (guideId) openReplace([someGuides('This guide', [guideId])]);
}
