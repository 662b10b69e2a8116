import type { AppWindow } from '@platform';
import type { ServedApi } from '@shared/api';
import type { BackupFileInfo } from '@shared/backups';
import type { ExportFile } from '@shared/export/job';
import { type GuideMeMode, type GuideMeState, idleGuideMe } from '@shared/guideMe';
import type { Guide, Placeholder } from '@shared/records';
import type { RefreshSession } from '@shared/refresh';
import type { ReplaceOutcome, ReplaceQuery, ReplaceResults, ReplaceScope } from '@shared/replace';
import type { AppSettings } from '@shared/settings';
import type { KeyStore } from './ai/keys';
import type { Clock, Db } from './db/database';
import type { GuideRepo } from './db/guides';
import type { StepRepo } from './db/steps';
import type { VersionRepo } from './db/versions';
import { PlainError } from './errors';
import type { GuideFiles } from './files';
import type { NativeModule } from './native';
import type { ClickHook } from './recordingHook';
import type { TransferUses } from './transfer';
import type { BackupService } from './transfer/backupService';

/**
 * The parts of the application that are still to be built, each with what the core gives it and what the
 * core expects of it. Whoever builds one takes its entry out of this file.
 */

const NOT_BUILT = 'This part of Dovra isn’t built yet.';

function notBuilt(): never {
  throw new PlainError(NOT_BUILT);
}

/** Answers with the given members; every other operation fails. */
function unbuilt<T extends object>(members: Partial<NoInfer<T>> = {}): T {
  return new Proxy(members as T, {
    get: (target, name) => (name in target ? Reflect.get(target, name) : notBuilt),
  });
}

/** A class whose instances answer like that. */
function unbuiltClass<T extends object, Uses extends unknown[]>(members: Partial<NoInfer<T>> = {}) {
  const handler = { construct: () => unbuilt(members) };
  return new Proxy(class {}, handler) as unknown as new (
    ...uses: Uses
  ) => T;
}

type MainWindow = () => AppWindow | null;

// Guide Me and screen recording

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

export const ClickRecorder = unbuiltClass<object, [hook: ClickHook]>();

interface Recording {
  /** Whether a recording is being written now. */
  active(): boolean;
  api?: ServedApi['recording'];
}

export function createRecording(_window: MainWindow, _canStart: () => boolean, _clicks: object): Recording {
  return { active: () => false };
}

// Guide files, backups and the online service

export function createPublishApis(_uses: TransferUses): Pick<ServedApi, 'publish' | 'ninjaone'> {
  return { publish: unbuilt(), ninjaone: unbuilt() };
}

/** This computer, as the online service knows it. */
interface DeviceIdentity {
  id: string;
  name: string;
}

export function loadDevice(_userData: string, name: string): DeviceIdentity {
  return { id: '', name };
}

/** The address of the online service; null while the application holds none. */
export const accountUrl = (): string | null => null;

/** Authorised requests to the online service. */
type CloudTransport = object;

interface CloudUses {
  address: string | null;
  device: DeviceIdentity;
  secrets: KeyStore;
  workDir: string;
  open: (address: string) => Promise<void>;
  computer: string;
  backups: BackupService;
  version: string;
  autoEnabled: () => boolean;
}

export interface Cloud {
  api: ServedApi['cloud'];
  /** Offers a new backup to the automatic upload. */
  autoBackup(backup: BackupFileInfo): void;
  transport: CloudTransport;
}

export function createCloudApi(_uses: CloudUses): Cloud {
  return { api: unbuilt(), autoBackup() {}, transport: {} };
}

interface SyncUses {
  db: Db;
  files: GuideFiles;
  versions: VersionRepo;
  transport: CloudTransport;
  /** Answers the copy's id. */
  duplicateGuide: (id: string) => string;
  version: string;
  computer: string;
  autoEnabled: () => boolean;
  changed: () => void;
}

export interface Sync {
  api: ServedApi['sync'];
  tick(): void;
}

export function createSyncApi(_uses: SyncUses): Sync {
  return { api: unbuilt(), tick() {} };
}

// Websites

export interface SiteWriter {
  begin(folder: string, name: string): { token: string; folder: string };
  write(token: string, files: ExportFile[]): void;
  finish(token: string, info: { name: string; guides: number }): { index: string };
  cancel(token: string): void;
}

export const SiteWriter = unbuiltClass<SiteWriter, []>();

// Approval, find and replace

export interface ApprovalService {
  /** Tells of an approved guide whether it changed since. */
  decorate<G extends Guide>(guide: G): G;
}

interface ApprovalUses {
  guides: GuideRepo;
  steps: StepRepo;
  versions: VersionRepo;
  userName: () => string;
  now: Clock;
  placeholders: () => Placeholder[];
}

export const ApprovalService = unbuiltClass<ApprovalService, [ApprovalUses]>({
  decorate: (guide) => guide,
});

interface EmailApprovalUses {
  approvals: ApprovalService;
  guides: GuideRepo;
  transport: CloudTransport;
  /** The placeholders as JSON text: they are part of what is approved. */
  context: () => string;
  dateFormat: () => string;
  changed: () => void;
}

export function createEmailApprovals(_uses: EmailApprovalUses): ServedApi['approval'] {
  return unbuilt();
}

export interface TextReplacer {
  find(query: ReplaceQuery, scope: ReplaceScope, replacement?: string): ReplaceResults;
  replace(query: ReplaceQuery, replacement: string, scope: ReplaceScope, keys: string[]): ReplaceOutcome;
}

export const TextReplacer = unbuiltClass<TextReplacer, [Db, GuideRepo, StepRepo, VersionRepo]>();

// AI

export type AiService = ServedApi['ai'] & {
  /** WAV bytes of the text, spoken by the provider's voice. */
  speak(text: string, voice: string): Promise<Uint8Array>;
};

export const AiService = unbuiltClass<AiService, [{ settings: () => AppSettings['ai']; keys: KeyStore }]>();
