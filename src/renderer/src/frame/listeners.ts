import { toast } from '@/components/dialogs';
import { expectTyping } from '@/editor/strayTyping';
import { recordReportError } from '@/lib/reportErrors';
import { goTo, routes } from '@/lib/routes';
import { useApiEvent } from '@/lib/useApiEvent';

/** What the core asks of the main window. These draw nothing. */

async function captureNewGuide(): Promise<void> {
  const { id } = await api.guides.create({ title: 'Untitled' });
  goTo(routes.guide(id, { capture: '1' }));
}

export function CaptureFromTray() {
  useApiEvent('tray-capture', () => {
    captureNewGuide().catch((error) => recordReportError('Capture from the tray', error));
  });
  return null;
}

export function OpenGuideAfterCapture() {
  useApiEvent('capture-finished', ({ guideId, failure }) => {
    expectTyping();
    goTo(routes.guide(guideId));
    if (failure) toast(failure, 'error');
  });
  return null;
}
