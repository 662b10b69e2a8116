import { randomUUID } from 'node:crypto';
import type { Folder } from '@shared/records';
import { type Clock, type Db, nowIso, placeholders, transaction } from './database';
import { GuideRepo } from './guides';
import { type Row, toFolder } from './rows';

/** Parent links never form a cycle: a folder is never moved into itself or below itself. */
export class FolderRepo {
  constructor(
    private readonly db: Db,
    private readonly now: Clock = nowIso,
  ) {}

  list(): Folder[] {
    const rows = this.db.prepare('SELECT * FROM folders ORDER BY title COLLATE NOCASE, created_at').all();
    return (rows as Row[]).map(toFolder);
  }

  get(id: string): Folder | null {
    const row = this.db.prepare('SELECT * FROM folders WHERE id = ?').get(id) as Row | undefined;
    return row ? toFolder(row) : null;
  }

  require(id: string): Folder {
    const folder = this.get(id);
    if (!folder) throw new Error(`Folder not found: ${id}`);
    return folder;
  }

  create(title: string, parentId: string | null = null): Folder {
    const cleaned = cleanTitle(title);
    if (parentId !== null) this.require(parentId);
    const id = randomUUID();
    const time = this.now();
    this.db
      .prepare('INSERT INTO folders (id, title, parent_id, created_at, updated_at) VALUES (?, ?, ?, ?, ?)')
      .run(id, cleaned, parentId, time, time);
    return this.require(id);
  }

  rename(id: string, title: string): Folder {
    return this.set(id, 'title', cleanTitle(title));
  }

  setKeepOffSites(id: string, keepOff: boolean): Folder {
    return this.set(id, 'keep_off_sites', keepOff ? 1 : 0);
  }

  /** Without a parent the folder goes to the top level. */
  move(id: string, parentId: string | null = null): Folder {
    this.require(id);
    if (parentId !== null) {
      this.require(parentId);
      if (this.descendantIds(id).includes(parentId)) {
        throw new Error('A folder cannot be moved into itself or one of its subfolders');
      }
    }
    return this.set(id, 'parent_id', parentId);
  }

  private set(id: string, column: 'title' | 'keep_off_sites' | 'parent_id', value: string | number | null) {
    this.require(id);
    this.db
      .prepare(`UPDATE folders SET ${column} = ?, updated_at = ? WHERE id = ?`)
      .run(value, this.now(), id);
    return this.require(id);
  }

  /** The folder itself and every folder nested under it. */
  descendantIds(id: string): string[] {
    return this.db
      .prepare(
        `WITH RECURSIVE found(id) AS (
           SELECT id FROM folders WHERE id = ?
           UNION
           SELECT folders.id FROM folders JOIN found ON folders.parent_id = found.id
         )
         SELECT id FROM found`,
      )
      .pluck()
      .all(id) as string[];
  }

  /**
   * Deletes the folder and those nested under it. Their guides move to the top level, or go too: then
   * the answer names them, and their image folders are the caller's to remove.
   */
  delete(id: string, deleteGuides: boolean): string[] {
    this.require(id);
    return transaction(this.db, () => {
      const folders = this.descendantIds(id);
      const inside = this.db
        .prepare(`SELECT id FROM guides WHERE folder_id IN (${placeholders(folders.length)})`)
        .pluck();
      const deleted = deleteGuides ? (inside.all(...folders) as string[]) : [];
      new GuideRepo(this.db, this.now).delete(deleted);
      this.db.prepare('DELETE FROM folders WHERE id = ?').run(id);
      return deleted;
    });
  }
}

function cleanTitle(title: string): string {
  const cleaned = title.trim();
  if (!cleaned) throw new Error('Folder title cannot be empty');
  return cleaned;
}
