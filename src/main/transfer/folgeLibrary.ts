import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileName } from '@shared/fileName';
import { fromFolge } from '@shared/folge/fromFolge';
import type { Fields } from '@shared/folge/values';
import { textOr } from '@shared/json';
import { isPlainName } from '@shared/package/guidePackage';
import { sanitizePackage } from '@shared/package/sanitizePackage';
import { openForeign } from '../db/check';
import type { Db } from '../db/database';
import { PlainError } from '../errors';
import { screenshotSizes } from './folgeScreenshots';
import type { LoadedPackage } from './guidePackage';

const MAX_FOLDERS = 50;

interface FolgeGuide {
  id: string;
  guide: Fields;
  steps: Fields[];
  folderPath: string[];
}

const libraryFile = (root: string) => join(root, 'data', 'app.db');

export function hasFolgeLibrary(root: string): boolean {
  return existsSync(libraryFile(root));
}

/**
 * The guides of Folge's own library, the newest change first. Folge may go on running. Placing clicks takes
 * reading the screenshots, so it is done only for the guides that come with them.
 */
export async function readFolgeLibrary(
  root: string,
  withClicks: (key: string) => boolean,
): Promise<LoadedPackage[]> {
  if (!hasFolgeLibrary(root)) return [];
  const packages: LoadedPackage[] = [];
  for (const { id, guide, steps, folderPath } of readGuides(root)) {
    const image = (name: string) => readScreenshot(root, id, fileName(name));
    const key = `folge#${id}`;
    const sizeOf = withClicks(key) ? await screenshotSizes(steps, image) : () => null;
    packages.push({
      key,
      source: 'folge',
      file: '',
      pkg: sanitizePackage(fromFolge(guide, steps, folderPath, sizeOf)),
      image,
    });
  }
  return packages;
}

async function readScreenshot(root: string, guideId: string, name: string): Promise<Buffer | null> {
  if (!isPlainName(guideId) || !isPlainName(name)) return null;
  const path = join(root, 'screenshots', guideId, name);
  return existsSync(path) ? readFile(path) : null;
}

function readGuides(root: string): FolgeGuide[] {
  let db: Db | undefined;
  try {
    db = openForeign(libraryFile(root));
    const pathOf = folderPaths(db);
    const folderOf = new Map(rows(db, 'SELECT guideId, folderId FROM foldersGuides').map(link));
    const stepsOf = db.prepare('SELECT * FROM steps WHERE guideId = ? ORDER BY orderId');
    return rows(db, 'SELECT * FROM guides ORDER BY updatedAt DESC').map((guide) => {
      const id = String(guide.id);
      return { id, guide, steps: stepsOf.all(id) as Fields[], folderPath: pathOf(folderOf.get(id)) };
    });
  } catch (error) {
    const reason = error instanceof Error ? error.message : error;
    throw new PlainError(`Folge’s library couldn’t be read (${reason})`);
  } finally {
    db?.close();
  }
}

const rows = (db: Db, query: string) => db.prepare(query).all() as Fields[];

const link = ({ guideId, folderId }: Fields) => [String(guideId), String(folderId)] as const;

/** Answers the titles of a folder and those around it, outermost first. */
function folderPaths(db: Db): (id: string | undefined) => string[] {
  const folders = new Map(
    rows(db, 'SELECT id, title, parentId FROM folders').map((folder) => [String(folder.id), folder]),
  );
  return (id) => {
    const path: string[] = [];
    let folder = folders.get(id ?? '');
    while (folder && path.length < MAX_FOLDERS) {
      path.unshift(textOr(folder.title, ''));
      folder = folders.get(String(folder.parentId));
    }
    return path;
  };
}
