import type { ImportedDocument, ImportedImage } from '@shared/docimport/document';
import { readDocx } from '@shared/docimport/word/docx';
import { usableImage } from '@shared/imageInfo';
import { storable } from './pictures';

export async function readWord(bytes: Uint8Array): Promise<ImportedDocument> {
  const document = await readDocx(bytes);
  const images: ImportedImage[] = [];
  for (const image of document.images)
    images.push(
      // Without its edits it could show what they hide.
      await storable(image).catch(() => (image.edits ? { ...image, bytes: new Uint8Array() } : image)),
    );
  // The library would refuse the whole guide for one damaged picture.
  const blocks = document.blocks.filter(
    (block) => block.kind !== 'image' || usableImage(images[block.image]!.bytes),
  );
  return { ...document, blocks, images };
}
