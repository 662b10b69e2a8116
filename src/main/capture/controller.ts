import { type AppWindow, globalShortcut } from '@platform';
import type { ServedApi } from '@shared/api';
import { type CaptureState, type CaptureTarget, idleCaptureState } from '@shared/capture';
import type { PhysicalRect } from '@shared/geometry';
import type { Step } from '@shared/records';
import type { broadcast } from '../broadcast';
import type { StepRepo } from '../db/steps';
import { PlainError } from '../errors';
import type { GuideFiles } from '../library/files';
import { storeImage } from '../library/images';
import type { NativeModule } from '../native';
import type { ScanService } from '../scan';
import type { SettingsStore } from '../settings';
import { compatGrab } from './compatGrab';
import { FrozenScreen } from './frozenScreen';
import { Hotkeys } from './hotkeys';
import { MainWindow } from './mainWindow';
import { CaptureOverlays } from './overlays';
import { RegionPicker } from './regionPicker';
import { CaptureSession } from './session';

interface CaptureUses {
  /** Fails when there is no capture module. */
  native: () => NativeModule;
  steps: StepRepo;
  files: GuideFiles;
  settings: SettingsStore;
  mainWindow: () => AppWindow | null;
  broadcast: typeof broadcast;
  libraryChanged: () => void;
  scan: ScanService;
  /** Before every start, from a page or by hotkey; throws when none may begin now. */
  beforeStart: () => void;
}

/** Joins the capture of steps with its windows, the library and the ways in which the person rules it. */
export class CaptureController {
  private session: CaptureSession | null = null;
  private readonly main: MainWindow;
  /** Nobody must be captured without seeing it. */
  private readonly overlays = new CaptureOverlays(() => {
    this.session?.finish().catch((error) => console.error('[capture] The capture did not end', error));
  });
  private readonly picker = new RegionPicker();
  private readonly frozenScreen: FrozenScreen;
  private readonly hotkeys = new Hotkeys(globalShortcut, {
    startStop: () => (this.state.status === 'idle' ? this.startFromHotkey() : this.session?.finish()),
    pauseResume: () => this.session?.togglePause(),
    captureNow: () => this.session?.captureNow(),
    simpleCapture: () => this.activeGuide && this.simpleCapture(this.activeGuide, null),
  });
  /** The guide open in the editor, for the hotkeys. */
  private activeGuide: string | null = null;
  /** The person is choosing a new hotkey by pressing it. */
  private recordingHotkey = false;
  /** The person is choosing on the frozen screen. */
  private busy = false;

  constructor(private readonly uses: CaptureUses) {
    this.main = new MainWindow(uses.mainWindow);
    this.frozenScreen = new FrozenScreen(uses.native, uses.settings, this.main, this.picker);
  }

  get state(): CaptureState {
    return this.session?.current ?? idleCaptureState;
  }

  api(): Pick<ServedApi, 'capture' | 'overlay'> {
    return {
      capture: {
        state: () => this.state,
        start: (guideId, target) => this.start(guideId, target),
        pause: () => this.session?.pause(),
        resume: () => this.session?.resume(),
        finish: () => this.session?.finish(),
        captureNow: () => this.session?.captureNow(),
        undoLast: () => this.session?.undoLast(),
        setFrameVisible: (visible) => this.session?.setFrameVisible(visible),
        pickRegion: () => this.pickRegion(),
        screenshotStep: (guideId, after) => this.simpleCapture(guideId, after),
        setActiveGuide: (guideId) => {
          this.activeGuide = guideId;
        },
        hotkeyStatus: () => this.hotkeys.current(),
        recordHotkey: (recording) => this.recordHotkey(recording),
      },
      overlay: {
        init: () => this.picker.overlayInit(),
        ready: () => this.picker.overlayReady(),
        done: (answer) => this.picker.overlayDone(answer),
      },
    };
  }

  registerHotkeys(): void {
    if (this.recordingHotkey) this.hotkeys.pause();
    else this.hotkeys.register(this.uses.settings.get().hotkeys);
  }

  recordHotkey(recording: boolean): void {
    if (recording === this.recordingHotkey) return;
    this.recordingHotkey = recording;
    this.registerHotkeys();
  }

  settingsChanged(): void {
    this.session?.settingsChanged();
    this.registerHotkeys();
  }

