import { existsSync, mkdirSync, rmSync, statSync } from 'node:fs';
import { basename, isAbsolute, join, relative } from 'node:path';
import type {
  BackupFileInfo,
  BackupFileMeta,
  BackupPreferences,
  LocalBackupStatus,
} from '@shared/transfer/backups';
import { PlainError } from '../../errors';
import { addWhole } from '../../export/files';
import { isSamePath } from '../../samePath';
import type { LoadedPackage } from '../guidePackage';
import type { BackupSource } from './backupFile';
import { AUTO, backupFileName, backupsIn } from './backupFolder';
import { backupGuides } from './backupGuides';
import { BACKUP_STATE, type BackupState, readBackupState, writeBackupState } from './backupState';
import { type BackupWork, backupWork } from './backupWork';
import { cancelRestore, requestRestore } from './fullRestore';

const HOUR = 60 * 60 * 1000;

interface BackupUses extends BackupSource {
  settings: () => BackupPreferences;
  /** Done in this thread if not told otherwise. */
  work?: BackupWork;
  clock?: () => Date;
}

/** Copies of the whole library: made on time or when asked for, listed and pruned. */
export class BackupService {
  /** Learns of every new backup. */
  afterCreate: (backup: BackupFileInfo) => void = () => {};
  private readonly work: BackupWork;
  private readonly now: () => Date;
  private readonly stateFile: string;
  private writing: Promise<BackupFileInfo> | null = null;

  constructor(private readonly uses: BackupUses) {
    this.work = uses.work ?? backupWork;
    this.now = uses.clock ?? (() => new Date());
    this.stateFile = join(uses.userData, BACKUP_STATE);
  }

  folder(): string {
    return this.uses.settings().folder.trim() || join(this.uses.userData, 'Backups');
  }

  /** Newest first. */
  list(): BackupFileInfo[] {
    const { files } = this.readState();
    return backupsIn(this.folder())
      .map(({ path, name, size, time }) => ({
        path,
        name,
        size,
        createdAt: new Date(time).toISOString(),
        auto: name.includes('(auto)'),
        guides: -1,
        steps: -1,
        ...files[path],
      }))
      .sort((a, b) => b.createdAt.localeCompare(a.createdAt));
  }

  find(path: string): BackupFileInfo | null {
    return this.list().find((backup) => isSamePath(backup.path, path)) ?? null;
  }

  /** Takes in a backup that this computer did not write. */
  adopt(path: string, meta: BackupFileMeta): void {
    this.changeState((state) => {
      state.files[path] = meta;
    });
  }

  /** Null while automatic backups are off. */
  nextRunAt(): string | null {
    const { auto, intervalHours } = this.uses.settings();
    if (!auto) return null;
    const now = this.now();
    const last = Date.parse(this.readState().lastRunAt ?? '');
    // A last time that is still to come was written while the clock was wrong.
    return (last <= now.getTime() ? new Date(last + intervalHours * HOUR) : now).toISOString();
  }

  status(): LocalBackupStatus {
    const { lastRunAt, lastError } = this.readState();
    return {
      folder: this.folder(),
      lastRunAt,
      lastError,
      nextRunAt: this.nextRunAt(),
      running: this.writing !== null,
      backups: this.list(),
    };
  }

  /** One at a time: whoever asks while a backup is being written gets that one. */
  create(auto = false): Promise<BackupFileInfo> {
    this.writing ??= this.write(auto).finally(() => {
      this.writing = null;
    });
    return this.writing;
  }

  /** Makes an automatic backup when one is due. Its failure is part of the status. */
  async tick(): Promise<void> {
    const due = this.nextRunAt();
    if (due && !this.writing && due <= this.now().toISOString()) await this.create(true).catch(() => {});
  }

  /**
   * Removes the oldest automatic backups that this computer made; never `newest`. Other computers may use the folder
   * too, and a download from the cloud was asked for.
   */
  prune(newest?: string): void {
    const { files } = this.readState();
    const own = this.list().filter(({ path, name }) => files[path]?.auto && name.endsWith(AUTO));
    const others = own.filter(({ path }) => path !== newest);
    const keep = Math.max(this.uses.settings().keep, 1) - (own.length - others.length);
    for (const { path } of others.slice(keep)) this.remove(path);
  }

  /** The guides in a backup; only the chosen ones can be imported. */
  open(path: string, chosen?: (key: string) => boolean): AsyncIterable<LoadedPackage> {
    return backupGuides(path, this.work, chosen);
  }

  /** A restore moves the data folder away with all that is in it. */
  assertOutsideLibrary(folder: string): void {
    const way = relative(this.uses.dataDir, folder);
    if (!way.startsWith('..') && !isAbsolute(way))
      throw new PlainError('Choose a folder outside Dovra’s data folder: restoring a backup replaces it.');
  }

  /** The backup takes the library's place at the next start. */
  scheduleRestore(path: string): void {
    if (!existsSync(path)) throw new PlainError('That backup no longer exists');
    requestRestore(this.uses.userData, path);
  }

  cancelRestore(): void {
    cancelRestore(this.uses.userData);
  }

  readState(): BackupState {
    return readBackupState(this.stateFile);
  }

  writeState(state: BackupState): void {
    writeBackupState(this.stateFile, state);
  }

  /** Starts from what is stored now, so that no change made meanwhile is lost. */
  private changeState(change: (state: BackupState) => void): void {
    const state = this.readState();
    change(state);
    this.writeState(state);
  }

  private async write(auto: boolean): Promise<BackupFileInfo> {
    try {
      const at = this.now();
      const folder = this.folder();
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      const { dataDir, userData, version } = this.uses;
      const source = { dataDir, userData, version };
      let meta: BackupFileMeta = { createdAt: at.toISOString(), auto, guides: -1, steps: -1 };
      // When another computer took the name, that of the next second is as good.
      const pathFor = (taken: number) =>
        join(folder, backupFileName(new Date(at.getTime() + taken * 1000), auto));
      const path = await addWhole(pathFor, async (beside) => {
        meta = await this.work.writeBackup(beside, source, meta);
      });
      this.changeState((state) => {
        state.lastRunAt = meta.createdAt;
        state.lastError = null;
        state.files[path] = meta;
      });
      if (auto) this.prune(path);
      const backup = { path, name: basename(path), size: statSync(path).size, ...meta };
      this.announce(backup);
      return backup;
    } catch (error) {
      this.noteFailure(error, auto);
      throw error;
    }
  }

  /** A backup is made, whatever becomes of those who learn of it. */
  private announce(backup: BackupFileInfo): void {
    try {
      this.afterCreate(backup);
    } catch (error) {
      console.error('[backup] A new backup was not passed on', error);
    }
  }

  private noteFailure(error: unknown, auto: boolean): void {
    try {
      this.changeState((state) => {
        state.lastError = error instanceof Error ? error.message : String(error);
        // The next automatic backup waits as long as after one that succeeded.
        if (auto) state.lastRunAt = this.now().toISOString();
      });
    } catch (second) {
      // A full disk takes neither the backup nor the note; the first error counts.
      console.error('[backup] A failure could not be noted', second);
    }
  }

  private remove(path: string): void {
    try {
      rmSync(path, { force: true });
      this.changeState((state) => {
        delete state.files[path];
      });
    } catch (error) {
      console.error('[backup] An old backup could not be removed', error);
    }
  }
}
