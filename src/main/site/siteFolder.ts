import { appendFileSync, existsSync, readFileSync, unlinkSync } from 'node:fs';
import { join } from 'node:path';
import { objectOrNull, objectsIn, parseJson, textsIn } from '@shared/json';
import { GENERATOR_TAG, SITE_HOME, SITE_MANIFEST, SITE_STYLES, SITE_UNFINISHED } from '@shared/site/manifest';
import { safeRelative } from '../export/names';

function textOrEmpty(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}

/** Whether the folder has a home page that belongs to none of our sites, finished or not. */
export function holdsForeignSite(root: string): boolean {
  if (!existsSync(join(root, SITE_HOME)) || existsSync(join(root, SITE_MANIFEST))) return false;
  const page = textOrEmpty(join(root, SITE_HOME));
  // A guide exported as one page has the tag too, and may have been renamed; it links no style sheet.
  return !(page.includes(GENERATOR_TAG) && page.includes(`href="${SITE_STYLES}"`));
}

/** The paths in the folder's manifest, unchecked; none when it is missing or damaged. */
export function listedFiles(root: string): string[] {
  const manifest = objectOrNull(parseJson(textOrEmpty(join(root, SITE_MANIFEST))));
  return textsIn(objectsIn(manifest?.files).map(({ path }) => path));
}

/** Called before each file is written, so that a killed export is cleaned up too. */
export function noteUnfinished(root: string, path: string): void {
  appendFileSync(join(root, SITE_UNFINISHED), `\n${JSON.stringify(path)}`);
}

/** The paths that exports wrote since the last finished one, unchecked. */
export function unfinishedFiles(root: string): string[] {
  return textsIn(
    textOrEmpty(join(root, SITE_UNFINISHED))
      .split('\n')
      .map((line) => parseJson(line)),
  );
}

/** Deletes the files of earlier exports that this one did not write again. */
export function removeStale(
  root: string,
  previous: readonly string[],
  written: ReadonlyMap<string, unknown>,
): void {
  for (const listed of previous) {
    try {
      const path = safeRelative(listed);
      if (!written.has(path)) unlinkSync(join(root, path));
    } catch {
      // A path that leads outside, a file that is gone or a folder in its place: nothing of ours to delete.
    }
  }
}
