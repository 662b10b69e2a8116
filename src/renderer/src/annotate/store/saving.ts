import type { ImageEdits } from '@shared/annotations';
import type { StepSettings } from '@shared/records';
import { sendOnPageExit } from '@/lib/pageExit';
import { DelayedSave } from './delayedSave';

const SAVE_MS = 500;
const SETTINGS_MS = 300;

export const editsSave = new DelayedSave<ImageEdits & { seen: string[] }>(
  SAVE_MS,
  "Couldn't save image edits",
  (stepId, { seen, ...edits }) => api.steps.setImageEdits(stepId, edits, seen),
);

export const settingsSave = new DelayedSave<Partial<Pick<StepSettings, 'imageLook' | 'frame'>>>(
  SETTINGS_MS,
  "Couldn't save",
  (stepId, settings) => api.steps.update(stepId, { settings }),
);

/** Sends what is pending. Needed before the core is asked anything about the open step. */
export async function saveNow(): Promise<void> {
  await Promise.all([editsSave.flush(), settingsSave.flush()]);
}

sendOnPageExit(saveNow);
