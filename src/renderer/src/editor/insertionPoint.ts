import { useEditor } from './store';

/**
 * Where new steps go: right before or after a step, at its level, or to the end of the guide. `after` comes
 * behind the substeps of that step.
 */
export type InsertionPoint = 'end' | { after: string } | { before: string };

/** Where steps go that are added from the keyboard, the palette, the toolbar or by a drop. */
export function insertPoint(): InsertionPoint {
  const { active, selected } = useEditor.getState();
  const after = active ?? selected.at(-1);
  return after ? { after } : 'end';
}

/** For the operations of the core that create steps. */
export function afterOf(at: InsertionPoint): string | null {
  return typeof at === 'object' && 'after' in at ? at.after : null;
}

/** Moves steps that were just created to a point that the core cannot create them at. */
export async function place(ids: string[], at: InsertionPoint): Promise<void> {
  if (typeof at === 'object' && 'before' in at && ids.length > 0) {
    await api.steps.move(ids, { kind: 'before', id: at.before });
  }
}
