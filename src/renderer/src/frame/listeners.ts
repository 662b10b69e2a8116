import { useEffect } from 'react';
import { recordReportError } from '@/lib/reportErrors';
import { goTo, routes } from '@/lib/routes';
import { useApiEvent } from '@/lib/useApiEvent';
import { useLibrary } from '@/stores/library';

/** What the core asks of the main window. These draw nothing. */

async function takeOpenFiles(): Promise<void> {
  const paths = await api.app.takeOpenFiles();
  if (!paths.length) return;
  goTo(routes.library);
  useLibrary.setState(({ pendingImport }) => ({ pendingImport: [...(pendingImport ?? []), ...paths] }));
}

async function captureNewGuide(): Promise<void> {
  const { id } = await api.guides.create({ title: 'Untitled' });
  goTo(routes.guide(id, { capture: '1' }));
}

/** Guide files that were opened with the app, also those from before this page was there. */
export function OpenFilesFromWindows() {
  const take = () => void takeOpenFiles().catch((error) => recordReportError('Opening guide files', error));
  useEffect(take, []);
  useApiEvent('open-files', take);
  return null;
}

export function CaptureFromTray() {
  useApiEvent('tray-capture', () => {
    captureNewGuide().catch((error) => recordReportError('Capture from the tray', error));
  });
  return null;
}

export function OpenGuideAfterCapture() {
  useApiEvent('capture-finished', ({ guideId }) => goTo(routes.guide(guideId)));
  return null;
}
