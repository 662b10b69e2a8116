import type { AppWindow } from '@platform';
import type { OcrLine } from '@shared/capture';
import type { DipRect, PhysicalRect } from '@shared/geometry';
import { type GuideMeMode, type GuideMeState, type GuideMeStep, idleGuideMe } from '@shared/guideme';
import type { GuideMeLayout } from '@shared/guideme/layout';
import { guideMePlan } from '@shared/guideme/plan';
import type { RefreshSession } from '@shared/guideme/refresh';
import { hitsTarget } from '@shared/guideme/target';
import { pictureOf } from '@shared/stepPicture';
import { MainWindow } from '../capture/mainWindow';
import type { GuideRepo } from '../db/guides';
import { PlainError } from '../errors';
import type { HookConfig, HookEvent, NativeModule } from '../native';
import { findControl, meansControl, type Screenshot } from './findControl';
import type { Overlay, OverlayOptions } from './overlayWindow';
import { RefreshRun, type RefreshUses, type Scene, sizeOf } from './refreshRun';

const FIND_EVERY_MS = 600;
/** Lets the program answer the click before the next control is looked for. */
const ADVANCE_DELAY_MS = 350;

const HOOK: Omit<HookConfig, 'preCapture'> = {
  enabled: true,
  trigger: 'click',
  triggerKey: 'Ctrl',
  rightClicks: false,
  area: 'monitor',
  captureOutsideRegion: false,
  ignoreOwnProcess: true,
  elementTimeoutMs: 0,
  captureTyping: false,
};

const REFUSALS = {
  guide: {
    capturing: 'Finish capturing before starting Guide Me',
    empty: 'This guide has no steps to walk through',
  },
  refresh: {
    capturing: 'Finish capturing before refreshing screenshots',
    empty: 'This guide has no screenshots to refresh',
  },
};

interface GuideMeUses extends RefreshUses {
  /** Throws when the capture module did not load. */
  native: () => NativeModule;
  guides: GuideRepo;
  mainWindow: () => AppWindow | null;
  createOverlay: (options: OverlayOptions) => Overlay;
  captureActive: () => boolean;
  /** A screen recording logs its clicks through the one hook there is. */
  recordingActive: () => boolean;
  broadcast: (state: GuideMeState) => void;
  /** What can be read in a step's screenshot. */
  words: (stepId: string) => Promise<OcrLine[]>;
  refreshReady: (guideId: string) => void;
}

/** Walks a person through a guide in the real program; in refresh mode the walk retakes the screenshots. */
export class GuideMeController {
  private state = idleGuideMe;
  private plan: GuideMeStep[] = [];
  /** The positions visited before the current one, for Back. */
  private history: number[] = [];
  /** Each walk has its own, so it also tells whether a walk was ended while it started. */
  private overlay: Overlay | null = null;
  private timer: NodeJS.Timeout | undefined;
  /** The found control on the screen. */
  private physical: PhysicalRect | null = null;
  private inflight: Promise<void> | null = null;
  private advancing = false;
  /** What could be read in screenshots that were unread; null while that is under way. */
  private readonly readings = new Map<string, OcrLine[] | null>();
  private hookOn = false;
  /** Counts moves and stops, each of which cancels a delayed move. */
  private moves = 0;
  private refresh: RefreshRun | null = null;
  private readonly main: MainWindow;

  constructor(private readonly deps: GuideMeUses) {
    this.main = new MainWindow(deps.mainWindow);
  }

  /** With the step's picture as it is by now: a scan may have blurred more of it. */
  current(): GuideMeState {
    const { step } = this.state;
    const stored = step && this.deps.steps.get(step.id);
    return stored ? { ...this.state, step: { ...step, picture: pictureOf(stored) } } : this.state;
  }

