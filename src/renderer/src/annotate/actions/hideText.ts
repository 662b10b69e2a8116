import { isBlur } from '@shared/annotations';
import type { RedactAnswer, RedactOptions } from '@shared/library';
import type { Step } from '@shared/records';
import { toast } from '@/components/dialogs';
import { type Adding, addBlurs } from '@/editor/addBlurs';
import { useEditor } from '@/editor/store';
import { attempt } from '@/lib/actions';
import { errorMessage } from '@/lib/errorMessage';
import { plural } from '@/lib/format';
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
  const { steps: live, trash } = useEditor.getState();
  const { blurMode: mode } = annotate().defaults;
  // A deleted step may come back.
  const others = everywhere ? [...live, ...trash].map(({ id }) => id).filter((id) => id !== step.id) : [];
  const ids = [step.id, ...others];
  const label = everywhere ? 'Hide text in other steps' : 'Hide text';
  // All begin at once: what is copied or exported meanwhile is to hide the text too.
  const answers = await addBlurs(label, step.guideId, ids, 'searched', (adding) => {
    const hideIn = (ids: string[], more?: RedactOptions) =>
      api.steps.redactText(ids, query, { ...options, ...more, search: adding.search });
    return Promise.all([
      addHere(step, adding, () => hideIn([step.id], { mode })).catch((error) => {
        toast(`Text recognition failed: ${errorMessage(error)}`, 'error');
      }),
      others.length > 0 ? attempt(() => hideIn(others)) : { steps: 0, blurred: 0 },
    ]);
  });
  const sum = (key: keyof RedactAnswer) => answers.reduce((all, answer) => all + (answer?.[key] ?? 0), 0);

  const total = sum('blurred');
  if (total > 0)
    toast(
      `Hid ${plural(total, 'match', 'matches')}${everywhere ? ` in ${plural(sum('steps'), 'step')}` : ''}`,
    );
  else if (answers.every(Boolean)) toast(`“${query}” wasn't found`);
}

export async function hideSensitiveInfo(step: Step): Promise<void> {
  useAnnotate.setState({ scanning: true });
  const answer = await attempt(() =>
    addBlurs('Blur sensitive info', step.guideId, [step.id], 'automatic', (adding) =>
      addHere(step, adding, () => api.steps.scan([step.id])),
    ),
  );
  useAnnotate.setState({ scanning: false });
  if (answer)
    toast(answer.blurred > 0 ? `Hid ${plural(answer.blurred, 'sensitive item')}` : 'No sensitive info found');
}

/** Has the core add blurs to the open screenshot. They are edits of it, unless it has been left by then. */
async function addHere<T>(step: Step, { isAdded, taken }: Adding, add: () => Promise<T>): Promise<T> {
  useAnnotate.setState({ awaited: [...annotate().awaited, step.id] });
  // It goes first, so that the core knows the marks as they are shown.
  void saveNow();
  try {
    return await add();
  } finally {
    const stored = await api.steps.list(step.guideId);
    const { awaited, session, closing } = annotate();
    useAnnotate.setState({ awaited: awaited.toSpliced(awaited.indexOf(step.id), 1) });
    const unseen = closing ? [] : (session?.unseen(stored.find(({ id }) => id === step.id)) ?? []);
    const blurs = unseen.filter(isBlur).filter(isAdded);
    for (const { id } of blurs) taken.add(id);
    addMarks(blurs);
    // A background scan may have added some meanwhile.
    annotate().adopt(unseen.filter(({ id }) => !taken.has(id)));
  }
}
