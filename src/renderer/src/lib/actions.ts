import { toast } from '@/components/dialogs';
import { errorMessage } from './errorMessage';
import { recordReportError } from './reportErrors';

/**
 * Runs what the person asked for. A failure is told in a toast and remembered for problem reports; the
 * answer is then undefined.
 */
export async function attempt<T>(action: () => T | Promise<T>): Promise<T | undefined> {
  try {
    return await action();
  } catch (error) {
    recordReportError('App action', error);
    toast(errorMessage(error), 'error');
    return undefined;
  }
}

/** The first titles, one on each line, and how many more there are. */
export function quoteList(titles: readonly string[], max = 5): string {
  const lines = titles.slice(0, max).map((title) => `• ${title}`);
  if (titles.length > max) lines.push(`…and ${titles.length - max} more`);
  return lines.join('\n');
}
