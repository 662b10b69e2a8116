import { randomUUID } from 'node:crypto';
import { setTimeout } from 'node:timers/promises';
import { type CaptureState, type CaptureTarget, idleCaptureState } from '@shared/capture';
import type { PhysicalPoint, PhysicalRect } from '@shared/geometry';
import type { StepInput } from '@shared/library';
import type { Step } from '@shared/records';
import { centerOf } from '@shared/rects';
import type { TypedSensitiveValue } from '@shared/sensitive/textAreas';
import type { AppSettings } from '@shared/settings';
import type { StepRepo } from '../db/steps';
import { messageFor, PlainError } from '../errors';
import type { GuideFiles } from '../library/files';
import type { HookConfig, HookEvent, NativeModule } from '../native';
import { resolveArea } from './area';
import { ELEMENT_TIMEOUT_MS, hiddenKinds, StepDescriber } from './describer';

/** For a typing entry that is still on its way when the person finishes. */
const LAST_EVENTS_MS = 30;

interface CaptureUi {
  /** Makes room for other programs, once `watch` has begun to follow what is done in them. */
  enter(state: CaptureState, watch: () => Promise<void>): Promise<void>;
  update(state: CaptureState): void;
  /** `failure` tells why steps are missing. */
  exit(guideId: string, failure: string | null): void;
  barCovers(point: PhysicalPoint): boolean;
}

export interface SessionUses {
  native: NativeModule;
  steps: Pick<StepRepo, 'create' | 'trash'>;
  files: GuideFiles;
  settings: () => AppSettings;
  /** Takes a screenshot where the module cannot. */
  compatGrab: (area: PhysicalRect, path: string) => Promise<void>;
  /** `typed` is all the sensitive text that was typed so far. */
  onStepCaptured: (step: Step, typed: TypedSensitiveValue[]) => void;
  /** `stepIds` are those of all steps, also of undone ones, which may be restored. */
  onEnd: (stepIds: string[], typed: TypedSensitiveValue[]) => void;
  ui: CaptureUi;
}

/** How one step comes about. Taking the picture and finding out about the action go on side by side. */
interface StepWork {
  takePicture: (path: string) => Promise<unknown>;
  describe: () => Promise<StepInput>;
}

function unawaited(hookCall: unknown): void {
  Promise.resolve(hookCall).catch((error) => console.error('[capture] The click hook failed', error));
}

/** Turns what the person does in other programs into steps of one guide, in the order in which it was done. */
export class CaptureSession {
  private state: CaptureState = idleCaptureState;
  /** The last of the steps being made; each waits for the one before. */
  private queue: Promise<void> = Promise.resolve();
  /** Steps of this capture that were not undone. */
  private captured: Step[] = [];
  private stepIds: string[] = [];
  /** Why the last step that is missing could not be made, for the person to read once the capture has ended. */
  private failure: string | null = null;
  /** Each capture has its own. */
  private describer: StepDescriber;
  private finishing: Promise<void> | null = null;
  /** Raised whenever the work under way turns stale. */
  private generation = 0;
  /** Since a pause nobody knows what of a field's text was typed for the guide. */
  private resumed = false;

  constructor(private readonly uses: SessionUses) {
    this.describer = new StepDescriber(uses.native);
  }

  get current(): CaptureState {
    return structuredClone(this.state);
  }

