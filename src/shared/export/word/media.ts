import { type Document, Packer } from 'docx';
import { strFromU8, strToU8, unzipSync } from 'fflate';
import { type Parts, zipParts } from '../office/zipParts';
import type { PictureFile } from '../picture';

function imageType(mime: string): 'jpg' | 'gif' | 'png' {
  if (/jpe?g/.test(mime)) return 'jpg';
  return mime.includes('gif') ? 'gif' : 'png';
}

/**
 * The pictures of one document. The writer would hash and deflate each on the page's thread, so it gets
 * only their numbers, and `pack` puts the bytes in their place.
 */
export class Media {
  private readonly files: Uint8Array[] = [];

  /** Returns the source options of an `ImageRun`. */
  add({ bytes, mime }: PictureFile) {
    if (!this.files.includes(bytes)) this.files.push(bytes);
    return { type: imageType(mime), data: strToU8(String(this.files.indexOf(bytes))) };
  }

  async pack(document: Document): Promise<Uint8Array> {
    const written = unzipSync(new Uint8Array(await Packer.toArrayBuffer(document)));
    const parts: Parts = {};
    for (const [path, data] of Object.entries(written)) {
      const text = strFromU8(data);
      parts[path] = path.startsWith('word/media/') ? this.files[Number(text)]! : text;
    }
    return zipParts(parts);
  }
}
