import type { Step, StepSettings } from '@shared/records';
import { Turns } from '@/lib/turns';
import { keepWhenUndone, useEditor } from './store';

/** The step as its own record says, so that a field that is left late still saves to the right guide. */
export type StepRef = Pick<Step, 'id' | 'guideId'>;

/** Makes the settings that change out of those that the library holds at that moment: views can show older ones. */
type SettingsChange = (settings: StepSettings) => Partial<StepSettings>;

const turns = new Turns();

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

/** Stores what was typed; with a label as an undoable change. A failure is the caller's to tell. */
export function saveSettings(step: StepRef, change: SettingsChange, label?: string): Promise<void> {
  const save = async () => keepWhenUndone(step, await writeSettings(step, change));
  return useEditor.getState().commit(step.guideId, save, label);
}
