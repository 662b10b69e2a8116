import { errorMessage } from '@/lib/errorMessage';
import { ExportCancelled } from '../cancelled';

export interface BatchGuide {
  id: string;
  title: string;
}

export interface BatchProgress {
  /** The guide being handled, and how far that one is. */
  index: number;
  done: number;
  total: number;
}

export interface BatchResult {
  successes: number;
  /** Failures, and the warnings of guides that succeeded. */
  problems: string[];
  /** How many a cancelled run did not come to. */
  left: number;
}

/** Handles one guide and returns its warnings. */
export type BatchAction = (
  guide: BatchGuide,
  onProgress: (done: number, total: number) => void,
) => Promise<string[]>;

export const guideName = ({ title }: BatchGuide) => title || 'Untitled';

/** Handles the guides one at a time. A failure is listed and the run goes on; a cancelled run keeps what is done. */
export async function runBatch(
  guides: readonly BatchGuide[],
  action: BatchAction,
  signal: AbortSignal,
  onProgress: (progress: BatchProgress) => void,
): Promise<BatchResult> {
  const result: BatchResult = { successes: 0, problems: [], left: 0 };
  for (const [index, guide] of guides.entries()) {
    result.left = guides.length - index;
    if (signal.aborted) return result;
    const list = (text: string) => result.problems.push(`${guideName(guide)}: ${text}`);
    onProgress({ index, done: 0, total: 0 });
    try {
      const warnings = await action(guide, (done, total) => {
        // Writing has no total; the bar stays where it is meanwhile.
        if (total > 0) onProgress({ index, done, total });
      });
      result.successes += 1;
      warnings.forEach(list);
    } catch (error) {
      if (error instanceof ExportCancelled) return result;
      list(errorMessage(error));
    }
  }
  result.left = 0;
  return result;
}
