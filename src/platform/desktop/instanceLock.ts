import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  watch,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';

interface HandOver {
  args: string[];
  workingDirectory: string;
}

/** How long a start waits for a busy holder before it leaves its message behind and ends. */
const PATIENCE_MS = 5000;
const LOOK_MS = 10;
/** Waiting for it to change, which it never does, stops the thread: this start does nothing else. */
const still = new Int32Array(new SharedArrayBuffer(4));

/**
 * One running application per folder. The lock is the kernel's own lock on a small database file, so it ends
 * with its process however that ends. A start that finds it taken leaves a message in an owner-only folder.
 */
export class InstanceLock {
  private held: Database.Database | null = null;
  private stopWatching: (() => void) | null = null;
  private readonly inbox: string;

  constructor(
    private readonly folder: string,
    private readonly onHandOver: (message: HandOver) => void,
  ) {
    this.inbox = join(folder, 'starts');
  }

  /** True when this process now holds the lock; false when the holder took (or will take) the message. */
  acquire(message: HandOver): boolean {
    if (this.held) return true;
    mkdirSync(this.inbox, { recursive: true, mode: 0o700 });
    chmodSync(this.inbox, 0o700);
    if (this.tryLock()) return true;

    const letter = join(this.inbox, `${process.pid}.json`);
    writeFileSync(`${letter}.part`, JSON.stringify(message), { mode: 0o600 });
    renameSync(`${letter}.part`, letter);
    // A holder that is just ending no longer reads its messages: this start then takes its place.
    for (let waited = 0; waited < PATIENCE_MS && existsSync(letter); waited += LOOK_MS) {
      if (this.tryLock()) {
        rmSync(letter, { force: true });
        return true;
      }
      Atomics.wait(still, 0, 0, LOOK_MS);
    }
    return false;
  }

  listen(): void {
    this.stopWatching = this.watchInbox();
    setImmediate(() => this.collect());
  }

  /** Leaves later messages to the next holder. */
  stopListening(): void {
    this.stopWatching?.();
    this.stopWatching = null;
  }

  private tryLock(): boolean {
    const database = new Database(join(this.folder, 'running.lock'), { timeout: 0 });
    try {
      database.pragma('journal_mode = MEMORY');
      database.exec('BEGIN IMMEDIATE');
    } catch (error) {
      database.close();
      if ((error as { code?: string }).code === 'SQLITE_BUSY') return false;
      throw error;
    }
    this.held = database;
    this.listen();
    return true;
  }

  private watchInbox(): () => void {
    const collect = () => this.collect();
    try {
      const watcher = watch(this.inbox, collect);
      return () => watcher.close();
    } catch {
      // The system grants each person only so many watches, and other programs may have used them up.
      const timer = setInterval(collect, 500);
      return () => clearInterval(timer);
    }
  }

  private collect(): void {
    if (!this.stopWatching) return;
    try {
      for (const name of readdirSync(this.inbox).filter((each) => each.endsWith('.json'))) {
        const letter = join(this.inbox, name);
        const text = readFileSync(letter, 'utf8');
        rmSync(letter);
        this.onHandOver(JSON.parse(text));
      }
    } catch (error) {
      console.error('[platform] The message of another start could not be read', error);
    }
  }
}
