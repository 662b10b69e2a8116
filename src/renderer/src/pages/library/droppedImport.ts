import { isDocumentFile } from '@shared/docimport/documentFiles';
import type { DragEvent } from 'react';
import type { ImportRequest } from './GuideImport';

/** The guide files among what was dropped, which the core may read from then on, or else the first document. */
export async function droppedImport({ dataTransfer }: DragEvent): Promise<ImportRequest | null> {
  const files = [...dataTransfer.files];
  const guides = files.filter(({ name }) => /\.(?:dovra|flgg)$/i.test(name));
  const paths = (await Promise.all(guides.map((file) => api.filePath(file)))).filter((path) => path !== '');
  if (paths.length) return paths;
  const file = files.find(({ name }) => isDocumentFile(name));
  return file ? { name: file.name, mime: file.type, bytes: new Uint8Array(await file.arrayBuffer()) } : null;
}
