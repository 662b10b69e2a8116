import {
  DEFAULT_VIDEO_NAME,
  type RecordingPreview,
  type RecordingRecovery,
  type RecordingSource,
} from '@shared/recording';
import { createStore } from 'zustand';
import { confirm, toast } from '@/components/dialogs';
import type { DocumentSource } from '@/import/documentSource';
import { errorMessage } from '@/lib/errorMessage';
import { recordingMimeType, Take } from './take';

const COUNTDOWN = [3, 2, 1];

export interface RecorderState {
  phase: 'recovery' | 'choose' | 'starting' | 'recording' | 'paused' | 'stopping' | 'preview';
  sources: RecordingSource[];
  /** One choice for both tabs. */
  selected: string;
  tab: RecordingSource['kind'];
  loading: boolean;
  recovery: RecordingRecovery | null;
  mic: boolean;
  error: string;
  preview: RecordingPreview | null;
  name: string;
  saving: boolean;
  making: boolean;
  seconds: number;
  countdown: number;
}

const askToDiscard = (title: string, message: string) =>
  confirm({ title, message, confirmText: 'Discard recording', danger: true });

/** The state and the actions of the recorder dialog, for one opening. */
export class RecorderSession {
  readonly store = createStore<RecorderState>(() => ({
    phase: 'choose',
    sources: [],
    selected: '',
    tab: 'screen',
    loading: true,
    recovery: null,
    mic: false,
    error: '',
    preview: null,
    name: DEFAULT_VIDEO_NAME,
    saving: false,
    making: false,
    seconds: 0,
    countdown: 3,
  }));
  readonly set = this.store.setState;
  private readonly get = this.store.getState;
  private take: Take | null = null;
  private isOpen = false;
  private lastListing = 0;

  constructor(private readonly onClose: () => void) {}

  async open(): Promise<void> {
    this.isOpen = true;
    await this.showingFailure(() => this.offerDraftOrSources(), { loading: false });
  }

  /** The dialog has gone. Whatever was recorded stays on disk. */
  async dispose(): Promise<void> {
    this.isOpen = false;
    await this.take?.release();
    await api.recording.preserve().catch(() => {});
  }

  async refresh(): Promise<void> {
    const listing = ++this.lastListing;
    this.set({ loading: true, sources: [], selected: '', error: '' });
    const answer = await api.recording.sources().then(
      (sources) => ({ sources }),
      (error) => ({ error: errorMessage(error) }),
    );
    if (listing === this.lastListing) this.set({ ...answer, loading: false });
  }

  async start(): Promise<void> {
    const { selected, phase, mic } = this.get();
    if (!selected || phase !== 'choose') return;
    this.set({ phase: 'starting', error: '', countdown: 3, seconds: 0 });
    const take = new Take({
      onStopping: () => this.set({ phase: 'stopping', seconds: take.seconds }),
      onStopped: (writeError) => this.finish(writeError),
    });
    this.take = take;
    let prepared = false;
    try {
      const mimeType = recordingMimeType();
      await api.recording.prepare(selected, mimeType);
      prepared = true;
      await take.open(mic);
      await this.countDown(take);
      if (!this.isOpen) return await take.release();
      take.start(mimeType);
      this.set({ phase: 'recording' });
    } catch (error) {
      await take.release();
      // A draft that this start did not make is an earlier recording that waits to be saved.
      if (prepared && this.isOpen) await api.recording.discard().catch(() => {});
      if (!this.isOpen) return;
      this.set({ phase: 'choose' });
      await this.refresh();
      this.set({ error: errorMessage(error) });
    }
  }

  showTime(): void {
    this.set({ seconds: this.take?.seconds ?? 0 });
  }

  togglePause(): void {
    const state = this.take?.togglePause();
    if (state === 'recording' || state === 'paused') this.set({ phase: state });
    this.showTime();
  }

  stop(): void {
    this.take?.stop();
  }

  async close(): Promise<void> {
    const { phase, saving, making } = this.get();
    if (saving || making) return;
    if (phase === 'recovery' || phase === 'choose') this.onClose();
    if (phase === 'recording' || phase === 'paused') this.stop();
    if (phase !== 'preview') return;
    if (!(await askToDiscard('Discard recording?', 'This video has not been saved. Discard it?'))) return;
    await this.showingFailure(() => this.discardAndClose());
  }

  async recover(): Promise<void> {
    this.set({ loading: true });
    await this.showingFailure(
      async () => {
        const preview = await api.recording.recover();
        this.set({ preview, name: 'Recovered recording', phase: 'preview', error: '', seconds: 0 });
      },
      { loading: false },
    );
  }

  async discardRecovered(): Promise<void> {
    if (
      !(await askToDiscard(
        'Discard recovered recording?',
        'This removes the only saved draft of this video.',
      ))
    )
      return;
    await this.showingFailure(async () => {
      await api.recording.discard();
      this.set({ recovery: null, phase: 'choose' });
      await this.refresh();
    });
  }

  async save(): Promise<void> {
    this.set({ saving: true });
    await this.showingFailure(
      async () => {
        if (!(await api.recording.save(this.get().name))) return;
        toast('Screen recording saved');
        await this.discardAndClose();
      },
      { saving: false },
    );
  }

  /** The draft stays on disk until the import has made the guide. */
  async makeGuide(openImport: (video: DocumentSource) => void): Promise<void> {
    const { preview, name } = this.get();
    if (!preview) return;
    this.set({ making: true });
    await this.showingFailure(
      async () => {
        const [bytes, log] = await Promise.all([api.recording.bytes(), api.recording.clicks()]);
        openImport({
          name: `${name.trim() || DEFAULT_VIDEO_NAME}.${preview.extension}`,
          bytes,
          mime: `video/${preview.extension}`,
          ...(log?.clicks.length ? { clicks: log } : {}),
          fromRecording: true,
        });
        this.onClose();
      },
      { making: false },
    );
  }

  private async countDown(take: Take): Promise<void> {
    for (const countdown of COUNTDOWN) {
      if (!this.isOpen) return;
      this.set({ countdown });
      await new Promise((resolve) => setTimeout(resolve, 1000));
      if (take.sourceEnded) throw new Error('The selected source stopped. Choose it again.');
    }
  }

  private async finish(writeError: string): Promise<void> {
    if (!this.isOpen) return;
    this.showTime();
    try {
      this.set({ preview: await api.recording.finish(), phase: 'preview', error: writeError });
    } catch (error) {
      await api.recording.preserve().catch(() => {});
      await this.offerDraftOrSources().catch(() => this.set({ phase: 'choose' }));
      // When not even the first chunk could be written, the reason says more than that the draft is empty.
      this.set({ error: writeError || errorMessage(error) });
    }
  }

  private async offerDraftOrSources(): Promise<void> {
    const recovery = await api.recording.recovery();
    if (!this.isOpen) return;
    this.set({ recovery, phase: recovery ? 'recovery' : 'choose' });
    if (!recovery) await this.refresh();
  }

  private async discardAndClose(): Promise<void> {
    await api.recording.discard();
    this.onClose();
  }

  private async showingFailure(
    action: () => Promise<void>,
    afterwards: Partial<RecorderState> = {},
  ): Promise<void> {
    try {
      await action();
    } catch (error) {
      this.set({ error: errorMessage(error) });
    }
    this.set(afterwards);
  }
}

export interface RecorderProps {
  state: RecorderState;
  session: RecorderSession;
}
