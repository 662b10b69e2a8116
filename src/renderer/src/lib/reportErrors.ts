import { MAX_REPORT_ERRORS, type RecentError, scrubReportError } from '@shared/support';

/** They outlive the reload that a crash screen asks for. */
const STORE = 'recent-errors';
const errors = storedErrors();

function storedErrors(): RecentError[] {
  try {
    const stored: unknown = JSON.parse(sessionStorage.getItem(STORE) ?? '[]');
    return Array.isArray(stored) ? stored : [];
  } catch {
    return [];
  }
}

/** The failure's kind and message. Never throws. */
export function errorText(error: unknown): string {
  try {
    return error instanceof Error ? `${error.name}: ${error.message}` : String(error);
  } catch {
    return 'An error that cannot be shown as text';
  }
}

/** Remembers a failure for problem reports. Never throws. */
export function recordReportError(source: string, error: unknown): void {
  const message = scrubReportError(errorText(error));
  errors.push({ at: new Date().toISOString(), source: source.slice(0, 80), message });
  if (errors.length > MAX_REPORT_ERRORS) errors.shift();
  try {
    sessionStorage.setItem(STORE, JSON.stringify(errors));
  } catch {
    // They are still remembered until the page is reloaded.
  }
}

/** The newest failures of this window, oldest first. */
export function recentReportErrors(): RecentError[] {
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
