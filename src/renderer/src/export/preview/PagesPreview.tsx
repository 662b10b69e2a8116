import { useEffect, useState } from 'react';
import { PdfPreview } from '@/designer/PdfPreview';
import { errorMessage } from '@/lib/errorMessage';
import type { ExportBuild } from '../pipeline';
import { printPreview } from './printPreview';

interface PagesPreviewProps {
  build: ExportBuild | null;
  building: boolean;
  error: string | null;
}

/** The build as the pages that will be printed. */
export function PagesPreview({ build, building, error }: PagesPreviewProps) {
  const [pdf, setPdf] = useState<Uint8Array | null>(null);
  const [failure, setFailure] = useState<string | null>(null);
  const [printed, setPrinted] = useState<ExportBuild | null>(null);
  const printing = !!build?.pdf && printed !== build;

  useEffect(() => {
    if (!build?.pdf) return;
    const controller = new AbortController();
    const { signal } = controller;
    const show = (bytes: Uint8Array | null, problem: string | null) => {
      if (signal.aborted) return;
      if (bytes) setPdf(bytes);
      setFailure(problem);
      setPrinted(build);
    };
    printPreview(build, signal).then(
      (bytes) => show(bytes, null),
      (problem) => show(null, errorMessage(problem)),
    );
    return () => controller.abort();
  }, [build]);

  return (
    <PdfPreview pdf={pdf} loading={building || printing} error={error ?? failure} label="Export preview" />
  );
}
