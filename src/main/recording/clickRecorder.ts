import type { Rect } from '@shared/geometry';
import { type HookClick, type PauseSpan, toRecordedClick, videoTime } from '@shared/recordedClicks';
import type { ClickLog, RecordingMoment } from '@shared/recording';

const MAX_CLICKS = 4000;

export interface ClickHook {
  /** Fails when clicks cannot be watched. */
  start(onClick: (click: HookClick) => void): Promise<void>;
  stop(): Promise<void>;
}

/** What is recorded: a display's physical bounds, or a window wherever it stands. */
export type ClickFrame = { kind: 'screen'; rect: Rect } | { kind: 'window'; handle: number };

/** The click log of one recording at a time, in memory only. Moments are milliseconds since 1970. */
export class ClickRecorder {
  private frame: ClickFrame | null = null;
  private raw: HookClick[] = [];
  private began = 0;
  private start: number | null = null;
  private end: number | null = null;
  private pauses: PauseSpan[] = [];
  private running = false;

  constructor(
    private readonly hook: ClickHook,
    private readonly now: () => number = Date.now,
  ) {}

  begin(frame: ClickFrame): void {
    this.forget();
    this.frame = frame;
    this.began = this.now();
    this.running = true;
    const { raw } = this;
    this.hook
      .start((click) => {
        if (raw.length < MAX_CLICKS && Number.isFinite(click.timestamp)) raw.push(click);
      })
      .catch(() => {
        // The recording goes on with an empty log. A later recording may have begun meanwhile.
        if (raw === this.raw) this.running = false;
      });
  }

  mark(kind: RecordingMoment, at: number): void {
    if (!this.frame || !Number.isFinite(at)) return;
    const open = this.pauses.find(({ to }) => to === null);
    if (kind === 'start') this.start = at;
    if (kind === 'pause' && !open) this.pauses.push({ from: at, to: null });
    if (kind === 'resume' && open) open.to = at;
    if (kind === 'stop') {
      this.end = at;
      this.halt();
    }
  }

  /** Stops listening and keeps the log. */
  halt(): void {
    if (!this.running) return;
    this.running = false;
    this.hook.stop().catch(() => {});
  }

  result(): ClickLog | null {
    if (!this.frame) return null;
    const start = this.start ?? this.began;
    const end = this.end ?? this.now();
    const clicks = this.raw.flatMap((click) => {
      const frame = this.frameFor(click);
      return (frame && toRecordedClick(click, frame, videoTime(click.timestamp, start, this.pauses))) ?? [];
    });
    const paused = this.pauses.reduce(
      (sum, { from, to }) => sum + Math.max(0, Math.min(to ?? end, end) - Math.min(from, end)),
      0,
    );
    return { duration: Math.max(0, (end - start - paused) / 1000), clicks: clicks.sort((a, b) => a.t - b.t) };
  }

  forget(): void {
    this.halt();
    this.frame = null;
    this.raw = [];
    this.start = null;
    this.end = null;
    this.pauses = [];
  }

  private frameFor({ window }: HookClick): Rect | null {
    if (this.frame?.kind === 'screen') return this.frame.rect;
    return window && window.handle === this.frame?.handle ? window.bounds : null;
  }
}