  async start(guideId: string, target: CaptureTarget): Promise<CaptureState> {
    if (this.state.status !== 'idle') throw new PlainError('A capture is already in progress');
    const { area } = target;
    const region = area === 'region' ? target.region : null;
    if (area === 'region' && !(region && region.width > 0 && region.height > 0)) {
      throw new PlainError('Choose a region to capture first');
    }
    this.generation++;
    this.resumed = false;
    this.captured = [];
    this.stepIds = [];
    this.failure = null;
    const describer = new StepDescriber(this.uses.native);
    this.describer = describer;
    this.state = { ...idleCaptureState, status: 'capturing', guideId, area, region };
    const { generation } = this;
    try {
      await this.uses.ui.enter(this.current, async () => {
        // Whoever paused meanwhile starts the hook when resuming; after a finish there is nothing to watch.
        if (this.isCurrent(generation) && !this.finishing) await this.startHook();
      });
    } catch (error) {
      // A finish closes the windows that were about to open.
      if (this.state.status === 'idle' || this.describer !== describer) return this.current;
      this.state = idleCaptureState;
      this.uses.ui.exit(guideId, null);
      throw error;
    }
    this.emit();
    return this.current;
  }

  pause(): void {
    if (this.state.status !== 'capturing' || this.finishing) return;
    this.generation++;
    unawaited(this.uses.native.stopClickHook(true));
    this.emit({ status: 'paused' });
  }

  async resume(): Promise<void> {
    if (this.state.status !== 'paused' || this.finishing) return;
    const { generation } = this;
    this.resumed = true;
    this.state = { ...this.state, status: 'capturing' };
    try {
      await this.startHook();
    } catch (error) {
      if (this.isCurrent(generation)) this.emit({ status: 'paused' });
      throw error;
    }
    this.emit();
  }

  async togglePause(): Promise<void> {
    if (this.state.status === 'capturing') this.pause();
    else await this.resume();
  }

  /** Whoever asks while a finish is under way waits for that one. */
  async finish(): Promise<void> {
    const { guideId } = this.state;
    if (!guideId) return;
    this.finishing ??= this.end(guideId).finally(() => {
      this.finishing = null;
    });
    await this.finishing;
  }

  private async end(guideId: string): Promise<void> {
    await this.uses.native.stopClickHook();
    await setTimeout(LAST_EVENTS_MS);
    await this.queue;
    // Before the main window covers the programs.
    await this.describer.end(this.uses.settings().capture);
    this.generation++;
    this.uses.onEnd(this.stepIds, this.typed);
    this.state = idleCaptureState;
    this.uses.ui.exit(guideId, this.failure);
    this.emit();
  }

  async captureNow(): Promise<void> {
    if (this.state.status !== 'capturing') return;
    const { generation } = this;
    await this.enqueue(() => this.onHotkey(generation));
  }

  undoLast(): void {
    const last = this.captured.pop();
    if (!last) return;
    this.uses.steps.trash([last.id]);
    this.emit({ count: this.captured.length, lastStep: this.captured.at(-1) ?? null });
  }

  /** A step was changed elsewhere. */
  stepUpdated(step: Step): void {
    this.captured = this.captured.map((known) => (known.id === step.id ? step : known));
    if (this.state.lastStep?.id === step.id) this.emit({ lastStep: step });
  }

  setFrameVisible(frameVisible: boolean): void {
    this.emit({ frameVisible });
  }

  settingsChanged(): void {
    if (this.state.status === 'capturing') unawaited(this.uses.native.configureClickHook(this.hookConfig()));
  }

  private emit(change: Partial<CaptureState> = {}): void {
    this.state = { ...this.state, ...change };
    this.uses.ui.update(this.current);
  }

  private isCurrent(generation: number): boolean {
    return generation === this.generation && this.state.status === 'capturing';
  }

  private get useCompat(): boolean {
    return this.uses.settings().general.compatibilityCapture;
  }

  private hookConfig(): HookConfig {
    const { capture } = this.uses.settings();
    const { status, area, region } = this.state;
    return {
      enabled: status === 'capturing',
      trigger: capture.trigger,
      triggerKey: capture.triggerKey,
      rightClicks: capture.captureRightClicks,
      area: area === 'screen' ? 'monitor' : area,
      region: region ?? undefined,
      captureOutsideRegion: capture.captureOutsideClicks,
      preCapture: capture.delayMs === 0 && !this.useCompat,
      ignoreOwnProcess: true,
      elementTimeoutMs: ELEMENT_TIMEOUT_MS,
      captureTyping: capture.captureTyping,
      excludeExistingText: this.resumed,
      hiddenKinds: hiddenKinds(capture),
    };
  }

