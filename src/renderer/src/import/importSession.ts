import type { AiStatus } from '@shared/ai/types';
import type { VideoTiming } from '@shared/docimport/document';
import { countSteps } from '@shared/docimport/draft';
import { narrationForSteps } from '@shared/docimport/video/narration';
import { createStore } from 'zustand';
import { useVideoHints } from '@/ai/videoHints';
import { toast } from '@/components/dialogs';
import { errorMessage } from '@/lib/errorMessage';
import { plural } from '@/lib/format';
import { goTo, routes } from '@/lib/routes';
import { useSettings } from '@/stores/settings';
import { createGuideFromDraft } from './createGuide';
import type { DocumentSource } from './documentSource';
import { listenToVideo } from './listenToVideo';
import { type FoundDraft, type ImportMode, importMode, readDraft } from './readDraft';

export interface ImportState {
  phase: 'reading' | 'ready' | 'creating' | 'error';
  progress: { done: number; total: number; label: string };
  error: string;
  found: FoundDraft | null;
  title: string;
  /** That of the draft which is shown. */
  sensitivity: number;
  wantsAi: boolean;
  wantsNarration: boolean;
}

/** When the waiting recording was made, which tells it from a later one. */
const waitingRecording = () =>
  api.recording.recovery().then(
    (draft) => draft?.createdAt,
    () => undefined,
  );

/** The state and the actions of the import dialog, for one file. */
export class ImportSession {
  readonly mode: ImportMode;
  readonly store = createStore<ImportState>(() => ({
    phase: 'reading',
    progress: { done: 0, total: 1, label: 'Opening the file' },
    error: '',
    found: null,
    title: '',
    sensitivity: 1,
    wantsAi: false,
    wantsNarration: true,
  }));
  readonly set = this.store.setState;
  private readonly get = this.store.getState;
  private bytes: Uint8Array | undefined;
  private reading: AbortController | undefined;
  private creating: AbortController | undefined;
  private isOpen = false;

  constructor(
    private readonly source: DocumentSource,
    private readonly folderId: string | null,
    private readonly onClose: () => void,
  ) {
    this.mode = importMode(source);
    this.set({ wantsAi: this.mode !== 'document' });
  }

  open(): Promise<void> {
    this.isOpen = true;
    return this.read(this.get().sensitivity);
  }

  /** The dialog has gone. A creation under way goes on. */
  dispose(): void {
    this.isOpen = false;
    this.reading?.abort();
  }

  /** Also stops a creation that is still listening to the video. */
  abort(): void {
    this.creating?.abort();
    this.onClose();
  }

  async read(sensitivity: number): Promise<void> {
    this.reading?.abort();
    this.reading = new AbortController();
    const { signal } = this.reading;
    const { source } = this;
    this.set({ phase: 'reading', error: '' });
    this.report(0, 1, 'Opening the file');
    try {
      this.bytes ??= 'bytes' in source ? source.bytes : await api.transfer.readDocument(source.path);
      const found = await readDraft({
        source,
        bytes: this.bytes,
        sensitivity,
        onProgress: this.report,
        signal,
      });
      if (!signal.aborted) this.set({ phase: 'ready', found, title: found.draft.title, sensitivity });
    } catch (error) {
      if (!signal.aborted) this.set({ phase: 'error', error: errorMessage(error) });
    }
  }

  async create(ai: AiStatus | null): Promise<void> {
    const { phase, found, title, wantsAi, wantsNarration } = this.get();
    if (phase !== 'ready' || !found) return;
    const { draft, images, timing } = found;
    const write = wantsAi && ai?.ready;
    const creatingSteps = () => this.report(0, 1, 'Creating steps');
    this.creating = new AbortController();
    const { signal } = this.creating;
    this.set({ phase: 'creating' });
    creatingSteps();
    try {
      const recording = this.source.fromRecording && (await waitingRecording());
      const listens = write && ai.canTranscribe && wantsNarration && timing;
      const narration = listens ? await this.listen(timing, signal) : [];
      if (signal.aborted) return;
      creatingSteps();
      const guide = await createGuideFromDraft(
        { ...draft, title: title.trim() || draft.title },
        images,
        this.folderId,
        useSettings.getState().settings.capture,
      );
      if (write && timing) await this.leaveHints(guide.id, narration);
      // With the dialog closed, the person may have made another recording by now.
      if (recording && recording === (await waitingRecording()))
        await api.recording.discard().catch(() => {});
      toast(`Created “${guide.title}” with ${plural(countSteps(draft), 'step')}`);
      // Without its dialog, the person is doing something else by now.
      if (!this.isOpen) return;
      this.onClose();
      goTo(routes.guide(guide.id, write ? { write: '1' } : {}));
    } catch (error) {
      if (this.isOpen) this.set({ phase: 'error', error: errorMessage(error) });
      else toast(errorMessage(error), 'error');
    }
  }

  private readonly report = (done: number, total: number, label: string) =>
    this.set({ progress: { done, total, label } });

  /** One text per step, or none at all. */
  private async listen({ times }: VideoTiming, signal: AbortSignal): Promise<string[]> {
    const listening = (done: number, total: number) => this.report(done, total, 'Listening to the video');
    listening(0, 1);
    try {
      const { heard, segments } = await listenToVideo(this.bytes!, listening, signal);
      if (heard) return narrationForSteps(segments, times);
      if (!signal.aborted)
        toast('No speech was found in this video, so the steps will be described from the screens alone.');
    } catch (error) {
      if (!signal.aborted)
        toast(`Couldn’t use the narration: ${errorMessage(error)} Continuing without it.`, 'error');
    }
    return [];
  }

  private async leaveHints(guideId: string, texts: string[]): Promise<void> {
    const steps = (await api.steps.list(guideId)).filter(({ settings }) => !settings.contentBlock);
    const pairs = steps.length === texts.length ? steps.map(({ id }, at) => [id, texts[at]]) : [];
    const narration = Object.fromEntries(pairs.filter(([, text]) => text));
    useVideoHints.getState().set(guideId, { narration, clicks: this.mode === 'clicks' });
  }
}

export interface ImportProps {
  state: ImportState;
  session: ImportSession;
}
