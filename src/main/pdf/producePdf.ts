import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ExportJob } from '@shared/export/job';
import type { PdfSettings } from '@shared/export/pdfSettings';
import { PlainError } from '../errors';
import { safeRelative } from '../exporter/names';
import { fillTocPages, withoutPictures } from './pageFile';

type Print = (htmlPath: string, settings: PdfSettings) => Promise<Uint8Array>;

/** Makes one PDF of the pages staged in `root`. */
export async function producePdf(root: string, job: ExportJob, print: Print): Promise<Uint8Array> {
  const { main, pdf } = job;
  if (!pdf) throw new PlainError('PDF settings missing');
  const page = join(root, safeRelative(main));
  if (pdf.tocTitles) await fillContents(page, pdf, print);
  const body = await print(page, pdf);
  const cover = pdf.cover && (await print(join(root, safeRelative(pdf.cover)), coverSettings(pdf)));
  if (!cover && !pdf.decoration) return body;
  const { finishPdf } = await import('./finishPdf');
  return finishPdf(body, cover || null, pdf);
}

/** The pages are known only once the guide is printed: without its pictures that is quick. */
async function fillContents(page: string, settings: PdfSettings, print: Print): Promise<void> {
  const html = await readFile(page, 'utf8');
  await writeFile(page, withoutPictures(html));
  // The editing library is large, and nothing but exports needs it: it loads while the engine prints.
  const [draft, { contentsPages }] = await Promise.all([print(page, settings), import('./contentsPages')]);
  const pages = await contentsPages(draft, settings);
  await writeFile(page, fillTocPages(html, pages));
}

function coverSettings({ tocTitles, tocTargets, ...settings }: PdfSettings): PdfSettings {
  return {
    ...settings,
    margins: { top: 0, bottom: 0, left: 0, right: 0 },
    displayHeaderFooter: false,
    header: '',
    footer: '',
  };
}
