import { isBlur } from '@shared/annotations';
import { manualBlur } from '@shared/annotations/drawShape';
import type { RedactOptions } from '@shared/library';
import type { Step } from '@shared/records';
import { missingBlurs } from '@shared/sensitive/missingBlurs';
import { findTextAreas } from '@shared/sensitive/textAreas';
import { toast } from '@/components/dialogs';
import { addBlurs } from '@/editor/addBlurs';
import { useEditor } from '@/editor/store';
import { attempt } from '@/lib/actions';
import { plural } from '@/lib/format';
import { sendOnPageExit } from '@/lib/pageExit';
import { annotate, useAnnotate } from '../store';
import { saveNow } from '../store/saving';
import { addMarks } from './marks';

/** Blurs every occurrence of a text in the step's screenshot, or in all of the guide's. */
export async function hideText(
  step: Step,
  query: string,
  options: RedactOptions,
  everywhere: boolean,
): Promise<void> {
  /** Not part of the open screenshot's edits: an undo entry of its own. */
  const hideIn = async (steps: Step[], open?: string) => {
    const ids = steps.map(({ id }) => id);
    const hide = (search: string) => api.steps.redactText(ids, query, { ...options, open, search });
    const others = ids.filter((id) => id !== open);
    if (ids.length === 0) return { steps: 0, blurred: 0 };
    return attempt(() => addBlurs('Hide text in other steps', step.guideId, others, 'searched', hide));
  };
  const { steps: live, trash } = useEditor.getState();
  // A deleted step may come back. They begin at once, so that an export waits for them.
  const others = hideIn(everywhere ? [...live, ...trash] : [], step.id);

  // The page may be closed before the open screenshot is read.
  const stay = sendOnPageExit(() => void api.steps.redactText([step.id], query, options));
  const lines = await annotate().loadOcr();
  const { stepId, annotations, defaults } = annotate();
  const stillOpen = stepId === step.id;
  const areas = findTextAreas(stillOpen ? (lines ?? []) : [], query, options);
  const wanted = areas.map((area) => manualBlur(area, defaults.blurMode));
  const blurs = missingBlurs(wanted, annotations.filter(isBlur));
  addMarks(blurs);
  stay();

  // The core also does this step when the person has left it during recognition.
  const answers = await Promise.all([hideIn(stillOpen ? [] : [step]), others]);
  const sum = (key: 'steps' | 'blurred') => answers.reduce((all, answer) => all + (answer?.[key] ?? 0), 0);

  const total = blurs.length + sum('blurred');
  const steps = sum('steps') + (blurs.length > 0 ? 1 : 0);
  if (total > 0)
    toast(`Hid ${plural(total, 'match', 'matches')}${everywhere ? ` in ${plural(steps, 'step')}` : ''}`);
  else if (lines && answers.every(Boolean)) toast(`“${query}” wasn't found`);
}

export async function hideSensitiveInfo(step: Step): Promise<void> {
  useAnnotate.setState({ scanning: step.id });
  await saveNow();
  const answer = await attempt(() => api.steps.scan([step.id]));
  const stored = await attempt(() => api.steps.list(step.guideId));
  useAnnotate.setState({ scanning: null });
  addMarks(annotate().session?.unseen(stored?.find(({ id }) => id === step.id)) ?? []);
  if (answer)
    toast(answer.blurred > 0 ? `Hid ${plural(answer.blurred, 'sensitive item')}` : 'No sensitive info found');
}
