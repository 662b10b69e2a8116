import { hostname } from 'node:os';
import { join } from 'node:path';
import { app, safeStorage } from '@platform';
import type { ServedApi } from '@shared/api';
import { accountUrl } from '@shared/cloud';
import type { AppSettings } from '@shared/settings';
import { type Cipher, KeyStore } from '../ai/keys';
import { AiService } from '../ai/service';
import { broadcast } from '../broadcast';
import { CaptureController } from '../capture/controller';
import { createCloudApi } from '../cloud';
import { loadDevice } from '../cloud/device';
import { type Db, nowIso } from '../db/database';
import { GuideRepo } from '../db/guides';
import { StepRepo } from '../db/steps';
import { VersionRepo } from '../db/versions';
import { PlainError } from '../errors';
import { createExportIo } from '../export/exportIo';
import { systemVoices } from '../export/voices';
import { GuideMeController, OverlayWindow } from '../guideme';
import { removeUnfinishedGuides } from '../library/deletedFiles';
import { duplicateGuide } from '../library/duplicateGuide';
import { GuideFiles } from '../library/files';
import { pictureIo } from '../library/pictureIo';
import { SharedSteps } from '../library/sharedSteps';
import { createNativeDiagnostics, loadNative, requireNative } from '../native';
import { createPublishApi } from '../publish';
import { ClickRecorder, createRecording } from '../recording';
import { recordingHook } from '../recording/recordingHook';
import { run } from '../run';
import { ScanService } from '../scan';
import { PENDING_SCANS } from '../scan/pendingScans';
import { createService } from '../service';
import type { SettingsStore } from '../settings';
import { createSyncApi } from '../sync';
import { openExternal } from '../system';
import { createTransferApi } from '../transfer';
import { BackupService } from '../transfer/backup/backupService';
import { inThreads } from '../transfer/backup/backupWork';
import { transferIo } from '../transfer/transferIo';
import { handleImageScheme, handlePreviewScheme, storePreview } from '../windows/schemes';

const NOTION_API = 'https://api.notion.com/v1';

interface ServicesOptions extends Pick<ServedApi, 'app' | 'updates'> {
  userData: string;
  dataDir: string;
  db: Db;
  settings: SettingsStore;
  /** After a page changed the settings, before other pages are told. */
  applyDesktop: (next: AppSettings) => void;
}

