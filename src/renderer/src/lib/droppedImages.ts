import type { DragEvent } from 'react';
import { type Drag, hasType } from './dragTypes';

/** Whether a drag carries files from outside the application. */
export function hasFiles(event: Drag): boolean {
  return hasType(event, 'Files');
}

/** The pictures among the dropped files, each read whole. */
export async function droppedImages({ dataTransfer }: DragEvent): Promise<Uint8Array[]> {
  const images = [...dataTransfer.files].filter((file) => file.type.startsWith('image/'));
  return Promise.all(images.map(async (file) => new Uint8Array(await file.arrayBuffer())));
}
