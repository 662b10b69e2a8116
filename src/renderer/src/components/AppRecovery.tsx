import { Component, type ErrorInfo, type ReactNode } from 'react';
import { errorText, recordReportError } from '@/lib/reportErrors';
import { Button } from './ui/Button';
import './appRecovery.css';

interface RecoveryProps {
  title: string;
  message: string;
  detail?: string;
  retry: () => void;
  retryLabel?: string;
}

export function RecoveryScreen({ title, message, detail, retry, retryLabel = 'Try again' }: RecoveryProps) {
  return (
    <main className="recovery" aria-label="App recovery">
      <section role="alert" className="recovery-card">
        <h1>{title}</h1>
        <p>{message}</p>
        <p className="recovery-note">
          Previously saved guides are kept. Recent unsaved edits may need recovery after reloading.
        </p>
        {detail && (
          <details>
            <summary>Error details</summary>
            <pre>{detail}</pre>
          </details>
        )}
        <Button variant="primary" onClick={retry}>
          {retryLabel}
        </Button>
      </section>
    </main>
  );
}

export const reloadPage = () => window.location.reload();

/** Stands in for everything beneath it once drawing failed, until the page is reloaded. */
export class AppErrorBoundary extends Component<
  { children: ReactNode },
  { error: unknown; failed: boolean }
> {
  override state = { error: null as unknown, failed: false };

  static getDerivedStateFromError(error: unknown) {
    return { error, failed: true };
  }

  override componentDidCatch(error: unknown, info: ErrorInfo) {
    recordReportError('Rendering', error);
    console.error('[renderer] Rendering failed', error, info.componentStack);
  }

  override render() {
    if (!this.state.failed) return this.props.children;
    return (
      <RecoveryScreen
        title="Dovra couldn’t display this screen"
        message="The interface encountered an error. Reload the app to try again."
        detail={errorText(this.state.error)}
        retry={reloadPage}
        retryLabel="Reload app"
      />
    );
  }
}
