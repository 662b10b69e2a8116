import { type DragEvent, useState } from 'react';
import { hasFiles } from './droppedImages';

/**
 * Makes an element take the drags that `accepts` knows, unless a target inside it takes them. It carries
 * `data-drop` while one is over it.
 */
export function useDropTarget(
  accepts: (event: DragEvent) => boolean,
  onDrop: ((event: DragEvent) => void) | undefined,
) {
  const [over, setOver] = useState(false);
  if (!onDrop) return {};
  // React also brings the events of a dialog that was opened from inside the element.
  const takes = (event: DragEvent) =>
    !event.defaultPrevented && event.currentTarget.contains(event.target as Node) && accepts(event);
  const welcome = (event: DragEvent) => {
    const welcomed = takes(event);
    setOver(welcomed);
    if (!welcomed) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = hasFiles(event) ? 'copy' : 'move';
  };
  return {
    'data-drop': over || undefined,
    // Without an answer to the first event, a quick drop would be lost.
    onDragEnter: welcome,
    onDragOver: welcome,
    onDragLeave: (event: DragEvent) => {
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setOver(false);
    },
    onDrop: (event: DragEvent) => {
      setOver(false);
      if (!takes(event)) return;
      event.preventDefault();
      onDrop(event);
    },
  };
}
