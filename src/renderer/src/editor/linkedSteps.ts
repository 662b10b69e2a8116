import { toast } from '@/components/dialogs';
import { stepById, useEditor } from './store';

const insertionOf = (id: string) => stepById(id)?.settings.sharedFrom?.insertId;

/** Such a step is made anew whenever its set changes, which would silently undo what was changed only here. */
export const isLinked = (id: string): boolean => insertionOf(id) !== undefined;

/** The steps that can be changed in this guide. Tells the person when others are left out. */
export function changeable(ids: string[], isFixed = isLinked): string[] {
  const left = ids.filter((id) => !isFixed(id));
  if (left.length < ids.length)
    toast('Reusable steps were left out. Edit them in their own editor, or unlink them first.', 'error');
  return left;
}

/** A linked copy can be deleted only as a whole, also when it is nested under other steps. */
export function deletable(ids: string[]): string[] {
  const { flat } = useEditor.getState();
  const going = new Set<string | null>(ids);
  for (const { id, parentId } of flat) if (going.has(parentId)) going.add(id);
  const staying = new Set(flat.map(({ id }) => (going.has(id) ? undefined : insertionOf(id))));
  const fixed = new Set<string | null>();
  for (const { id, parentId } of flat.toReversed()) {
    const isTorn = isLinked(id) && going.has(id) && staying.has(insertionOf(id));
    if (isTorn || fixed.has(id)) fixed.add(id).add(parentId);
  }
  return changeable(ids, (id) => fixed.has(id));
}
