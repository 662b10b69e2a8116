import type { DragEvent } from 'react';
import { hasType } from './dragTypes';

/** Whether a drag carries files from outside the application. */
export function hasFiles(event: DragEvent): boolean {
  return hasType(event, 'Files');
}

/** The pictures among the dropped files, each read whole. */
export function droppedImages({ dataTransfer }: DragEvent): Promise<Uint8Array[]> {
  const images = [...dataTransfer.files].filter((file) => file.type.startsWith('image/'));
  return Promise.all(images.map(async (file) => new Uint8Array(await file.arrayBuffer())));
}
