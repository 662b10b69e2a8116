import { join } from 'node:path';
import {
  type AppWindow,
  app,
  type CaptureSource,
  desktopCapturer,
  dialog,
  protocol,
  screen,
  session,
} from '@platform';
import { RECORDING_SCHEME } from '../windows/schemes';
import type { ClickFrame, ClickRecorder } from './clickRecorder';
import { RecordingDraft } from './recordingDraft';
import { RecordingService } from './recordingService';

export { ClickRecorder } from './clickRecorder';

const RETENTION_CHECK_MS = 3_600_000;

/** Builds the core's side of screen recording, once for the run, and joins it to the desktop. */
export function createRecording(
  window: () => AppWindow | null,
  canStart: () => boolean,
  clicks: ClickRecorder,
) {
  const draft = new RecordingDraft(join(app.getPath('userData'), 'recordings'));
  const service = new RecordingService({
    draft,
    clicks,
    window,
    canStart,
    frameOf,
    getSources: desktopCapturer.getSources,
    chooseFile: (options) => dialog.showSaveDialog(window(), options),
  });
  session.setDisplayMediaHandler((caller) => service.sourceFor(caller));
  protocol.handle(RECORDING_SCHEME, (request) => service.servePreview(request));
  const retention = setInterval(() => service.checkRetention(), RETENTION_CHECK_MS).unref();
  app.on('will-quit', () => {
    clearInterval(retention);
    service.preserve();
  });
  return { active: () => draft.active, api: service.api };
}

function frameOf({ id, kind, displayId }: CaptureSource): ClickFrame {
  if (kind === 'window') return { kind, handle: Number(id.split(':')[1]) };
  const display = screen.getAllDisplays().find((one) => one.id === displayId) ?? screen.getPrimaryDisplay();
  return { kind, rect: display.physicalBounds };
}
