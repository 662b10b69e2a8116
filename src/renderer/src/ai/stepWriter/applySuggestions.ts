import { textToHtml } from '@shared/ai/prompts';
import { htmlToText, sanitizeStored } from '@shared/export/richtext';
import type { Guide } from '@shared/records';
import { toast } from '@/components/dialogs';
import { useEditor } from '@/editor/store';
import { plural } from '@/lib/format';
import { hasUnsavedEdits, useSaveRecovery } from '@/stores/unsavedEdits';
import { applyIntroduction } from '../introduction';
import type { IntroSuggestion } from './generate';
import type { SuggestionRow, WriterMode } from './plan';

const LABELS: Record<WriterMode, { change: string; version: string }> = {
  write: { change: 'AI step text', version: 'Before AI step text' },
  improve: { change: 'Improve guide', version: 'Before AI improvements' },
};

/** Saves a version, then writes the rows as one undoable change. Undo does not take the introduction back. */
export async function applySuggestions(
  guide: Guide,
  mode: WriterMode,
  rows: SuggestionRow[],
  intro: IntroSuggestion | null,
): Promise<void> {
  const write = async (guideId: string) => {
    await checkApplicable(guideId, rows);
    await api.versions.create(guideId, LABELS[mode].version);
    for (const row of rows) {
      await api.steps.update(row.step.id, {
        ...(row.wantTitle && { title: row.title.trim() }),
        // Plain text would cost an unchanged description its formatting.
        ...(row.wantDescription &&
          row.description !== htmlToText(row.step.description) && {
            description: sanitizeStored(textToHtml(row.description)),
          }),
        ...(row.wantAlt && { settings: { altText: row.alt.trim() } }),
      });
    }
    return true;
  };
  if (!(await useEditor.getState().mutate(LABELS[mode].change, write, { text: true }))) {
    throw new Error(
      'Changes were not fully applied. Review any error shown. If needed, restore the saved version from Version history, then generate fresh suggestions.',
    );
  }
  if (intro) await applyIntroduction(guide, intro);

  const parts = [rows.length > 0 && plural(rows.length, 'step'), intro && 'the title and introduction'];
  const original = rows.length > 0 ? 'Ctrl+Z undoes the steps; the original' : 'The original';
  toast(`Updated ${parts.filter(Boolean).join(' and ')}. ${original} is also in Version history.`);
}

async function checkApplicable(guideId: string, rows: SuggestionRow[]): Promise<void> {
  if (hasUnsavedEdits(useSaveRecovery.getState(), guideId))
    throw new Error('Finish saving your edits before applying AI suggestions.');
  const changed = new Map((await api.steps.list(guideId)).map((step) => [step.id, step.updatedAt]));
  for (const { step, wantTitle, title } of rows) {
    if (changed.get(step.id) !== step.updatedAt)
      throw new Error(
        'A step changed after these suggestions were generated. Go back and generate fresh suggestions.',
      );
    if (wantTitle && !title.trim()) throw new Error('Each selected title needs some text.');
  }
}
