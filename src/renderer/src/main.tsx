import { LucideProvider } from 'lucide-react';
import type { ComponentType } from 'react';
import { createRoot } from 'react-dom/client';
import { AppErrorBoundary, RecoveryScreen, reloadPage } from './components/AppRecovery';
import { keepStrayTyping } from './editor/strayTyping';
import { guardDoubleClicks } from './frame/doubleClicks';
import { keepTextHistories } from './frame/textHistory';
import { followTheme } from './frame/theme';
import { errorText, recordReportError, watchReportErrors } from './lib/reportErrors';
import { guardRunningWork } from './lib/stayOpen';

watchReportErrors();
guardDoubleClicks();
keepTextHistories();
keepStrayTyping();
guardRunningWork();

const isOverlay = window.location.hash.startsWith('#/overlay/');
if (!isOverlay) followTheme();

const root = createRoot(document.getElementById('root') as HTMLElement);
if (!isOverlay)
  root.render(
    <div role="status" className="page-loading">
      Loading Dovra…
    </div>,
  );

const loadInterface = (): Promise<ComponentType> =>
  isOverlay
    ? import('./overlays/OverlayApp').then((module) => module.OverlayApp)
    : import('./App').then((module) => module.App);

loadInterface()
  .then((Interface) =>
    root.render(
      <AppErrorBoundary>
        <LucideProvider size={16} strokeWidth={1.75}>
          <Interface />
        </LucideProvider>
      </AppErrorBoundary>,
    ),
  )
  .catch((error) => {
    recordReportError('Interface startup', error);
    console.error('[renderer] Could not load the interface', error);
    root.render(
      <RecoveryScreen
        title="Dovra couldn’t load its interface"
        message="The app’s interface could not be loaded. Reload to try again."
        detail={errorText(error)}
        retry={reloadPage}
        retryLabel="Reload app"
      />,
    );
  });
