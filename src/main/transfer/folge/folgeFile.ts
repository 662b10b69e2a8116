import { fileName } from '@shared/fileName';
import { objectOrNull, objectsIn } from '@shared/json';
import { folgeGuideId, fromFolge } from '@shared/transfer/folge/fromFolge';
import { LIMITS } from '@shared/transfer/package/limits';
import { sanitizePackage } from '@shared/transfer/package/sanitizePackage';
import { PlainError } from '../../errors';
import type { LoadedPackage } from '../guidePackage';
import { Archive, MAX_ENTRY } from '../zip/archive';
import { screenshotSizes } from './folgeScreenshots';

const FOLDER = 'screenshots/';

/** A guide that Folge exported to a file. */
export async function readFolgeFile(path: string): Promise<LoadedPackage> {
  const archive = await Archive.open(path, (name) =>
    name === 'data.json' || name.startsWith(FOLDER) ? MAX_ENTRY : null,
  );
  const data = objectOrNull(await archive.json('data.json'));
  const guide = objectOrNull(data?.guide);
  if (!guide) throw new PlainError('This isn’t a Folge guide file (data.json is missing)');
  // Converting more would block the core for steps that are not kept.
  const steps = objectsIn(data?.steps).slice(0, LIMITS.steps);
  // Steps name their pictures by paths of the computer that they were taken on.
  const image = (name: string) => archive.read(FOLDER + fileName(name));
  return {
    // A guide without an id gets another one with each reading.
    key: `${path}#${folgeGuideId(guide)}`,
    source: 'folge',
    file: path,
    pkg: sanitizePackage(fromFolge(guide, steps, [], await screenshotSizes(steps, image))),
    image,
  };
}
