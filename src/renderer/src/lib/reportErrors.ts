import { scrubReportError } from '@shared/support';

export interface RecordedError {
  at: string;
  source: string;
  message: string;
}

const MOST_ERRORS = 20;
const errors: RecordedError[] = [];

export function errorText(error: unknown): string {
  return error instanceof Error ? `${error.name}: ${error.message}` : String(error);
}

/** Remembers a failure for problem reports. Never throws. */
export function recordReportError(source: string, error: unknown): void {
  let message = 'An error that cannot be shown as text';
  try {
    message = scrubReportError(errorText(error));
  } catch {
    // The value resists being turned into text; the label still tells where it happened.
  }
  errors.push({ at: new Date().toISOString(), source: source.slice(0, 80), message });
  if (errors.length > MOST_ERRORS) errors.shift();
}

/** The newest failures of this window, oldest first. */
export function recentReportErrors(): RecordedError[] {
  return [...errors];
}

/** From now on failures that no code catches are remembered too. */
export function watchReportErrors(): void {
  window.addEventListener('error', (event) =>
    recordReportError('Uncaught error', event.error ?? event.message),
  );
  window.addEventListener('unhandledrejection', (event) =>
    recordReportError('Unhandled promise', event.reason),
  );
}
