import { cpSync, existsSync, mkdirSync, rmSync } from 'node:fs';
import { join, normalize, sep } from 'node:path';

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