/** Makes every service once, for the whole run, and joins them. */
export function createServices(options: ServicesOptions) {
  const { userData, dataDir, db, settings, applyDesktop } = options;
  const env = process.env;
  const version = app.getVersion();
  const computer = hostname();
  const mainWindow = () => run.mainWindow;
  const libraryChanged = () => broadcast('library-changed');
  const settingsChanged = (next: AppSettings) => broadcast('settings-changed', next);

  const files = new GuideFiles(join(dataDir, 'guides'));
  handleImageScheme(files);
  handlePreviewScheme();

  const guides = new GuideRepo(db);
  removeUnfinishedGuides(files, (id) => guides.get(id) !== null);
  const steps = new StepRepo(db, nowIso, () => settings.get().placeholders);
  const versions = new VersionRepo(db, guides, steps);
  const shared = new SharedSteps(db, guides, steps, files);

  const scan = new ScanService({
    recognize: (path, thorough) => requireNative().recognizeText(path, thorough),
    recognizeAgain: async (path) => (await requireNative().recognizeAgain?.(path)) ?? null,
    steps,
    files,
    pendingFile: join(dataDir, PENDING_SCANS),
    settings: () => settings.get(),
    changed: libraryChanged,
    followSets: () => void (shared.sync() > 0 && guidesArrived()),
  });

  const capture = new CaptureController({
    native: requireNative,
    steps,
    files,
    settings,
    mainWindow,
    broadcast,
    libraryChanged,
    scan,
    beforeStart() {
      if (recording.active()) throw new PlainError('Stop video recording before capturing guide steps.');
      guideMe.stop();
    },
  });

  const guideMe = new GuideMeController({
    native: requireNative,
    guides,
    steps,
    mainWindow,
    createOverlay: (overlay) => new OverlayWindow(overlay),
    captureActive: () => capture.state.status !== 'idle',
    recordingActive: (): boolean => recording.active(),
    broadcast: (state) => broadcast('guide-me-state', state),
    files,
    versions,
    rescan: (stepId, dropped) => scan.retaken(stepId, dropped),
    words: async (stepId) => {
      // A queued scan reads them anyway.
      await scan.scanned(steps.require(stepId).guideId);
      return scan.words(stepId);
    },
    redact: () => settings.get().capture.redact,
    refreshReady: (guideId) => broadcast('refresh-ready', { guideId }),
  });

  const recording = createRecording(
    mainWindow,
    () => capture.state.status === 'idle',
    new ClickRecorder(
      recordingHook(
        () => guideMe.stop(),
        () => settings.get().capture,
      ),
    ),
  );

  const backups = new BackupService({
    dataDir,
    userData,
    settings: () => settings.get().backup,
    version,
    work: inThreads(join(app.getPath('app'), 'out', 'backup', 'index.js')),
  });

  const secureCipher: Cipher = {
    available: () => safeStorage.isEncryptionAvailable(),
    encrypt: (text) => safeStorage.encryptString(text),
    decrypt: (bytes) => safeStorage.decryptString(bytes),
  };
  const keyStore = (file: string) => new KeyStore(join(userData, file), secureCipher);
  const secrets = keyStore('publish-keys.json');

  const guidesArrived = () => {
    libraryChanged();
    scan.followText();
  };

  const transfer = createTransferApi({
    db,
    files,
    settings,
    versions,
    backups,
    folgeFolder: env.VANTORELLE_FOLGE_DIR || join(app.getPath('appData'), 'Folge'),
    version,
    pickedFiles: run.pickedFiles,
    scan,
    changed: guidesArrived,
    restored: () => void sync.tick(),
    settingsChanged,
    io: transferIo,
  });

  const publish = createPublishApi({
    db,
    settings,
    secrets,
    ninjaDirectory: keyStore('ninjaone-org-directory.json'),
    notionAddress: env.VANTORELLE_NOTION_API || NOTION_API,
    changed: guidesArrived,
    settingsChanged,
    openExternal,
  });

  const cloudWorkDir = join(userData, 'cloud-build');
  const cloud = createCloudApi({
    address: (!app.isPackaged && env.VANTORELLE_ACCOUNT_URL) || accountUrl(),
    device: loadDevice(userData, computer),
    secrets,
    workDir: cloudWorkDir,
    open: openExternal,
    computer,
    backups,
    version,
    autoEnabled: () => settings.get().backup.cloud,
    connected: () => void sync.learnAccount(),
  });
  // Whoever goes on working would lose it to a restore at some later start.
  app.on('quit-cancelled', () => backups.cancelRestore());
  backups.afterCreate = (backup) => cloud.autoBackup(backup);

  const sync = createSyncApi({
    db,
    files,
    versions,
    transport: cloud.transport,
    duplicateGuide: (id) => duplicateGuide(guides, files, id).id,
    version,
    computer,
    scanned: (guideId) => scan.scanned(guideId),
    followSets() {
      if (shared.sync() > 0) guidesArrived();
    },
    autoEnabled: () => settings.get().backup.cloudSync,
    takingPictures(id) {
      const { mode, guideId } = guideMe.current();
      return capture.state.guideId === id || (mode === 'refresh' && guideId === id);
    },
    changed: guidesArrived,
  });

  const api = createService({
    ...transfer,
    ...publish,
    ...capture.api(),
    app: options.app,
    updates: options.updates,
    native: createNativeDiagnostics(loadNative),
    sync: sync.api,
    db,
    files,
    shared,
    settings,
    onLibraryChanged: libraryChanged,
    onSettingsChanged(next) {
      applyDesktop(next);
      settingsChanged(next);
      capture.settingsChanged();
    },
    onStepUpdated: (step) => capture.stepUpdated(step),
    onWaiting: () => broadcast('hiding-text'),
    scan,
    io: { ...pictureIo, screenshot: () => capture.captureImage() },
    exportIo: Object.assign(createExportIo(mainWindow, run.chosenFolders), { preview: storePreview }),
    guideMe,
    recording: recording.api,
    cloud,
    cloudWorkDir,
    ai: new AiService({ settings: () => settings.get().ai, keys: keyStore('ai-keys.json') }),
    voices: systemVoices,
  });

  return { api, capture, guideMe, backups, sync, scan };
}
