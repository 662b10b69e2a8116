import type { ImportedDocument, ImportedImage } from '@shared/docimport/document';
import { readDocx } from '@shared/docimport/word/docx';
import { storable } from './pictures';

export async function readWord(bytes: Uint8Array): Promise<ImportedDocument> {
  const document = await readDocx(bytes);
  const images: ImportedImage[] = [];
  for (const image of document.images) images.push(await storable(image).catch(() => image));
  return { ...document, images };
}
