import type { RecordingMoment } from '@shared/recording';
import { ChunkWriter } from './chunkWriter';

/** Chromium on Linux has no AAC, and plain "video/mp4" gives VP9. Unlike `avc1`, `avc3` survives a resized window. */
const MIME_TYPES = [
  'video/mp4;codecs=avc1.42001E,mp4a.40.2',
  'video/mp4;codecs=avc3.42001E,opus',
  'video/mp4',
];
const PICTURE = { frameRate: 30, width: { max: 1920 }, height: { max: 1080 } };
const ENCODING = {
  videoBitsPerSecond: 5_000_000,
  audioBitsPerSecond: 128_000,
  // MP4 data is handed over at key frames only; without this a crash would lose over three seconds.
  videoKeyFrameIntervalDuration: 500,
};
const CHUNK_MS = 1000;

export function recordingMimeType(): string {
  const supported = MIME_TYPES.find((type) => MediaRecorder.isTypeSupported(type));
  if (supported) return supported;
  throw new Error(
    'MP4 recording is unavailable on this device. Try updating Dovra and your graphics driver.',
  );
}

interface TakeEvents {
  /** Whoever or whatever asked for it. */
  onStopping(): void;
  /** All data has reached the core. `writeError` says why it stopped, if that was a failure. */
  onStopped(writeError: string): void;
}

const mark = (moment: RecordingMoment) => void api.recording.mark(moment, Date.now()).catch(() => {});

/** One run of the media recorder over the source that the core has prepared. */
export class Take {
  private readonly tracks: MediaStreamTrack[] = [];
  private silence: AudioContext | null = null;
  private recorder: MediaRecorder | null = null;
  private readonly writer = new ChunkWriter(api.recording.append, () => this.stop());
  /** Milliseconds recorded before the current stretch. */
  private elapsed = 0;
  /** When the current stretch began; null while nothing is recorded. */
  private started: number | null = null;

  constructor(private readonly events: TakeEvents) {}

  get seconds(): number {
    return (this.elapsed + (this.started === null ? 0 : performance.now() - this.started)) / 1000;
  }

  get sourceEnded(): boolean {
    return this.tracks.some((track) => track.readyState === 'ended');
  }

  async open(microphone: boolean): Promise<void> {
    const { mediaDevices } = navigator;
    this.tracks.push(...(await mediaDevices.getDisplayMedia({ video: PICTURE, audio: false })).getTracks());
    const sound = microphone
      ? await mediaDevices.getUserMedia({
          audio: { echoCancellation: true, noiseSuppression: true },
          video: false,
        })
      : await this.silentStream();
    this.tracks.push(...sound.getTracks());
  }

  start(mimeType: string): void {
    const stream = new MediaStream(this.tracks);
    const recorder = new MediaRecorder(stream, { mimeType, ...ENCODING });
    this.recorder = recorder;
    recorder.ondataavailable = ({ data }) => this.writer.write(data);
    recorder.onerror = () =>
      this.writer.fail('The recorder stopped unexpectedly. You can save the video recorded so far.');
    recorder.onstop = async () => {
      mark('stop');
      await this.release();
      this.events.onStopped(this.writer.writeError);
    };
    stream.getVideoTracks()[0]?.addEventListener('ended', () => this.stop(), { once: true });
    recorder.start(CHUNK_MS);
    // The video begins at this call; the recorder's `start` event comes up to seconds later.
    mark('start');
    this.started = performance.now();
  }

  /** Returns the recorder's state afterwards. */
  togglePause(): RecordingState | undefined {
    const { recorder } = this;
    if (recorder?.state === 'recording') {
      recorder.pause();
      mark('pause');
      this.endStretch();
    } else if (recorder?.state === 'paused') {
      recorder.resume();
      mark('resume');
      this.started = performance.now();
    }
    return recorder?.state;
  }

  stop(): void {
    if (!this.recorder || this.recorder.state === 'inactive') return;
    this.endStretch();
    this.events.onStopping();
    this.recorder.stop();
  }

  /** Lets go of recorder and sources without a further event. Resolves when queued data was written. */
  release(): Promise<void> {
    const { recorder } = this;
    this.endStretch();
    if (recorder) {
      recorder.onstop = null;
      recorder.ondataavailable = null;
      if (recorder.state !== 'inactive') recorder.stop();
    }
    for (const track of this.tracks.splice(0)) track.stop();
    this.silence?.close().catch(() => {});
    this.silence = null;
    return this.writer.drained();
  }

  private endStretch(): void {
    this.elapsed = this.seconds * 1000;
    this.started = null;
  }

  /** A recording always has a sound track. */
  private async silentStream(): Promise<MediaStream> {
    const context = new AudioContext();
    this.silence = context;
    const destination = context.createMediaStreamDestination();
    const source = new ConstantSourceNode(context, { offset: 0 });
    source.connect(destination);
    source.start();
    await context.resume();
    return destination.stream;
  }
}
