/** What views hand each other by drag and drop. Every such drag only moves. */

/** A JSON list of guide ids. */
export const GUIDE_DRAG_TYPE = 'application/x-dovra-guides';
/** One folder id. */
export const FOLDER_DRAG_TYPE = 'application/x-dovra-folder';
/** A JSON list of step ids. */
export const DRAG_TYPE = 'application/x-dovra-steps';

export interface Drag {
  dataTransfer: { types: readonly string[] };
}

/** All that a target can know of a drag before the drop. */
export function hasType(event: Drag, type: string): boolean {
  return event.dataTransfer.types.includes(type);
}
