import type { MoveTarget, OutlineItem } from '@shared/steptree';

/** The outline without what lies below collapsed steps. */
export function visibleRows(flat: readonly OutlineItem[], collapsed: ReadonlySet<string>): OutlineItem[] {
  const closed = new Set<string | null>();
  return flat.filter(({ id, parentId }) => {
    const hidden = closed.has(parentId);
    if (hidden || collapsed.has(id)) closed.add(id);
    return !hidden;
  });
}

/** Where steps dropped on a row go. */
export type DropZone = Exclude<MoveTarget['kind'], 'end'>;

/** `height` is the pointer's place in the row: 0 at its top, 1 at its bottom. */
export function dropZone(height: number): DropZone {
  if (height < 0.3) return 'before';
  return height > 0.7 ? 'after' : 'inside';
}
