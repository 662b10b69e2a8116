import type { ExportOptions } from '@shared/export/options';
import type { PublishTarget } from '@shared/publish';
import { useEffect, useRef, useState } from 'react';
import { attempt } from '@/lib/actions';
import { useSettings } from '@/stores/settings';
import { runExport } from '../pipeline';
import { publishGuide } from '../publish/publishGuide';
import {
  type BatchAction,
  type BatchGuide,
  type BatchProgress,
  type BatchResult,
  guideName,
  runBatch,
} from './runBatch';

type BatchState =
  | { phase: 'setup' }
  | ({ phase: 'running' } & BatchProgress)
  | ({ phase: 'done'; folder: string } & BatchResult);

export function useBatchRun(guides: readonly BatchGuide[]) {
  const [state, setState] = useState<BatchState>({ phase: 'setup' });
  const controller = useRef<AbortController>(null);
  useEffect(() => () => controller.current?.abort(), []);

  const runAll = (action: BatchAction, signal: AbortSignal) =>
    runBatch(guides, action, signal, (progress) => setState({ phase: 'running', ...progress }));

  async function publishAll(target: PublishTarget, signal: AbortSignal): Promise<void> {
    const publishOne: BatchAction = async ({ id }) => {
      const { warning } = await publishGuide(id, target, { signal });
      return warning ? [warning] : [];
    };
    setState({ phase: 'done', folder: '', ...(await runAll(publishOne, signal)) });
  }

  async function exportAll(options: ExportOptions, signal: AbortSignal): Promise<void> {
    const dir = await attempt(() => api.export.chooseFolder());
    if (!dir || signal.aborted) return;
    const { settings, update } = useSettings.getState();
    const exportOne: BatchAction = async (guide, onProgress) => {
      const run = { options, settings, signal, onProgress, batch: true };
      return (await runExport(guide.id, { dir, name: guideName(guide) }, run)).warnings;
    };
    const result = await runAll(exportOne, signal);
    if (result.successes > 0)
      await attempt(() => update({ export: { last: { [options.format]: options } } }));
    setState({ phase: 'done', folder: dir, ...result });
  }

  async function start(options: ExportOptions, target: PublishTarget | null): Promise<void> {
    if (controller.current) return;
    controller.current = new AbortController();
    const { signal } = controller.current;
    await (target ? publishAll(target, signal) : exportAll(options, signal));
    controller.current = null;
  }

  return { state, start, cancel: () => controller.current?.abort() };
}
