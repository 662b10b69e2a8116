import type { ExportFormat, ExportOptions } from '@shared/export/options';
import { createStore } from 'zustand';
import { toast } from '@/components/dialogs';
import { attempt } from '@/lib/actions';
import { errorMessage } from '@/lib/errorMessage';
import { recordReportError } from '@/lib/reportErrors';
import { useSettings } from '@/stores/settings';
import { stopIfCancelled } from './cancelled';
import { buildExport, type ExportBuild, type FinishedExport, runExport } from './pipeline';
import type { SpokenTexts } from './video/voiceover';

export type RunStatus =
  | { phase: 'idle' }
  /** A total of 0 means that nobody knows how much there is to do. */
  | { phase: 'running'; done: number; total: number; label?: string }
  | ({ phase: 'done' } & FinishedExport);

/** These are rendered and reviewed in the dialog before they are saved. */
export const isAnimated = (format: ExportFormat) => format === 'video' || format === 'gif';

interface ExportRun {
  status: RunStatus;
  /** The last video or GIF that was rendered in full. */
  renderedVideo: { built: ExportBuild; options: ExportOptions } | null;
  /** Asks where the export goes and makes it; a video or GIF is only rendered the first time. */
  start(options: ExportOptions): Promise<void>;
  cancel(): void;
  /** Forgets what was exported or rendered. */
  reset(): void;
}

/** The rendered video or GIF, as long as the very options that made it are in use. */
export function videoReady({ renderedVideo }: Pick<ExportRun, 'renderedVideo'>, options: ExportOptions) {
  return renderedVideo?.options === options ? renderedVideo.built : undefined;
}

/** The exports made from one dialog, one at a time. */
export function createExportRun(guideId: string, title: string) {
  const idle = { phase: 'idle' } as const;
  const spoken: SpokenTexts = new Map();
  let controller: AbortController | null = null;

  return createStore<ExportRun>()((set, get) => {
    async function run(options: ExportOptions, signal: AbortSignal): Promise<void> {
      const { format } = options;
      const built = videoReady(get(), options);
      const rendering = isAnimated(format) && !built;
      const target = rendering
        ? null
        : await attempt(() => api.export.chooseTarget(format, title || 'Guide'));
      if (!(target || rendering) || signal.aborted) return;
      const onProgress = (done: number, total: number, label?: string) => {
        if (!signal.aborted) set({ status: { phase: 'running', done, total, label } });
      };
      onProgress(0, 0);
      try {
        const { settings, update } = useSettings.getState();
        const uses = { options, settings, spoken, signal, onProgress };
        if (!target) {
          const renderedVideo = { built: await buildExport(guideId, uses), options };
          stopIfCancelled(signal);
          return set({ status: idle, renderedVideo });
        }
        const finished = await runExport(guideId, target, { ...uses, built });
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
      renderedVideo: null,
      async start(options) {
        if (controller) return;
        controller = new AbortController();
        await run(options, controller.signal);
        controller = null;
      },
      cancel: () => controller?.abort(),
      reset: () =>
        set(({ status }) => ({ status: status.phase === 'done' ? idle : status, renderedVideo: null })),
    };
  });
}
