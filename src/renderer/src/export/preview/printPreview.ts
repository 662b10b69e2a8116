import type { ExportBuild } from '../pipeline';
import { sendJob } from '../sendJob';

/** Has the core print a PDF build to bytes. */
export function printPreview({ files, main, pdf }: ExportBuild, signal: AbortSignal): Promise<Uint8Array> {
  const job = { format: 'pdf' as const, target: { dir: '', name: 'preview' }, files, main, pdf };
  return sendJob(api.export.renderPdf, job, signal);
}
