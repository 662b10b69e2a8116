import type { ExportFormat, ExportOptions } from '@shared/export/options';
import { useEffect, useState } from 'react';
import { errorMessage } from '@/lib/errorMessage';
import { useSettings } from '@/stores/settings';
import { buildExport, type ExportBuild } from '../pipeline';
import type { RasterCache } from '../stepPictures';

/** Changes often come in a row. */
const REST_MS = 300;
const MOST_PIXELS = 1000;

interface BuiltPreview {
  /** What was built last. It stays when a later build fails. */
  latest: { build: ExportBuild; format: ExportFormat } | null;
  error: string | null;
  building: boolean;
}

/** Builds the guide anew after every change of the options: its first steps, or all without a `limit`. */
export function useExportBuild(
  guideId: string,
  options: ExportOptions,
  limit?: number,
  noImages = false,
): BuiltPreview {
  const [state, setState] = useState<BuiltPreview>({ latest: null, error: null, building: true });
  const [cache] = useState<RasterCache>(() => new Map());

  useEffect(() => {
    const controller = new AbortController();
    const { signal } = controller;
    const set = (changes: Partial<BuiltPreview>) => {
      if (!signal.aborted) setState((now) => ({ ...now, ...changes }));
    };
    const timer = setTimeout(async () => {
      set({ building: true });
      const { settings } = useSettings.getState();
      try {
        const uses = {
          options,
          settings,
          limit,
          noImages,
          maxSide: MOST_PIXELS,
          cache,
          signal,
          preview: true,
        };
        const build = await buildExport(guideId, uses);
        set({ latest: { build, format: options.format }, error: null, building: false });
      } catch (error) {
        set({ error: errorMessage(error), building: false });
      }
    }, REST_MS);
    return () => {
      clearTimeout(timer);
      controller.abort();
    };
  }, [guideId, options, limit, noImages, cache]);

  return state;
}