  private async startHook(): Promise<void> {
    const { generation } = this;
    await this.uses.native.startClickHook((event) => {
      this.enqueue(() => this.onEvent(event, generation)).catch((error) =>
        console.error('[capture] A step could not be made', error),
      );
    }, this.hookConfig());
  }

  private enqueue(task: () => Promise<void>): Promise<void> {
    const done = this.queue.then(task);
    this.queue = done.catch((error) => {
      this.failure = messageFor(error);
    });
    return done;
  }

  private async onEvent(event: HookEvent, generation: number): Promise<void> {
    const { native, settings } = this.uses;
    let keptPicture = event.hasFrame;
    try {
      if (!this.isCurrent(generation)) return;
      const { capture } = settings();
      if (event.kind === 'click' && !keptPicture && capture.delayMs > 0) await setTimeout(capture.delayMs);
      await this.makeStep(generation, {
        takePicture: async (path) => {
          if (!keptPicture) return this.grab(event.area, path);
          keptPicture = false;
          return native.takeHookFrame(event.id, path);
        },
        describe: () =>
          event.kind === 'type'
            ? this.describer.typing(event, capture, !this.resumed)
            : this.describer.click(event, capture),
      });
    } finally {
      if (keptPicture) await native.dropHookFrame(event.id);
    }
  }

  private async onHotkey(generation: number): Promise<void> {
    const { native, settings, ui } = this.uses;
    const cursor = await native.cursorPosition();
    // Whoever presses the button on the control bar points at nothing and means the program in use.
    const pointing = !ui.barCovers(cursor);
    const window = (pointing ? await native.windowFromPoint(cursor) : await native.activeWindow()) ?? null;
    // The program may be on another monitor than the bar.
    const point = pointing || !window ? cursor : centerOf(window.bounds);
    const area = await resolveArea(native, this.state, point, window);
    await this.makeStep(generation, {
      takePicture: (path) => this.grab(area, path),
      describe: () => this.describer.request({ area, point, window, pointing }, settings().capture),
    });
  }

  private async grab(area: PhysicalRect, path: string): Promise<void> {
    if (this.useCompat) await this.uses.compatGrab(area, path);
    else await this.uses.native.captureRectToFile(area, path);
  }

  /** Work that a pause, a finish or a new start has overtaken ends in nothing, and leaves no file behind. */
  private async makeStep(generation: number, { takePicture, describe }: StepWork): Promise<void> {
    const { guideId } = this.state;
    if (!guideId || !this.isCurrent(generation)) return;
    const { files, steps } = this.uses;
    files.ensureDir(guideId);
    const imagePath = `${randomUUID()}.png`;
    const path = files.pathFor(guideId, imagePath);
    let step: Step | null = null;
    try {
      const [picture, described] = await Promise.allSettled([takePicture(path), describe()]);
      if (!this.isCurrent(generation)) return;
      if (picture.status === 'rejected') {
        this.failure = messageFor(picture.reason);
        this.emit({ error: `Screenshot failed: ${messageOf(picture.reason)}` });
        return;
      }
      if (described.status === 'rejected') throw described.reason;
      step = steps.create(guideId, { ...described.value, imagePath });
    } finally {
      if (!step) files.removeFile(guideId, imagePath);
    }
    this.record(step);
  }

  private record(step: Step): void {
    this.captured.push(step);
    this.stepIds.push(step.id);
    this.emit({ count: this.captured.length, lastStep: step, error: null });
    this.uses.onStepCaptured(step, this.typed);
  }

  private get typed(): TypedSensitiveValue[] {
    return this.describer.typedSensitive.map(({ text, kind }) => ({ text, kind }));
  }
}

function messageOf(error: unknown): string {
  return (error instanceof Error && error.message) || String(error);
}
