import type { ExportOptions } from '@shared/export/options';
import { createStore } from 'zustand';
import { toast } from '@/components/dialogs';
import { attempt } from '@/lib/actions';
import { errorMessage } from '@/lib/errorMessage';
import { recordReportError } from '@/lib/reportErrors';
import { useSettings } from '@/stores/settings';
import { type FinishedExport, runExport } from './pipeline';

export type RunStatus =
  | { phase: 'idle' }
  /** A total of 0 means that nobody knows how much there is to do. */
  | { phase: 'running'; done: number; total: number; label?: string }
  | ({ phase: 'done' } & FinishedExport);

interface ExportRun {
  status: RunStatus;
  /** Asks where the export goes and makes it. */
  start(options: ExportOptions): Promise<void>;
  cancel(): void;
  /** Forgets the export that was made: the options are others now. */
  reset(): void;
}

/** The exports made from one dialog, one at a time. */
export function createExportRun(guideId: string, title: string) {
  const idle = { phase: 'idle' } as const;
  let controller: AbortController | null = null;

  return createStore<ExportRun>()((set) => {
    async function run(options: ExportOptions, signal: AbortSignal): Promise<void> {
      const { format } = options;
      const target = await attempt(() => api.export.chooseTarget(format, title || 'Guide'));
      if (!target || signal.aborted) return;
      const onProgress = (done: number, total: number, label?: string) => {
        if (!signal.aborted) set({ status: { phase: 'running', done, total, label } });
      };
      onProgress(0, 0);
      try {
        const { settings, update } = useSettings.getState();
        const finished = await runExport(guideId, target, { options, settings, signal, onProgress });
        await update({ export: { last: { [format]: options } } });
        set({ status: { phase: 'done', ...finished } });
      } catch (error) {
        set({ status: idle });
        if (signal.aborted) return;
        recordReportError('Export', error);
        toast(errorMessage(error), 'error');
      }
    }

    return {
      status: idle,
      async start(options) {
        if (controller) return;
        controller = new AbortController();
        await run(options, controller.signal);
        controller = null;
      },
      cancel: () => controller?.abort(),
      reset: () => set((now) => (now.status.phase === 'done' ? { status: idle } : now)),
    };
  });
}
