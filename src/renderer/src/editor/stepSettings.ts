import type { Step, StepSettings } from '@shared/records';
import { Turns } from '@shared/turns';
import { sendOnPageExit } from '@/lib/pageExit';
import { stepById, useEditor } from './store';
import { keepWhenUndone } from './undo';

/** The step as its own record says, so that a field that is left late still saves to the right guide. */
export type StepRef = Pick<Step, 'id' | 'guideId'>;

/** Makes the settings that change out of those that the library holds at that moment: views can show older ones. */
type SettingsChange = (settings: StepSettings) => Partial<StepSettings>;

const turns = new Turns();

/** What was typed and does not show in the editor's steps yet, the oldest first. */
const waiting = new Set<{ id: string; change: SettingsChange }>();

/** Does nothing to a step that is gone. Answers what it wrote. */
export function writeSettings(
  { id, guideId }: StepRef,
  change: SettingsChange,
): Promise<Partial<StepSettings>> {
  return turns.run(id, async () => {
    const step = (await api.steps.list(guideId)).find((other) => other.id === id);
    if (!step) return {};
    const settings = change(step.settings);
    await api.steps.update(id, { settings });
    return settings;
  });
}

/**
 * Stores what was typed; with a label as an undoable change. The change must bear being made twice. A failure
 * is the caller's to tell.
 */
export async function saveSettings(step: StepRef, change: SettingsChange, label?: string): Promise<void> {
  const save = async () => keepWhenUndone(step, await writeSettings(step, change));
  const edit = { id: step.id, change };
  waiting.add(edit);
  try {
    await useEditor.getState().commit(step.guideId, save, label);
  } finally {
    waiting.delete(edit);
  }
}

/**
 * For a page that goes away: it hears no more answers, so what waits for one is sent at once, made out of the
 * steps that it shows.
 */
export function sendWaitingSettings(): void {
  const changed = new Map<string, Partial<StepSettings>>();
  for (const { id, change } of waiting) {
    const step = stepById(id);
    const earlier = changed.get(id);
    if (step) changed.set(id, { ...earlier, ...change({ ...step.settings, ...earlier }) });
  }
  for (const [id, settings] of changed) void api.steps.update(id, { settings });
}

sendOnPageExit(sendWaitingSettings);
