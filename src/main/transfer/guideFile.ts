import { existsSync } from 'node:fs';
import { objectOrNull, textOr } from '@shared/json';
import { type GuidePackage, isPlainName, pictureNames } from '@shared/transfer/package/guidePackage';
import { sanitizePackage } from '@shared/transfer/package/sanitizePackage';
import { nowIso } from '../db/database';
import { PlainError } from '../errors';
import type { GuideFiles } from '../library/files';
import { MAX_IMAGE_BYTES } from '../library/images';
import type { LoadedPackage } from './guidePackage';
import { Archive } from './zip/archive';
import { writeArchive } from './zip/writeArchive';

export const GUIDE_FILE_EXT = 'dovra';
const GUIDE_FORMAT = 'dovra-guide';
const VERSION = 1;
const MAX_JSON_ENTRY = 256 * 1024 * 1024;

/** Names of pictures and the paths of their files. */
export type PictureFiles = ReadonlyMap<string, string>;

/**
 * The pictures that the package shows. The guide's folder also holds those of deleted steps, which must not
 * leave with it.
 */
export function packagePictures(files: GuideFiles, { guide, steps }: GuidePackage): PictureFiles {
  const named = [...pictureNames(steps)].filter(isPlainName);
  const paths = named.map((name) => [name, files.pathFor(guide.id, name)] as const);
  return new Map(paths.filter(([, path]) => existsSync(path)));
}

export async function writeGuideFile(
  path: string,
  pkg: GuidePackage,
  images: PictureFiles,
  appVersion: string,
): Promise<void> {
  const manifest = {
    format: GUIDE_FORMAT,
    version: VERSION,
    app: `Dovra ${appVersion}`,
    exportedAt: nowIso(),
  };
  await writeArchive(path, [
    ['manifest.json', Buffer.from(JSON.stringify(manifest, null, 2))],
    ['guide.json', Buffer.from(JSON.stringify(pkg))],
    ...[...images].map(([name, file]) => [`images/${name}`, file] as const),
  ]);
}

function entryLimit(name: string): number | null {
  if (name === 'manifest.json' || name === 'guide.json') return MAX_JSON_ENTRY;
  return name.startsWith('images/') && isPlainName(name.slice(7)) ? MAX_IMAGE_BYTES : null;
}

export async function readGuideFile(path: string): Promise<LoadedPackage> {
  const archive = await Archive.open(path, entryLimit);
  const manifest = objectOrNull(await archive.json('manifest.json'));
  if (manifest?.format !== GUIDE_FORMAT) throw new PlainError('This isn’t a Dovra guide file');
  if (typeof manifest.version === 'number' && manifest.version > VERSION)
    throw new PlainError('This guide was saved by a newer Dovra. Update Dovra to open it.');
  const content = objectOrNull(await archive.json('guide.json'));
  return {
    // A guide without an id gets another one with each reading.
    key: `${path}#${textOr(objectOrNull(content?.guide)?.id, '')}`,
    source: 'dovra',
    file: path,
    pkg: sanitizePackage(content),
    image: (name) => archive.read(`images/${name}`),
  };
}
