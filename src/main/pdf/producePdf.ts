import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ExportJob } from '@shared/export/job';
import type { PdfSettings } from '@shared/export/pdfSettings';
import { PlainError } from '../errors';
import { safeRelative } from '../export/names';
import { fillTocPages, withoutPictures } from './pageFile';
import { type PackedPictures, packPictures, placeStandIns } from './pictures';

type Print = (htmlPath: string, settings: PdfSettings) => Promise<Uint8Array>;

/** Makes one PDF of the pages staged in `root`. */
export async function producePdf(root: string, job: ExportJob, print: Print): Promise<Uint8Array> {
  const { main, files, pdf } = job;
  if (!pdf) throw new PlainError('PDF settings missing');
  // The engine can do it too, only slower.
  const packing = packPictures(files).catch((): PackedPictures => new Map());
  const page = join(root, safeRelative(main));
  const printPage = async (html: string) => {
    await writeFile(page, html);
    return print(page, pdf);
  };

  let html = await readFile(page, 'utf8');
  if (pdf.tocTitles) {
    // The pages are known only once the guide is printed: without its pictures that is quick. The editing
    // library is large, and nothing but exports needs it: it loads while the engine prints.
    const [draft, { contentsPages }] = await Promise.all([
      printPage(withoutPictures(html)),
      import('./contentsPages'),
    ]);
    html = fillTocPages(html, await contentsPages(draft, pdf));
  }
  const cover = pdf.cover ? await print(join(root, safeRelative(pdf.cover)), coverSettings(pdf)) : null;
  const pictures = await packing;
  const body = await printPage(await placeStandIns(root, html, pictures));
  const { finishPdf } = await import('./finishPdf');
  const finished = await finishPdf(body, html, cover, pdf, pictures);
  return finished ?? (await finishPdf(await printPage(html), html, cover, pdf))!;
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
