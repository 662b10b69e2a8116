import { DocumentError } from '../document';
import { unpackEntry, zipEntries } from './zipEntries';

export const XML_PARTS = {
  document: 'word/document.xml',
  styles: 'word/styles.xml',
  numbering: 'word/numbering.xml',
  relationships: 'word/_rels/document.xml.rels',
  core: 'docProps/core.xml',
};
const MAX_XML = 64 << 20;
const MAX_MEDIA = 50 << 20;
const MAX_UNPACKED = 400 << 20;

const isMedia = (name: string) => /^word\/media\/[^/]+$/.test(name);
const isWanted = (name: string) => isMedia(name) || Object.values(XML_PARTS).includes(name);
const roomFor = (name: string, used: number) =>
  Math.min(isMedia(name) ? MAX_MEDIA : MAX_XML, MAX_UNPACKED - used);

/** Null when the package declares too much, or really holds too much. */
async function unpackWithinLimits(bytes: Uint8Array): Promise<Map<string, Uint8Array> | null> {
  const entries = zipEntries(bytes, isWanted);
  let declared = 0;
  for (const { name, declaredSize } of entries) {
    if (declaredSize > roomFor(name, declared)) return null;
    declared += declaredSize;
  }
  const files = new Map<string, Uint8Array>();
  let used = 0;
  for (const entry of entries) {
    const file = await unpackEntry(entry, roomFor(entry.name, used));
    if (!file) return null;
    used += file.length;
    files.set(entry.name, file);
  }
  return files;
}

/** The XML parts and pictures of a Word package, by path. */
export async function unpackDocx(bytes: Uint8Array): Promise<Map<string, Uint8Array>> {
  const files = await unpackWithinLimits(bytes).catch(() => undefined);
  if (files === null) throw new DocumentError('This Word document is too large to import.');
  if (!files?.get(XML_PARTS.document)?.length)
    throw new DocumentError('This file isn’t a Word document (.docx)');
  return files;
}
