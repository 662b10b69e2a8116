import type { Step, StepSettings } from '@shared/records';
import { Turns } from '@/lib/turns';
import { keepWhenUndone, useEditor } from './store';

/** The step as its own record says, so that a field that is left late still saves to the right guide. */
export type StepRef = Pick<Step, 'id' | 'guideId'>;

/** Makes the settings that change out of those that the library holds at that moment: views can show older ones. */
export type SettingsChange = (settings: StepSettings) => Partial<StepSettings>;

const turns = new Turns();

/** Does nothing to a step that is gone. */
export function writeSettings({ id, guideId }: StepRef, change: SettingsChange): Promise<void> {
  return turns.run(id, async () => {
    const step = (await api.steps.list(guideId)).find((other) => other.id === id);
    if (!step) return;
    const settings = change(step.settings);
    await api.steps.update(id, { settings });
    keepWhenUndone(guideId, id, settings);
  });
}

/** Stores what was typed without an undo entry. A failure is the caller's to tell. */
export async function saveSettings(step: StepRef, change: SettingsChange): Promise<void> {
  await writeSettings(step, change);
  await useEditor.getState().reload();
}

/** Stores what was typed as an undoable change. A failure is the caller's to tell. */
export function commitSettings(label: string, step: StepRef, change: SettingsChange): Promise<void> {
  return useEditor.getState().commit(label, step.guideId, () => writeSettings(step, change));
}