  async start(guideId: string, stepId: string | null, mode: GuideMeMode = 'guide'): Promise<GuideMeState> {
    const { guides, steps, captureActive, createOverlay } = this.deps;
    if (captureActive()) throw new PlainError(REFUSALS[mode].capturing);
    this.stop();
    const { title } = guides.require(guideId);
    const refreshing = mode === 'refresh';
    const all = steps.list(guideId);
    // Reusable steps would lose their new screenshots with the next change of their set.
    const linked = new Set(all.flatMap(({ id, settings }) => (settings.sharedFrom ? id : [])));
    const plan = guideMePlan(all).filter(
      (step) => !refreshing || (step.picture && !step.content && !linked.has(step.id)),
    );
    if (plan.length === 0) throw new PlainError(REFUSALS[mode].empty);
    if (refreshing) {
      this.refresh?.discard();
      this.refresh = new RefreshRun(guideId, this.deps);
    }

    const isCurrent = () => this.overlay === overlay;
    const overlay = createOverlay({
      contentProtection: refreshing,
      onClosed: () => isCurrent() && this.stop(),
    });
    this.overlay = overlay;
    this.plan = plan;
    this.state = { ...idleGuideMe, active: true, guideId, guideTitle: title, total: plan.length, mode };
    try {
      await overlay.open();
    } catch (error) {
      if (isCurrent()) {
        this.stop();
        throw error;
      }
    }
    if (!isCurrent()) return this.state;
    void this.main.hideMain();
    // Without the hook the card's buttons still work.
    this.hookOn = !this.deps.recordingActive();
    const hooked =
      this.hookOn &&
      (await this.tryNative((native) =>
        native.startClickHook((event) => this.onClick(event), { ...HOOK, preCapture: refreshing }),
      ));
    if (!isCurrent()) return this.state;
    this.hookOn = hooked;
    this.timer = setInterval(() => this.locate(), FIND_EVERY_MS);
    this.history = [];
    const first = plan.findIndex((step) => step.id === stepId);
    this.go(Math.max(0, first), true);
    return this.state;
  }

  stop(): void {
    const { overlay, run, state } = this;
    this.noteMiss();
    clearInterval(this.timer);
    if (this.hookOn) void this.tryNative((native) => native.stopClickHook());
    this.hookOn = false;
    this.overlay = null;
    overlay?.destroy();
    this.plan = [];
    this.physical = null;
    this.moves++;
    this.emit(idleGuideMe);
    if (state.active) this.main.restoreMain();
    if (run?.needsReview) this.deps.refreshReady(run.session.guideId);
  }

  /** Waits for a running search of the screen. */
  settle(maxMs = 4000): Promise<void> {
    const { inflight } = this;
    if (!inflight) return Promise.resolve();
    return new Promise((resolve) => {
      setTimeout(resolve, maxMs).unref();
      void inflight.then(resolve);
    });
  }

  next(): void {
    if (!this.state.active) return;
    this.noteMiss();
    this.go(this.state.index + 1);
  }

  back(): void {
    if (this.state.active) this.go(this.history.pop() ?? Math.max(0, this.state.index - 1), true);
  }

  choose(target: string): void {
    const index = target === 'end' ? this.plan.length : this.plan.findIndex((step) => step.id === target);
    if (this.state.active && index >= 0) this.go(index);
  }

  layout(layout: GuideMeLayout): void {
    this.overlay?.cutTo(layout);
  }

  /** Retakes the current step's screenshot by hand. */
  async capture(): Promise<void> {
    const { run, overlay, moves, physical: element } = this;
    const { step, index } = this.state;
    if (!run || !step || !overlay) return;
    const { monitor } = overlay;
    const native = this.deps.native();
    const take = (path: string) => native.captureRectToFile(monitor, path);
    const window = (element ? await native.windowFromPoint(element) : await native.activeWindow()) ?? null;
    await this.shoot(run, step, { monitor, click: null, element, window, take });
    if (moves === this.moves) this.go(index + 1);
  }

  async pending(guideId: string): Promise<RefreshSession | null> {
    return (await this.waiting(guideId)?.proposals()) ?? null;
  }

  async apply(guideId: string, stepIds: string[]): Promise<number> {
    const run = this.waiting(guideId);
    if (!run) throw new PlainError('There are no new screenshots to apply');
    const count = await run.apply(stepIds);
    if (this.refresh === run) this.refresh = null;
    return count;
  }

  /** The refresh that waits for its review. */
  private waiting(guideId: string): RefreshRun | null {
    const { refresh, state } = this;
    return !state.active && refresh?.needsReview && refresh.session.guideId === guideId ? refresh : null;
  }

  discard(guideId: string): void {
    if (this.refresh?.session.guideId !== guideId) return;
    this.refresh.discard();
    this.refresh = null;
  }

  /** The refresh of the running walk. A walk in guide mode leaves a waiting one alone. */
  private get run(): RefreshRun | null {
    return this.state.mode === 'refresh' ? this.refresh : null;
  }

  private go(to: number, back = false): void {
    const index = Math.min(to, this.plan.length);
    if (!back && index !== this.state.index) this.history.push(this.state.index);
    this.physical = null;
    this.advancing = false;
    this.moves++;
    const step = this.plan[index] ?? null;
    const status = step ? (step.target ? 'searching' : 'manual') : 'done';
    this.emit({ index, step, status, target: null, ...this.shotsAt(step) });
    this.locate();
  }

