import { type DragEvent, useState } from 'react';

/** Makes an element take the drags that `accepts` knows. It carries `data-drop` while one is over it. */
export function useDropTarget(
  accepts: (event: DragEvent) => boolean,
  onDrop: ((event: DragEvent) => void) | undefined,
) {
  const [over, setOver] = useState(false);
  if (!onDrop) return {};
  return {
    'data-drop': over || undefined,
    onDragOver: (event: DragEvent) => {
      if (!accepts(event)) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = 'move';
      setOver(true);
    },
    onDragLeave: (event: DragEvent) => {
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setOver(false);
    },
    onDrop: (event: DragEvent) => {
      setOver(false);
      if (!accepts(event)) return;
      event.preventDefault();
      onDrop(event);
    },
  };
}
