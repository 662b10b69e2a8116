import { DocumentError } from '../document';
import { descendants, parseXml, type XmlElement } from '../xml';
import { unpackEntry, zipEntries } from './zipEntries';

const MAX_XML = 64 << 20;
const MAX_MEDIA = 50 << 20;
const MAX_UNPACKED = 400 << 20;

type Files = Map<string, Uint8Array>;

export interface WordPackage {
  document: XmlElement;
  styles: XmlElement;
  numbering: XmlElement;
  core: XmlElement;
  /** The paths and web addresses that the document refers to by an id. */
  targets: Map<string | undefined, string>;
  files: Files;
}

export const notWord = () => new DocumentError('This file isn’t a Word document (.docx)');
const tooLarge = () => new DocumentError('This Word document is too large to import.');

const isMedia = (name: string) => /(?:^|\/)media\/[^/]+$/.test(name);
const roomFor = (name: string, used: number) =>
  Math.min(isMedia(name) ? MAX_MEDIA : MAX_XML, MAX_UNPACKED - used);
const xmlOf = (files: Files, path: string) => parseXml(new TextDecoder().decode(files.get(path)));

/** Fails when the package declares too much, or really holds too much. */
async function unpack(bytes: Uint8Array, files: Files, isWanted: (name: string) => boolean): Promise<void> {
  const entries = zipEntries(bytes, isWanted);
  let used = [...files.values()].reduce((sum, { length }) => sum + length, 0);
  let declared = used;
  for (const { name, declaredSize } of entries) {
    if (declaredSize > roomFor(name, declared)) throw tooLarge();
    declared += declaredSize;
  }
  for (const entry of entries) {
    const file = await unpackEntry(entry, roomFor(entry.name, used));
    if (!file) throw tooLarge();
    used += file.length;
    files.set(entry.name, file);
  }
}

/** What a part refers to, or the package itself for an empty path. */
async function relationships(bytes: Uint8Array, files: Files, part = '') {
  const folder = part.slice(0, part.lastIndexOf('/') + 1);
  const path = `${folder}_rels/${part.slice(folder.length)}.rels`;
  await unpack(bytes, files, (name) => name === path);
  const all = descendants(xmlOf(files, path), 'Relationship').map(({ attrs }) => {
    const target = attrs.get('Target') ?? '';
    const isAddress = attrs.get('TargetMode') === 'External';
    const inside = target.startsWith('/') ? target.slice(1) : folder + target.replace(/^\.\//, '');
    return { id: attrs.get('Id'), type: attrs.get('Type'), target: isAddress ? target : inside };
  });
  /** The strict variant of the format has other types, which end alike. */
  const find = (type: string, usual: string) =>
    all.find((one) => one.type?.endsWith(`/${type}`))?.target ?? folder + usual;
  return { all, find, folder };
}

async function unpackParts(bytes: Uint8Array, files: Files) {
  const outer = await relationships(bytes, files);
  const document = outer.find('officeDocument', 'word/document.xml');
  const { all, find, folder } = await relationships(bytes, files, document);
  const paths = {
    document,
    styles: find('styles', 'styles.xml'),
    numbering: find('numbering', 'numbering.xml'),
    core: outer.find('core-properties', 'docProps/core.xml'),
  };
  const wanted = Object.values(paths);
  await unpack(
    bytes,
    files,
    (name) => wanted.includes(name) || (isMedia(name) && name.startsWith(`${folder}media/`)),
  );
  return { paths, targets: new Map(all.map(({ id, target }) => [id, target])) };
}

export async function unpackDocx(bytes: Uint8Array): Promise<WordPackage> {
  const files: Files = new Map();
  const { paths, targets } = await unpackParts(bytes, files).catch((cause) => {
    throw cause instanceof DocumentError ? cause : notWord();
  });
  if (!files.get(paths.document)?.length) throw notWord();
  return {
    document: xmlOf(files, paths.document),
    styles: xmlOf(files, paths.styles),
    numbering: xmlOf(files, paths.numbering),
    core: xmlOf(files, paths.core),
    targets,
    files,
  };
}
