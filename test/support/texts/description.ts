import type { SavedText } from '@/stores/unsavedEdits';

export const description: SavedText = {
  entity: 'step',
  id: '2',
  guideId: '1',
  field: 'description',
  label: 'Step description',
};
