import type { Guide, Step } from '@shared/records';
import { editKey, type SavedText, saveEdit, useSaveRecovery } from '@/stores/unsavedEdits';

export function savedText(record: Guide | Step, field: 'title' | 'description'): SavedText {
  const { id } = record;
  return 'guideId' in record
    ? { entity: 'step', id, guideId: record.guideId, field, label: `Step ${field}` }
    : { entity: 'guide', id, guideId: id, field, label: `Guide ${field}` };
}

/**
 * For the field of a title or description: the person's text, even while it is not saved yet, and how to
 * save it. It stays bound to the record that it was drawn for.
 */
export function useSavedText(record: Guide | Step, field: 'title' | 'description') {
  const text = savedText(record, field);
  const draft = useSaveRecovery(({ entries }) => entries.get(editKey(text))?.value);
  return {
    value: draft ?? record[field],
    onCommit: (value: string) => saveEdit({ ...text, value, base: record[field] }),
  };
}
