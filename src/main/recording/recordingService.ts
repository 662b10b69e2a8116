import { randomUUID } from 'node:crypto';
import { readFile, stat } from 'node:fs/promises';
import type {
  AppWindow,
  Caller,
  CaptureSource,
  SaveDialogOptions,
  SourcesOptions,
  WebContents,
} from '@platform';
import type { ServedApi } from '@shared/api';
import { DEFAULT_VIDEO_NAME, LONGEST_VIDEO_NAME, type RecordingPreview } from '@shared/recording';
import { PlainError } from '../errors';
import type { ClickFrame, ClickRecorder } from './clickRecorder';
import type { RecordingDraft } from './recordingDraft';
import { recordingResponse } from './recordingResponse';
import { type Splice, segmentIndex } from './segmentIndex';

const GRANT_MS = 15_000;
const MAX_GUIDE_BYTES = 500 << 20;
const THUMBNAIL = { width: 320, height: 180 };
const MOMENTS = ['start', 'pause', 'resume', 'stop'];
const FILTER_NAMES = { mp4: 'MP4 video', webm: 'WebM video' };

export interface RecordingUses {
  draft: RecordingDraft;
  clicks: ClickRecorder;
  window: () => AppWindow | null;
  /** False while guide steps are captured. */
  canStart: () => boolean;
  getSources: (options?: SourcesOptions) => Promise<CaptureSource[]>;
  frameOf: (source: CaptureSource) => ClickFrame;
  chooseFile: (options: SaveDialogOptions) => Promise<string | null>;
}

const notFound = () => new Response('Not found', { status: 404 });

/** Lets the main window's page record the one source that the person chose, and keeps what it records. */
export class RecordingService {
  /** The names of the last listing, by source id. */
  private listed = new Map<string, string>();
  private grant: { sourceId: string; until: number } | null = null;
  /** The page has received the stream of the current recording. */
  private granted = false;
  private preview: { url: string; index: Splice | null } | null = null;
  private readonly watched = new WeakSet<WebContents>();

  constructor(private readonly uses: RecordingUses) {}

  readonly api: ServedApi['recording'] = {
    recovery: () => {
      this.watchPage();
      return this.uses.draft.recovery();
    },
    recover: () => this.offer((url) => this.uses.draft.recover(url)),
    preserve: () => this.preserve(),
    sources: () => this.sources(),
    prepare: (id, mime) => this.prepare(id, mime),
    append: (bytes) => {
      if (!this.granted) throw new PlainError('Start screen recording first.');
      this.uses.draft.append(bytes);
    },
    finish: () => {
      this.grant = null;
      return this.offer((url) => this.uses.draft.finish(url));
    },
    save: (name) => this.save(name),
    discard: () => {
      this.release();
      this.uses.clicks.forget();
      this.uses.draft.discard();
    },
    mark: (kind, at) => {
      if (!MOMENTS.includes(kind) || typeof at !== 'number') throw new PlainError('Unknown recording event.');
      this.uses.clicks.mark(kind, at);
    },
    clicks: () => this.uses.clicks.result(),
    bytes: () => this.bytes(),
  };

  /** Answers a page's request to capture the screen. Every request uses the grant up, also a refused one. */
  sourceFor({ sender, frame }: Caller): { sourceId: string } | null {
    const { grant } = this;
    this.grant = null;
    const fromMainPage = sender.id === this.uses.window()?.webContents.id && frame?.isTop;
    if (!grant || Date.now() > grant.until || !fromMainPage || !this.uses.canStart()) return null;
    this.granted = true;
    return { sourceId: grant.sourceId };
  }

  servePreview(request: Request): Response {
    const { draft } = this.uses;
    if (request.url !== this.preview?.url || draft.active) return notFound();
    try {
      return recordingResponse(draft.path, request, this.preview.index);
    } catch {
      return notFound();
    }
  }

  /** Never fails, so that it cannot hold up a quit. */
  preserve(): void {
    this.release();
    this.listed.clear();
    this.uses.clicks.halt();
    try {
      this.uses.draft.preserve();
    } catch (error) {
      console.error(
        'Could not close the recording draft cleanly; recorded data was kept for recovery.',
        error,
      );
    }
  }

  /** Deletes a draft that was left behind and has expired. */
  checkRetention(): void {
    try {
      this.uses.draft.recovery();
    } catch (error) {
      console.error('Could not check recording draft retention.', error);
    }
  }

  private async sources() {
    this.watchPage();
    const all = await this.uses.getSources({ thumbnail: THUMBNAIL });
    const own = this.uses.window()?.getMediaSourceId();
    const sources = all.filter(({ id }) => id !== own);
    this.listed = new Map(sources.map(({ id, name }) => [id, name]));
    return sources.map(({ id, name, kind, thumbnail }) => ({ id, name, kind, thumbnail }));
  }

  private async prepare(id: string, mime: string): Promise<void> {
    const { draft, clicks, getSources, frameOf } = this.uses;
    this.assertCanStart();
    const name = this.listed.get(id);
    if (name === undefined)
      throw new PlainError('Choose a screen or window from the list. Refresh if it was closed.');
    const source = (await getSources()).find((now) => now.id === id && now.name === name);
    if (!source) throw new PlainError('That screen or window has changed. Refresh and select it again.');
    this.assertCanStart();
    draft.begin(mime);
    this.granted = false;
    this.grant = { sourceId: id, until: Date.now() + GRANT_MS };
    this.listed.clear();
    try {
      clicks.begin(frameOf(source));
    } catch {
      // A video without a click log is still a video.
    }
  }

  /** Each preview has an address of its own, so that an old one never plays a newer recording. */
  private offer(open: (url: string) => RecordingPreview): RecordingPreview {
    const preview = open(`vl-recording://preview/${randomUUID()}`);
    this.preview = {
      url: preview.url,
      index: preview.extension === 'mp4' ? segmentIndex(this.uses.draft.path) : null,
    };
    return preview;
  }

  private async save(name: unknown): Promise<string | null> {
    const { draft, chooseFile } = this.uses;
    if (draft.active || !this.preview) throw new PlainError('Stop and preview the recording before saving.');
    const { extension } = draft.finish(this.preview.url);
    const path = await chooseFile({
      title: 'Save screen recording',
      defaultPath: `${safeName(name) || DEFAULT_VIDEO_NAME}.${extension}`,
      filters: [{ name: FILTER_NAMES[extension], extensions: [extension] }],
    });
    if (!path) return null;
    await draft.copyTo(path);
    return path;
  }

  private async bytes(): Promise<Uint8Array> {
    const { draft } = this.uses;
    if (draft.active || !this.preview) throw new PlainError('Stop and preview the recording first.');
    const { path } = draft;
    if ((await stat(path)).size > MAX_GUIDE_BYTES)
      throw new PlainError(
        'This recording is too large to turn into a guide directly. Save it, then import the file.',
      );
    return readFile(path);
  }

  private assertCanStart(): void {
    if (!this.uses.canStart()) throw new PlainError('Finish guide capture before recording a video.');
  }

  private release(): void {
    this.grant = null;
    this.granted = false;
    this.preview = null;
  }

  private watchPage(): void {
    const page = this.uses.window()?.webContents;
    if (!page || this.watched.has(page)) return;
    this.watched.add(page);
    page.on('page-gone', () => this.preserve());
  }
}

function safeName(name: unknown): string {
  if (typeof name !== 'string') return '';
  return name
    .replace(/[\\/:*?"<>|\x00-\x1f]/g, ' ')
    .trim()
    .slice(0, LONGEST_VIDEO_NAME);
}
