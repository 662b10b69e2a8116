import { isDocumentFile } from '@shared/docimport/documentFiles';
import type { DragEvent } from 'react';
import { toast } from '@/components/dialogs';
import type { ImportRequest } from './GuideImport';

/** The guide files among what was dropped, which the core may read from then on, or else the first document. */
export async function droppedImport({ dataTransfer }: DragEvent): Promise<ImportRequest | null> {
  const files = [...dataTransfer.files];
  const guides = files.filter(({ name }) => /\.(?:dovra|flgg)$/i.test(name));
  const paths = (await Promise.all(guides.map((file) => api.filePath(file)))).filter((path) => path !== '');
  const documents = files.filter(({ name }) => isDocumentFile(name));
  const file = paths.length ? undefined : documents.shift();
  if (documents.length > 0) {
    const names = documents.map(({ name }) => `“${name}”`).join(', ');
    toast(`Documents are imported one at a time. Drop these again afterwards: ${names}`);
  }
  if (paths.length) return paths;
  return file ? { name: file.name, mime: file.type, bytes: new Uint8Array(await file.arrayBuffer()) } : null;
}
