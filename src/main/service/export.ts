import { writeFile } from 'node:fs/promises';
import type { ServedApi } from '@shared/api';
import type { ExportJob } from '@shared/export/job';
import { PlainError } from '../errors';
import { type ExportIo, pdfPath, producePdf, stageFiles, writeExport } from '../standIns';

export function exportOperations(io: ExportIo): ServedApi['export'] {
  async function print(job: ExportJob): Promise<Uint8Array> {
    if (!job.pdf) throw new PlainError('PDF settings missing');
    const { root, dispose } = stageFiles(job.files);
    try {
      return await producePdf(root, job, io.printPdf);
    } finally {
      dispose();
    }
  }

  return {
    chooseTarget: (format, suggestedName) => io.chooseTarget(format, suggestedName),
    chooseFolder: () => io.chooseFolder(),

    async write(job) {
      io.assertTarget(job.target.dir);
      if (job.format !== 'pdf') return writeExport(job);
      const bytes = await print(job);
      const path = pdfPath(job);
      await writeFile(path, bytes);
      return path;
    },

    copyImage: (png) => io.copyImage(png),
    copyRich: (html, text) => io.copyRich(html, text),
    saveImage: (png, suggestedName) => io.saveImage(png, suggestedName),
    reveal: (path) => io.reveal(path),
    open: (path) => io.open(path),
    preview: (html) => io.preview(html),
    renderPdf: print,
  };
}
