import { defaultExportOptions } from '@shared/export/options';
import type { DocumentTemplate } from '@shared/export/template';
import { useEffect, useState } from 'react';
import { buildExport } from '@/export/pipeline';
import { printPreview } from '@/export/preview/printPreview';
import type { RasterCache } from '@/export/stepPictures';
import { errorMessage } from '@/lib/errorMessage';
import { useSettings } from '@/stores/settings';
import type { GuideState } from './guideStore';

const PAUSE_MS = 500;

interface DesignPreview {
  /** The last one made. It stays while the next is built, and when that fails. */
  pdf: Uint8Array | null;
  loading: boolean;
  error: string | null;
}

/** The guide's first steps, printed with the design under edit after each pause in the changes. */
export function useDesignPreview(
  template: DocumentTemplate,
  { guide, sop }: GuideState,
  shown: boolean,
): DesignPreview {
  const [preview, setPreview] = useState<DesignPreview>({ pdf: null, loading: false, error: null });
  const [cache] = useState<RasterCache>(() => new Map());

  // `sop` only sets it off: the build reads the saved document info from the guide.
  useEffect(() => {
    if (!shown || !guide) return;
    const controller = new AbortController();
    const { signal } = controller;
    const show = (changes: Partial<DesignPreview>) => {
      if (!signal.aborted) setPreview((now) => ({ ...now, ...changes }));
    };
    const timer = setTimeout(async () => {
      show({ loading: true });
      try {
        const { settings } = useSettings.getState();
        const build = await buildExport(guide.id, {
          options: {
            ...defaultExportOptions,
            ...settings.export.last.pdf,
            format: 'pdf',
            templateId: template.id,
          },
          settings,
          template,
          limit: Math.max(2, settings.general.previewPdfSteps || 5),
          maxSide: 1000,
          preview: true,
          cache,
          signal,
        });
        if (build.pdf && !signal.aborted) show({ pdf: await printPreview(build, signal), error: null });
      } catch (error) {
        show({ error: errorMessage(error) });
      }
      show({ loading: false });
    }, PAUSE_MS);
    return () => {
      clearTimeout(timer);
      controller.abort();
    };
  }, [template, guide, sop, shown, cache]);

  return preview;
}
