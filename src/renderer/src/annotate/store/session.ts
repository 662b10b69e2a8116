import { type Annotation, isAnnotation, isBlur } from '@shared/annotations';
import type { Step, StepState } from '@shared/records';

type Picture = Pick<Step, 'id' | 'imagePath'>;

const keyOf = ({ id, imagePath }: Picture) => `${id}/${imagePath}`;

/**
 * One stay in the image editor, from opening to closing. Background scans add blurs meanwhile; it tells them
 * from the person's own marks, so that neither a save nor an undo takes them away.
 */
export class Session {
  /** The ids of the marks that the open screenshot has had in the editor, deleted ones included. */
  private seen = new Set<string>();
  private readonly own = new Set<string>();
  /** The marks that came from elsewhere, as they arrived, by picture. */
  private readonly arrived = new Map<string, Annotation[]>();
  private picture = '';

  constructor(
    readonly guideId: string,
    private readonly docBefore: StepState[],
  ) {}

  show(step: Step): void {
    this.picture = keyOf(step);
    this.seen = new Set(step.annotations.map((mark) => mark?.id));
  }

  /** Notes a working list that is about to be saved; returns every id that the save may delete. */
  saving(marks: readonly Annotation[]): string[] {
    this.claim(marks.filter(({ id }) => !this.seen.has(id)));
    for (const { id } of marks) this.seen.add(id);
    return [...this.seen];
  }

  claim(marks: readonly Annotation[]): void {
    for (const { id } of marks) this.own.add(id);
  }

  /** The stored marks of the open screenshot that the editor has never had. */
  unseen(step: Step | undefined): Annotation[] {
    if (!step || keyOf(step) !== this.picture) return [];
    return step.annotations.filter((mark) => isAnnotation(mark) && !this.seen.has(mark.id));
  }

  adopt(marks: readonly Annotation[]): void {
    for (const { id } of marks) this.seen.add(id);
    this.arrived.set(this.picture, [...(this.arrived.get(this.picture) ?? []), ...marks]);
  }

  /** Both sides of the guide's undo entry. Blurs from elsewhere are on both, steps captured meanwhile on neither. */
  undoStates(docAfter: StepState[]): [before: StepState[], after: StepState[]] {
    const now = new Map(docAfter.map((state) => [keyOf(state), state.annotations]));
    const isOther = (mark: Annotation) => isBlur(mark) && !this.own.has(mark.id);
    const before = this.docBefore.map((state) => {
      const key = keyOf(state);
      const marks = [...state.annotations];
      for (const mark of [...(this.arrived.get(key) ?? []), ...(now.get(key) ?? [])].filter(isOther)) {
        if (!marks.some((other) => other?.id === mark.id)) marks.push(mark);
      }
      return { ...state, annotations: marks };
    });
    const known = new Set(before.map(({ id }) => id));
    return [before, docAfter.filter(({ id }) => known.has(id))];
  }
}
