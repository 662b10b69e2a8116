import type { DragEvent } from 'react';
import { type Drag, hasType } from './dragTypes';

/** Whether a drag carries files from outside the application. */
export function hasFiles(event: Drag): boolean {
  return hasType(event, 'Files');
}

/** The pictures among the dropped files, each read whole. Fails when there is none. */
export async function droppedImages({ dataTransfer }: DragEvent): Promise<Uint8Array[]> {
  const images = [...dataTransfer.files].filter((file) => file.type.startsWith('image/'));
  if (images.length === 0) throw new Error('There is no image among these files. Use PNG, JPG, WebP or GIF.');
  return Promise.all(images.map(async (file) => new Uint8Array(await file.arrayBuffer())));
}
