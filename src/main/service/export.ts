import type { ServedApi } from '@shared/api';
import type { ExportJob } from '@shared/export/job';
import { PlainError } from '../errors';
import type { ExportIo } from '../export/exportIo';
import { stageFiles, writeWhole } from '../export/files';
import { pdfPath, writeExport } from '../export/writeExport';
import { producePdf } from '../pdf/producePdf';
import { jobs } from './cancellableJobs';

export function exportOperations(io: ExportIo): ServedApi['export'] {
  async function printJob(job: ExportJob, signal: AbortSignal): Promise<Uint8Array> {
    if (!job.pdf) throw new PlainError('PDF settings missing');
    const { root, dispose } = await stageFiles(job.files);
    try {
      const cancelled = new Promise<never>((_, reject) => {
        signal.addEventListener('abort', () => reject(signal.reason));
      });
      const made = producePdf(root, job, (path, settings) => io.printPdf(path, settings, signal));
      return await Promise.race([made, cancelled]);
    } finally {
      await dispose();
    }
  }

  async function write(job: ExportJob, signal: AbortSignal): Promise<string> {
    if (job.format !== 'pdf') return writeExport(job, io.mayReplace);
    const bytes = await printJob(job, signal);
    signal.throwIfAborted();
    const path = pdfPath(job, io.mayReplace);
    await writeWhole(path, bytes);
    return path;
  }

  return {
    chooseTarget: (format, suggestedName) => io.chooseTarget(format, suggestedName),
    chooseFolder: () => io.chooseFolder(),

    async write(job) {
      io.assertTarget(job.target.dir);
      return jobs.run(job.id, (signal) => write(job, signal));
    },

    renderPdf: (job) => jobs.run(job.id, (signal) => printJob(job, signal)),
    cancel: (jobId) => jobs.cancel(jobId),
    copyImage: (png) => io.copyImage(png),
    copyRich: (html, text) => io.copyRich(html, text),
    saveImage: (png, suggestedName) => io.saveImage(png, suggestedName),
    reveal: (path) => io.reveal(path),
    open: (path) => io.open(path),
    preview: (html) => io.preview(html),
  };
}
