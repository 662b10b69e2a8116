import type { DragEvent } from 'react';

/** The paths of the guide files among what was dropped. The core may read them from then on. */
export async function droppedGuideFiles({ dataTransfer }: DragEvent): Promise<string[]> {
  const files = [...dataTransfer.files].filter(({ name }) => /\.(?:dovra|flgg)$/i.test(name));
  const paths = await Promise.all(files.map((file) => api.filePath(file)));
  return paths.filter((path) => path !== '');
}
