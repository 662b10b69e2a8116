import type { GuideMeMode } from '@shared/guideme';
import { attempt } from '@/lib/actions';
import { useEditor } from './store';

/** Starts a walk through the open guide, at the selected step when there is exactly one. */
export function startGuideMe(mode: GuideMeMode): void {
  const { guideId, selected } = useEditor.getState();
  const stepId = selected.length === 1 ? selected[0]! : null;
  if (guideId) void attempt(() => api.guideMe.start(guideId, stepId, mode));
}
