import type { AppWindow } from '@platform';
import type { GuideMeMode, GuideMeState } from '@shared/guideme';
import { idleGuideMe } from '@shared/guideme';
import type { RefreshSession } from '@shared/guideme/refresh';
import type { GuideRepo } from '../db/guides';
import type { StepRepo } from '../db/steps';
import type { VersionRepo } from '../db/versions';
import type { GuideFiles } from '../library/files';
import type { NativeModule } from '../native';
import { unbuiltClass } from '../unbuilt';

type MainWindow = () => AppWindow | null;

export interface GuideMeController {
  start(guideId: string, stepId: string | null, mode: GuideMeMode): Promise<GuideMeState>;
  capture(): Promise<void>;
  next(): void;
  back(): void;
  choose(target: string): void;
  hover(over: boolean): void;
  current(): GuideMeState;
  stop(): void;
  /** Waits for a running search of the screen, 4 s at most. */
  settle(): Promise<void>;
  pending(guideId: string): RefreshSession | null;
  apply(guideId: string, stepIds: string[]): number;
  discard(guideId: string): void;
}

interface GuideMeUses {
  native: () => NativeModule;
  guides: GuideRepo;
  steps: StepRepo;
  mainWindow: MainWindow;
  captureActive: () => boolean;
  broadcast: (state: GuideMeState) => void;
  files: GuideFiles;
  versions: VersionRepo;
  rescan: (stepId: string) => void;
  refreshReady: (guideId: string) => void;
}

export const GuideMeController = unbuiltClass<GuideMeController, [GuideMeUses]>({
  current: () => idleGuideMe,
  stop() {},
  settle: async () => {},
  pending: () => null,
});