  stepUpdated(step: Step): void {
    this.session?.stepUpdated(step);
  }

  /** What was done in other programs until now still becomes steps. */
  async settle(): Promise<void> {
    await this.session?.finish();
  }

  shutdown(): void {
    this.hotkeys.release();
    this.session?.pause();
  }

  /** One screenshot as PNG bytes; null when the person cancelled. */
  async captureImage(): Promise<Uint8Array | null> {
    if (this.state.status !== 'idle') throw new PlainError('Finish the current capture first');
    return this.busy ? null : this.chosen(() => this.frozenScreen.takeImage());
  }

  private async start(guideId: string, target: CaptureTarget): Promise<CaptureState> {
    this.uses.beforeStart();
    this.session ??= this.createSession();
    const state = await this.session.start(guideId, target);
    const { area, region } = target;
    this.uses.settings.update({ capture: { lastArea: area, ...(region && { lastRegion: region }) } });
    return state;
  }

  private createSession(): CaptureSession {
    const { native, steps, files, settings, scan, libraryChanged } = this.uses;
    return new CaptureSession({
      native: native(),
      steps: {
        create(guideId, input) {
          const step = steps.create(guideId, input);
          libraryChanged();
          return step;
        },
        trash(ids) {
          steps.trash(ids);
          libraryChanged();
        },
      },
      files,
      settings: () => settings.get(),
      compatGrab,
      onStepCaptured: (step, typed) => scan.enqueue(step.id, settings.get().capture.redact.enabled, typed),
      onEnd: (stepIds, typed) => settings.get().capture.redact.enabled && scan.lookAgain(stepIds, typed),
      ui: {
        enter: (state, watch) => this.enterCapture(state, watch),
        update: (state) => this.onState(state),
        exit: (guideId, failure) => this.exitCapture(guideId, failure),
        barCovers: (point) => this.overlays.barCovers(point),
      },
    });
  }

  private async enterCapture(state: CaptureState, watch: () => Promise<void>): Promise<void> {
    // Once the main window is gone, people begin at once: what they do then must not be missed.
    await this.overlays.prepareBar(state.region);
    await watch();
    if (this.state.status === 'idle') return;
    await this.main.hideMain();
    this.overlays.showBar();
    // The capture may have ended meanwhile.
    this.overlays.syncFrame(this.state);
  }

  private onState(state: CaptureState): void {
    this.uses.broadcast('capture-state', state);
    this.overlays.syncFrame(state);
  }

  private exitCapture(guideId: string, failure: string | null): void {
    this.overlays.close();
    this.main.restoreMain();
    this.uses.broadcast('capture-finished', { guideId, failure });
  }

  private async pickRegion(): Promise<PhysicalRect | null> {
    if (this.busy) throw new PlainError('The region picker is already open');
    return this.chosen(() => this.frozenScreen.pickRegion());
  }

  private async chosen<T>(choose: () => Promise<T>): Promise<T> {
    this.busy = true;
    try {
      return await choose();
    } finally {
      this.busy = false;
      this.main.restoreMain();
    }
  }

  private async simpleCapture(guideId: string, after: string | null): Promise<Step | null> {
    const { steps, files, settings, scan, libraryChanged } = this.uses;
    steps.requireGuide(guideId);
    const image = await this.captureImage();
    if (!image) return null;
    const imagePath = storeImage(files, guideId, image);
    const step = steps.create(guideId, { imagePath, after });
    libraryChanged();
    scan.enqueue(step.id, settings.get().capture.redact.enabled);
    return step;
  }

  private async startFromHotkey(): Promise<void> {
    const guideId = this.activeGuide;
    if (!guideId || this.busy) return;
    const { lastArea: area, lastRegion } = this.uses.settings.get().capture;
    if (area === 'region' && !lastRegion) await this.pickAndStart(guideId);
    else await this.start(guideId, { area, region: lastRegion });
  }

  private async pickAndStart(guideId: string): Promise<void> {
    this.busy = true;
    let started = false;
    try {
      const region = await this.frozenScreen.pickRegion();
      if (!region) return;
      await this.start(guideId, { area: 'region', region });
      started = true;
    } finally {
      this.busy = false;
      if (!started) this.main.restoreMain();
    }
  }
}
