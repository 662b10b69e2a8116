import type { Annotation } from '@shared/annotations';
import { newId } from '@shared/annotations/drawShape';
import { translate } from '@shared/annotations/geometry';
import { placedByHand } from '@shared/guideme/refitStep';
import { annotate, selectedMarks } from '../store';

/** How far a duplicate or a pasted copy lands from its original, right and down. */
export const COPY_OFFSET = 16;

export const addMarks = (marks: readonly Annotation[]) => annotate().add(marks);

export function addAndSelect(marks: readonly Annotation[]): void {
  addMarks(marks);
  annotate().select(marks.map(({ id }) => id));
}

export function copiesOf(marks: readonly Annotation[], offset: number): Annotation[] {
  return marks.map((mark) => ({ ...translate(placedByHand(mark), offset, offset), id: newId() }));
}

export function duplicateSelection(): void {
  addAndSelect(copiesOf(selectedMarks(), COPY_OFFSET));
}

export function restack(to: 'front' | 'back'): void {
  const { annotations, change } = annotate();
  const moved = selectedMarks();
  const others = annotations.filter((mark) => !moved.includes(mark));
  change(to === 'front' ? [...others, ...moved] : [...moved, ...others]);
}

/** The gesture stays open until the text box loses the focus. */
export function startTyping(id: string): void {
  const { select, begin, setEditingText } = annotate();
  select([id]);
  begin();
  setEditingText(id);
}
