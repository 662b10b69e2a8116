import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { fileName } from '@shared/fileName';
import { type JsonObject, textOr } from '@shared/json';
import { fromFolge } from '@shared/transfer/folge/fromFolge';
import { isPlainName } from '@shared/transfer/package/guidePackage';
import { sanitizePackage } from '@shared/transfer/package/sanitizePackage';
import { openForeign } from '../../db/check';
import type { Db } from '../../db/database';
import { PlainError } from '../../errors';
import type { LoadedPackage } from '../guidePackage';
import { screenshotSizes } from './folgeScreenshots';

const MAX_FOLDERS = 50;

const libraryFile = (root: string) => join(root, 'data', 'app.db');

export function hasFolgeLibrary(root: string): boolean {
  return existsSync(libraryFile(root));
}

/**
 * The guides of Folge's own library, the newest change first; Folge may go on running. Those that are not
 * chosen can only be listed: reading them whole takes long.
 */
export async function* readFolgeLibrary(
  root: string,
  chosen: (key: string) => boolean,
): AsyncGenerator<LoadedPackage> {
  if (!hasFolgeLibrary(root)) return;
  let db: Db | undefined;
  try {
    db = openForeign(libraryFile(root));
    yield* readGuides(db, root, chosen);
  } catch (error) {
    // The advice for failures of a database is about this application's own.
    const reason = error instanceof Error ? error.message : error;
    throw new PlainError(`Folge’s library couldn’t be read (${reason})`);
  } finally {
    db?.close();
  }
}

async function* readGuides(
  db: Db,
  root: string,
  chosen: (key: string) => boolean,
): AsyncGenerator<LoadedPackage> {
  const pathOf = folderPaths(db);
  const outlineOf = outlines(db);
  const stepsOf = db.prepare('SELECT * FROM steps WHERE guideId = ? ORDER BY orderId');
  for (const guide of rows(db, 'SELECT * FROM guides ORDER BY updatedAt DESC')) {
    const id = String(guide.id);
    const key = `folge#${id}`;
    const steps = chosen(key) ? (stepsOf.all(id) as JsonObject[]) : outlineOf(id);
    const image = (name: string) => readScreenshot(root, id, fileName(name));
    const sizeOf = await screenshotSizes(steps, image);
    const pkg = sanitizePackage(fromFolge(guide, steps, pathOf(id), sizeOf));
    yield { key, source: 'folge', file: '', pkg, image };
    // Many guides take long, and others wait for the core too.
    await setImmediate();
  }
}

async function readScreenshot(root: string, guideId: string, name: string): Promise<Buffer | null> {
  if (!isPlainName(guideId) || !isPlainName(name)) return null;
  const path = join(root, 'screenshots', guideId, name);
  return existsSync(path) ? readFile(path) : null;
}

const rows = (db: Db, query: string) => db.prepare(query).all() as JsonObject[];

/** Answers what a list of guides tells of the steps of one. */
function outlines(db: Db): (guideId: string) => JsonObject[] {
  const steps = new Map<string, JsonObject[]>();
  for (const step of rows(db, 'SELECT id, guideId, settings, markedToDelete FROM steps ORDER BY orderId')) {
    const guideId = String(step.guideId);
    const listed = steps.get(guideId);
    if (listed) listed.push(step);
    else steps.set(guideId, [step]);
  }
  return (guideId) => steps.get(guideId) ?? [];
}

/** Answers the titles of the folders around a guide, outermost first. */
function folderPaths(db: Db): (guideId: string) => string[] {
  const folders = new Map(
    rows(db, 'SELECT id, title, parentId FROM folders').map((folder) => [String(folder.id), folder]),
  );
  const folderOf = new Map(
    rows(db, 'SELECT guideId, folderId FROM foldersGuides').map(({ guideId, folderId }) => [
      String(guideId),
      String(folderId),
    ]),
  );
  return (guideId) => {
    const path: string[] = [];
    let folder = folders.get(folderOf.get(guideId) ?? '');
    while (folder && path.length < MAX_FOLDERS) {
      path.unshift(textOr(folder.title, ''));
      folder = folders.get(String(folder.parentId));
    }
    return path;
  };
}
