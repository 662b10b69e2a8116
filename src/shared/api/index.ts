import { type AiApi, aiMethods } from './ai';
import { type AppApi, appMethods } from './app';
import { type ApprovalApi, approvalMethods } from './approval';
import { type BackupsApi, backupsMethods } from './backups';
import { type CaptureApi, captureMethods } from './capture';
import { type CloudApi, cloudMethods } from './cloud';
import { type DesignsApi, designsMethods } from './designs';
import type { ApiEventName, ApiEvents } from './events';
import { type ExportApi, exportMethods } from './export';
import { type FoldersApi, foldersMethods } from './folders';
import { type GuideMeApi, guideMeMethods } from './guideMe';
import { type GuidesApi, guidesMethods } from './guides';
import { type NativeApi, nativeMethods } from './native';
import { type NinjaOneApi, ninjaoneMethods } from './ninjaone';
import type { Served } from './operations';
import { type OverlayApi, overlayMethods } from './overlay';
import { type PublishApi, publishMethods } from './publish';
import { type RecordingApi, recordingMethods } from './recording';
import { type RefreshApi, refreshMethods } from './refresh';
import { type ReplaceApi, replaceMethods } from './replace';
import { type SearchApi, searchMethods } from './search';
import { type SettingsApi, settingsMethods } from './settings';
import { type SharedApi, sharedMethods } from './shared';
import { type SiteApi, siteMethods } from './site';
import { type SpeechApi, speechMethods } from './speech';
import { type StepsApi, stepsMethods } from './steps';
import { type SyncApi, syncMethods } from './sync';
import { type TransferApi, transferMethods } from './transfer';
import { type UpdatesApi, updatesMethods } from './updates';
import { type VersionsApi, versionsMethods } from './versions';

export * from './events';

/** Every operation that pages may ask of the core, by group. */
interface Api {
  recording: RecordingApi;
  app: AppApi;
  updates: UpdatesApi;
  guides: GuidesApi;
  search: SearchApi;
  replace: ReplaceApi;
  approval: ApprovalApi;
  versions: VersionsApi;
  folders: FoldersApi;
  steps: StepsApi;
  settings: SettingsApi;
  capture: CaptureApi;
  overlay: OverlayApi;
  export: ExportApi;
  designs: DesignsApi;
  cloud: CloudApi;
  sync: SyncApi;
  site: SiteApi;
  transfer: TransferApi;
  backups: BackupsApi;
  ninjaone: NinjaOneApi;
  publish: PublishApi;
  ai: AiApi;
  guideMe: GuideMeApi;
  shared: SharedApi;
  refresh: RefreshApi;
  speech: SpeechApi;
  native: NativeApi;
}

/** The core's handlers and the pages' functions are both made from this table. */
export const apiMethods: { readonly [G in keyof Api]: readonly (keyof Api[G] & string)[] } = {
  recording: recordingMethods,
  app: appMethods,
  updates: updatesMethods,
  guides: guidesMethods,
  search: searchMethods,
  replace: replaceMethods,
  approval: approvalMethods,
  versions: versionsMethods,
  folders: foldersMethods,
  steps: stepsMethods,
  settings: settingsMethods,
  capture: captureMethods,
  overlay: overlayMethods,
  export: exportMethods,
  designs: designsMethods,
  cloud: cloudMethods,
  sync: syncMethods,
  site: siteMethods,
  transfer: transferMethods,
  backups: backupsMethods,
  ninjaone: ninjaoneMethods,
  publish: publishMethods,
  ai: aiMethods,
  guideMe: guideMeMethods,
  shared: sharedMethods,
  refresh: refreshMethods,
  speech: speechMethods,
  native: nativeMethods,
};

/** The request channel of one operation. Events use their own names, which hold no colon. */
export function channelName(group: string, operation: string): string {
  return `${group}:${operation}`;
}

/** The one notice that a page sends without waiting for an answer: the path of a dropped file. */
export const DROPPED_FILE = 'dropped-file';

/** What the core must serve. */
export type ServedApi = { [G in keyof Api]: Served<Api[G]> };

/** What pages find as the global `api`. */
export interface PageApi extends Api {
  /** Answers a function that ends this subscription. */
  on<E extends ApiEventName>(event: E, listener: (payload: ApiEvents[E]) => void): () => void;
  /** The path of a file from a drop or a file field; "" when it has none. The core may then read it. */
  filePath(file: File): Promise<string>;
}
