import type { ServedApi } from '@shared/api';
import type { Step } from '@shared/records';
import type { AppSettings } from '@shared/settings';
import type { AiService } from '../ai/service';
import { ApprovalService, createEmailApprovals } from '../approval';
import type { Cloud } from '../cloud';
import { type Db, nowIso } from '../db/database';
import { FolderRepo } from '../db/folders';
import { GuideRepo } from '../db/guides';
import { TextReplacer } from '../db/replace';
import { SearchIndex } from '../db/search';
import { StepRepo } from '../db/steps';
import { TemplateRepo } from '../db/templates';
import { VersionRepo } from '../db/versions';
import type { ExportIo } from '../export/exportIo';
import type { GuideMeController } from '../guideme';
import type { GuideFiles } from '../library/files';
import type { PictureIo } from '../library/pictureIo';
import type { SharedSteps } from '../library/sharedSteps';
import type { PublishApi } from '../publish';
import type { ScanService } from '../scan';
import type { SettingsStore } from '../settings';
import { SiteWriter } from '../site';
import type { TransferApi } from '../transfer';
import { afterHiding } from './afterHiding';
import { changeNotifier } from './changes';
import { designOperations } from './designs';
import { exportOperations } from './export';
import { folderOperations } from './folders';
import { guideMeOperations, refreshOperations } from './guideMe';
import { guideOperations } from './guides';
import { noRecording } from './noRecording';
import { replaceOperations } from './replace';
import { settingsOperations } from './settings';
import { sharedOperations } from './shared';
import { siteOperations } from './site';
import { type SystemVoices, speechOperations } from './speech';
import { stepOperations } from './steps';
import { versionOperations } from './versions';

/** Groups that are served elsewhere and only pass through. */
type PassedThrough = 'app' | 'updates' | 'native' | 'capture' | 'overlay' | 'sync';

export interface ServiceUses extends Pick<ServedApi, PassedThrough>, TransferApi, PublishApi {
  db: Db;
  files: GuideFiles;
  shared: SharedSteps;
  settings: SettingsStore;
  onLibraryChanged: () => void;
  onSettingsChanged: (next: AppSettings) => void;
  onStepUpdated: (step: Step) => void;
  /** A change has waited for a second until a text is hidden. */
  onWaiting: () => void;
  scan: ScanService;
  io: PictureIo;
  exportIo: ExportIo;
  guideMe: GuideMeController;
  recording?: ServedApi['recording'];
  cloud: Pick<Cloud, 'api' | 'transport'>;
  /** Where websites for the online service are built. */
  cloudWorkDir: string;
  ai: AiService;
  voices: SystemVoices;
}

/** Every operation that pages may ask for. */
export function createService(uses: ServiceUses): ServedApi {
  const { db, files, shared, settings, scan, exportIo, guideMe, cloud, ai } = uses;
  const guides = new GuideRepo(db);
  const steps = new StepRepo(db, nowIso, () => settings.get().placeholders);
  const versions = new VersionRepo(db, guides, steps);
  const approvals = new ApprovalService({
    guides,
    steps,
    versions,
    userName: () => settings.get().general.userName,
    now: nowIso,
    contentContext: () => settings.get().placeholders,
    scanned: (id) => scan.scanned(id),
  });
  const search = new SearchIndex(db);
  const notify = changeNotifier(
    () => {
      uses.onLibraryChanged();
      scan.followText();
    },
    () => shared.sync(),
  );
  const whenHidden = afterHiding(scan, uses.onWaiting);

  return {
    recording: uses.recording ?? noRecording,
    app: uses.app,
    updates: uses.updates,
    guides: guideOperations({ guides, steps, files, approvals, whenHidden, notify }),
    search: { query: (text) => search.search(text) },
    replace: replaceOperations(new TextReplacer(db, guides, steps, versions), versions, notify),
    approval: createEmailApprovals({
      approvals,
      guides,
      transport: cloud.transport,
      context: () => JSON.stringify(settings.get().placeholders),
      dateFormat: () => settings.get().general.dateFormat,
      changed: () => notify(null),
    }),
    versions: versionOperations(versions, notify),
    folders: folderOperations(new FolderRepo(db), files, whenHidden, notify),
    steps: stepOperations({
      steps,
      files,
      scan,
      settings,
      io: uses.io,
      onStepUpdated: uses.onStepUpdated,
      followSets: () => void shared.sync(),
      notify,
    }),
    settings: settingsOperations(settings, uses.onSettingsChanged),
    capture: uses.capture,
    overlay: uses.overlay,
    export: exportOperations(exportIo),
    designs: designOperations(new TemplateRepo(db), exportIo),
    cloud: cloud.api,
    sync: uses.sync,
    site: siteOperations(new SiteWriter(), exportIo, uses.cloudWorkDir),
    transfer: uses.transfer,
    backups: uses.backups,
    ninjaone: uses.ninjaone,
    publish: uses.publish,
    ai,
    guideMe: guideMeOperations(guideMe),
    shared: sharedOperations(shared, guides, scan, notify),
    refresh: refreshOperations(guideMe, notify),
    speech: speechOperations(uses.voices, ai),
    native: uses.native,
  };
}
