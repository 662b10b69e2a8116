import {
  appendFileSync,
  closeSync,
  existsSync,
  fsyncSync,
  ftruncateSync,
  lstatSync,
  mkdirSync,
  openSync,
  readFileSync,
  rmdirSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { chmod, copyFile, open } from 'node:fs/promises';
import { join } from 'node:path';
import type { RecordingPreview, RecordingRecovery, VideoExtension } from '@shared/recording';
import { PlainError } from '../errors';
import { replaceWhole } from '../export/files';
import { readFragments } from './fragments';

const LARGEST_DRAFT = 2 ** 31;
const LARGEST_CHUNK = 8 << 20;
const LARGEST_CREATED_FILE = 1024;
const RETENTION_MS = 7 * 24 * 3_600_000;
const EXTENSIONS = ['mp4', 'webm'] as const;
const MIME_TYPE = /^video\/(webm|mp4)(;codecs=[A-Za-z0-9., -]+)?$/;
const OWNER_ONLY = 0o600;
const NEW_FILE = 0o666;

const entryAt = (path: string) => lstatSync(path, { throwIfNoEntry: false });

/** The one recording on disk. Chunks go straight to its file, so that it outlives a crash. */
export class RecordingDraft {
  private readonly dir: string;
  private readonly createdFile: string;
  private file: number | null = null;
  private size = 0;
  private extension: VideoExtension = 'webm';
  /** Closed, and may be previewed, saved or read. */
  private ready = false;
  /** Belongs to this run: being written, finished or recovered. */
  private loaded = false;

  constructor(
    root: string,
    private readonly limit = LARGEST_DRAFT,
  ) {
    this.dir = join(root, 'draft');
    this.createdFile = join(this.dir, 'created.json');
  }

  get active(): boolean {
    return this.loaded && !this.ready;
  }

  get path(): string {
    if (!this.loaded) throw new PlainError('No recording to save.');
    return this.videoFile(this.extension);
  }

  begin(mime: string): void {
    if (this.loaded || this.recovery()) throw new PlainError('Save or discard your current recording first.');
    if (typeof mime !== 'string' || !MIME_TYPE.test(mime))
      throw new PlainError('Unsupported recording format.');
    this.extension = mime.startsWith('video/mp4') ? 'mp4' : 'webm';
    this.ensureDirectory();
    this.loaded = true;
    try {
      this.file = openSync(this.path, 'ax', OWNER_ONLY);
      writeFileSync(this.createdFile, JSON.stringify({ createdAt: new Date().toISOString() }), {
        mode: OWNER_ONLY,
      });
    } catch (error) {
      this.discard();
      throw error;
    }
    this.size = 0;
    this.ready = false;
  }

  append(bytes: Uint8Array): void {
    if (this.file === null || this.ready) throw new PlainError('No recording is in progress.');
    if (!(bytes instanceof Uint8Array) || bytes.length > LARGEST_CHUNK)
      throw new PlainError('Recording chunk is too large.');
    if (this.size + bytes.length > this.limit)
      throw new PlainError('Recording reached the 2 GB limit. Save this video before recording more.');
    try {
      appendFileSync(this.file, bytes);
    } catch (error) {
      // A full disk takes a part of the chunk before it fails.
      ftruncateSync(this.file, this.size);
      throw error;
    }
    this.size += bytes.length;
  }

  finish(url: string): RecordingPreview {
    if (!this.loaded || this.size === 0) throw new PlainError('The recording is empty. Please try again.');
    if (!this.ready) {
      this.close();
      this.cutTornEnd();
      this.ready = true;
    }
    return { url, bytes: this.size, extension: this.extension };
  }

  /** Leaves the draft on disk for a recovery, unless it is empty. */
  preserve(): void {
    const empty = this.loaded && this.size === 0;
    try {
      this.close();
    } finally {
      this.loaded = false;
      this.ready = false;
    }
    if (empty) this.discard();
  }

  /** The draft that was left behind. One that is empty or expired is deleted. */
  recovery(now = Date.now()): RecordingRecovery | null {
    if (this.loaded || !entryAt(this.dir)) return null;
    this.refuseLinkedFolder();
    for (const extension of EXTENSIONS) {
      const video = entryAt(this.videoFile(extension));
      if (!video) continue;
      if (!video.isFile() || video.size > this.limit)
        throw new PlainError('The recording draft cannot be opened safely.');
      const createdAt = this.storedCreationTime() ?? video.mtime.toISOString();
      if (video.size === 0 || now - Date.parse(createdAt) > RETENTION_MS) break;
      return { bytes: video.size, extension, createdAt };
    }
    this.discard();
    return null;
  }

  recover(url: string): RecordingPreview {
    const found = this.recovery();
    if (!found) throw new PlainError('No recording is available to recover.');
    this.extension = found.extension;
    this.size = found.bytes;
    this.cutTornEnd();
    this.loaded = true;
    this.ready = true;
    return { ...this.finish(url), recovered: true };
  }

  async copyTo(destination: string): Promise<void> {
    if (!this.ready || !existsSync(this.path)) throw new PlainError('Stop the recording before saving.');
    await replaceWhole(destination, async (beside) => {
      await copyFile(this.path, beside);
      // The copy has the draft's rights.
      await chmod(beside, NEW_FILE & ~process.umask());
      // The draft is deleted next, so the copy has to be on the disk.
      const copy = await open(beside, 'r');
      await copy.sync().finally(() => copy.close());
    });
  }

  discard(): void {
    this.close();
    this.refuseLinkedFolder();
    for (const path of [...EXTENSIONS.map((extension) => this.videoFile(extension)), this.createdFile])
      rmSync(path, { force: true });
    try {
      rmdirSync(this.dir);
    } catch (error) {
      if (!['ENOENT', 'ENOTEMPTY'].includes((error as NodeJS.ErrnoException).code ?? '')) throw error;
    }
    this.loaded = false;
    this.size = 0;
    this.ready = false;
  }

  private close(): void {
    const { file } = this;
    if (file === null) return;
    this.file = null;
    try {
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
  }

  /** Players refuse an MP4 file that ends inside a fragment, as after a crash or a failed write. */
  private cutTornEnd(): void {
    if (this.extension !== 'mp4') return;
    const path = this.videoFile('mp4');
    const file = readFragments(path);
    if (!file?.torn) return;
    const { end } = file.fragments.at(-1)!;
    truncateSync(path, end);
    this.size = end;
  }

  private storedCreationTime(): string | null {
    try {
      const entry = lstatSync(this.createdFile);
      if (!entry.isFile() || entry.size > LARGEST_CREATED_FILE) return null;
      const { createdAt } = JSON.parse(readFileSync(this.createdFile, 'utf8'));
      return typeof createdAt === 'string' && !Number.isNaN(Date.parse(createdAt)) ? createdAt : null;
    } catch {
      return null;
    }
  }

  private ensureDirectory(): void {
    mkdirSync(this.dir, { recursive: true });
    this.refuseLinkedFolder();
  }

  private refuseLinkedFolder(): void {
    if (entryAt(this.dir)?.isSymbolicLink())
      throw new PlainError('The recording draft folder is not safe to use.');
  }

  private videoFile(extension: VideoExtension): string {
    return join(this.dir, `recording.${extension}`);
  }
}
