import { cpSync, existsSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join, normalize, sep } from 'node:path';

const UNFINISHED = '.unfinished';

/** The image folders of the guides. Ids and names come unchecked from pages and imports: each is kept inside. */
export class GuideFiles {
  constructor(private readonly root: string) {}

  dirFor(guideId: string): string {
    const dir = inside(this.root, guideId);
    if (!dir) throw new Error(`Invalid guide id: ${guideId}`);
    return dir;
  }

  ensureDir(guideId: string): string {
    const dir = this.dirFor(guideId);
    mkdirSync(dir, { recursive: true });
    return dir;
  }

  /**
   * Notes that pictures are written for a guide that is not in the library yet. Returns the function that takes
   * the note back.
   */
  noteUnfinished(guideId: string): () => void {
    const dir = this.dirFor(guideId);
    if (existsSync(dir)) return () => {};
    mkdirSync(this.root, { recursive: true });
    writeFileSync(dir + UNFINISHED, '');
    return () => rmSync(dir + UNFINISHED, { force: true });
  }

  /** Removes the pictures of guides that never came to be, because the run that made them was cut off. */
  removeUnfinished(isGuide: (id: string) => boolean): void {
    const notes = existsSync(this.root) ? readdirSync(this.root) : [];
    for (const note of notes.filter((name) => name.endsWith(UNFINISHED))) {
      const guideId = basename(note, UNFINISHED);
      if (!isGuide(guideId)) this.removeGuide(guideId);
      rmSync(join(this.root, note));
    }
  }

  pathFor(guideId: string, file: string): string {
    const path = inside(this.dirFor(guideId), file);
    if (!path) throw new Error(`Invalid image path: ${file}`);
    return path;
  }

  copyGuide(fromId: string, toId: string): void {
    const from = this.dirFor(fromId);
    if (existsSync(from)) cpSync(from, this.dirFor(toId), { recursive: true });
  }

  copyFile(fromGuideId: string, toGuideId: string, file: string, newName = file): void {
    const from = this.pathFor(fromGuideId, file);
    if (existsSync(from)) cpSync(from, this.pathFor(toGuideId, newName));
  }

  removeGuide(guideId: string): void {
    rmSync(this.dirFor(guideId), { recursive: true, force: true });
  }

  removeFile(guideId: string, file: string): void {
    rmSync(this.pathFor(guideId, file), { force: true });
  }
}

function inside(dir: string, name: string): string | null {
  const path = join(dir, name);
  return path.startsWith(normalize(dir + sep)) && path !== normalize(dir + sep) ? path : null;
}
