import type { Guide, Step } from '@shared/records';
import { editKey, saveEdit, useSaveRecovery } from '@/stores/unsavedEdits';

/**
 * For the field of a title or description: the person's text, even while it is not saved yet, and how to
 * save it. It stays bound to the record that it was drawn for.
 */
export function useSavedText(record: Guide | Step, field: 'title' | 'description') {
  const { id } = record;
  const isStep = 'guideId' in record;
  const entity = isStep ? 'step' : 'guide';
  const draft = useSaveRecovery(({ entries }) => entries.get(editKey({ entity, id, field }))?.value);
  return {
    value: draft ?? record[field],
    onCommit: (value: string) =>
      saveEdit({
        entity,
        id,
        guideId: isStep ? record.guideId : id,
        field,
        value,
        base: record[field],
        label: `${isStep ? 'Step' : 'Guide'} ${field}`,
      }),
  };
}
