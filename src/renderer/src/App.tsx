import { useEffect, useState } from 'react';
import { HashRouter } from 'react-router';
import { RecoveryScreen } from './components/AppRecovery';
import { CommandPalette } from './components/commandPalette/CommandPalette';
import { DialogHost } from './components/dialogs/DialogHost';
import { ReplaceHost } from './components/replace/ReplaceHost';
import { SaveRecovery } from './components/saveRecovery/SaveRecovery';
import { Sidebar } from './components/sidebar/Sidebar';
import { Tooltips } from './components/ui/Tooltips';
import { VideoRecorderHost } from './components/videoRecorder/VideoRecorderHost';
import { GlobalCommands } from './frame/GlobalCommands';
import { HoldSync } from './frame/HoldSync';
import { CaptureFromTray, OpenGuideAfterCapture } from './frame/listeners';
import { OpenFilesFromWindows } from './frame/OpenFilesFromWindows';
import { Pages } from './frame/Pages';
import { type Startup, startUp } from './frame/startUp';
import { TellHiding } from './frame/TellHiding';
import { DocumentImportHost } from './import/DocumentImportHost';
import './app.css';

export function App() {
  const [startup, setStartup] = useState<Startup>({ status: 'loading' });
  const [retries, setRetries] = useState(0);
  // Every retry is a run of its own.
  useEffect(() => startUp(setStartup), [retries]);

  if (startup.status === 'loading')
    return (
      <div role="status" className="page-loading">
        Loading Dovra…
      </div>
    );
  if (startup.status === 'failed')
    return (
      <RecoveryScreen
        title="Dovra couldn’t finish starting"
        message="Your settings or library could not be loaded. Try starting again."
        detail={startup.failure}
        retry={() => setRetries(retries + 1)}
        retryLabel="Retry startup"
      />
    );
  return (
    <HashRouter>
      <div className="app">
        <Sidebar />
        <main className="app-page">
          <Pages />
        </main>
      </div>
      <ReplaceHost />
      <VideoRecorderHost />
      <DocumentImportHost />
      <DialogHost />
      <SaveRecovery />
      <CommandPalette />
      <GlobalCommands />
      <OpenGuideAfterCapture />
      <OpenFilesFromWindows />
      <TellHiding />
      <CaptureFromTray />
      <HoldSync />
      <Tooltips />
    </HashRouter>
  );
}
