import { createReadStream, type ReadStream } from 'node:fs';
import type { PassThrough } from 'node:stream';
import { ZipFile } from 'yazl';
import { writeWhole } from '../exporter/files';

/** Packing these again would take time and win nothing. */
const PACKED = /\.(?:png|jpe?g|webp|gif|mp4|zip)$/i;
const CHUNK = 1024 * 1024;

/** What an entry holds: bytes, or the path of a file that is copied in. */
export type ArchiveContent = Buffer | string;

/** Writes a ZIP archive piece by piece; the file appears at its path once it is whole. */
export async function writeArchive(
  path: string,
  entries: Iterable<readonly [name: string, content: ArchiveContent]>,
): Promise<void> {
  const zip = new ZipFile();
  const output = zip.outputStream as PassThrough;
  const fail = (error: Error) => output.destroy(error);
  let source: ReadStream | undefined;
  // Whoever reads the output learns of a failure, also of one that came before.
  output.on('error', () => {});
  zip.on('error', fail);
  for (const [name, content] of entries) {
    const options = { compress: !PACKED.test(name) };
    if (typeof content !== 'string') zip.addBuffer(content, name, options);
    else {
      zip.addReadStreamLazy(name, options, (use) => {
        source = createReadStream(content, { highWaterMark: CHUNK }).on('error', fail);
        use(null, source);
      });
    }
  }
  zip.end();
  try {
    await writeWhole(path, output);
  } finally {
    source?.destroy();
  }
}