  /** One search at a time; a failed one changes nothing. */
  private locate(): void {
    const { step } = this.state;
    if (!step?.target || this.inflight) return;
    this.inflight = this.tryNative(async (native) => {
      const control = await findControl(native, step, () => this.screenshotOf(step), this.physical);
      if (this.state.step === step) this.highlight(control);
    }).then(() => {
      this.inflight = null;
    });
  }

  private async screenshotOf({ id }: GuideMeStep): Promise<Screenshot> {
    const { files, steps } = this.deps;
    const { guideId, imagePath, originalImagePath } = steps.require(id);
    const recorded = originalImagePath ?? imagePath;
    return {
      size: recorded ? await sizeOf(files.pathFor(guideId, recorded)) : null,
      // Another picture shows other words.
      lines: recorded === imagePath ? (steps.ocrWords(id) ?? this.read(id)) : [],
    };
  }

  /** No search waits for text recognition. */
  private read(stepId: string): OcrLine[] | null {
    const { readings } = this;
    if (!readings.has(stepId)) {
      readings.set(stepId, null);
      const reading = this.deps.words(stepId).catch(() => []);
      void reading.then((lines) => readings.set(stepId, lines));
    }
    return readings.get(stepId)!;
  }

  private highlight(control: PhysicalRect | null): void {
    this.physical = control;
    const target = (control && this.overlay?.follow(control)) ?? null;
    if (!looksSame(target, this.state.target)) this.emit({ status: target ? 'found' : 'searching', target });
  }

  private onClick(event: HookEvent): void {
    const { step } = this.state;
    const { physical, moves } = this;
    const isAwaited = event.kind === 'click' && step && !step.typed && !this.advancing;
    if (!isAwaited || !physical) this.dropFrame(event);
    else if (hitsTarget(physical, event)) void this.advance(step, event);
    else {
      let isMeant = false;
      const look = this.tryNative(async (native) => {
        isMeant = await meansControl(native, physical, event);
      });
      void look.then(() => {
        if (isMeant && moves === this.moves && !this.advancing) void this.advance(step, event);
        else this.dropFrame(event);
      });
    }
  }

  private async advance(step: GuideMeStep, event: HookEvent): Promise<void> {
    const { run, moves } = this;
    this.advancing = true;
    if (run) {
      const { id, x, y, area: monitor, window = null, hasFrame, passwords } = event;
      const take = (path: string) =>
        hasFrame
          ? this.deps.native().takeHookFrame(id, path)
          : this.deps.native().captureRectToFile(monitor, path);
      const scene = {
        monitor,
        click: { x, y },
        element: this.physical,
        window,
        passwords,
        take,
      };
      const taken = await this.shoot(run, step, scene).catch((error) => {
        console.error('[guide me] A screenshot could not be retaken', error);
      });
      if (!taken) this.dropFrame(event);
    }
    setTimeout(() => moves === this.moves && this.go(this.state.index + 1), ADVANCE_DELAY_MS);
  }

  private async shoot(run: RefreshRun, step: GuideMeStep, scene: Scene): Promise<boolean> {
    if (!(await run.shoot(step, scene))) return false;
    // The walk may have moved on or stopped during the grab.
    if (run === this.run) this.emit(this.shotsAt(this.state.step));
    else if (run === this.refresh) this.deps.refreshReady(run.session.guideId);
    return true;
  }

  private shotsAt(step: GuideMeStep | null): Pick<GuideMeState, 'captured' | 'stepCaptured'> {
    const { run } = this;
    return { captured: run?.session.shots.length ?? 0, stepCaptured: !!(step && run?.hasShot(step.id)) };
  }

  private noteMiss(): void {
    const { step, status } = this.state;
    if (step && status !== 'found') this.run?.noteMiss(step);
  }

  private dropFrame({ id, hasFrame }: HookEvent): void {
    if (hasFrame) void this.tryNative((native) => native.dropHookFrame(id));
  }

  /** Returns whether it worked: a walk goes on without the capture module. */
  private async tryNative(call: (native: NativeModule) => unknown): Promise<boolean> {
    try {
      await call(this.deps.native());
      return true;
    } catch {
      return false;
    }
  }

  private emit(change: Partial<GuideMeState>): void {
    this.state = { ...this.state, ...change };
    this.deps.broadcast(this.current());
  }
}

/** Within a pixel, so that a control that stands still causes no events. */
function looksSame(a: DipRect | null, b: DipRect | null): boolean {
  if (!a || !b) return a === b;
  return (['x', 'y', 'width', 'height'] as const).every((side) => Math.abs(a[side] - b[side]) <= 1);
}
