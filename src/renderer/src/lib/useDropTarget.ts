import { type DragEvent, useState } from 'react';

/** Makes an element take the drags that `accepts` knows. It carries `data-drop` while one is over it. */
export function useDropTarget(
  accepts: (event: DragEvent) => boolean,
  onDrop: ((event: DragEvent) => void) | undefined,
) {
  const [over, setOver] = useState(false);
  if (!onDrop) return {};
  const welcome = (event: DragEvent) => {
    if (!accepts(event)) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'move';
    setOver(true);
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
      if (!accepts(event)) return;
      event.preventDefault();
      onDrop(event);
    },
  };
}
