import { BrowserWindow } from '@platform';
import { type PdfSettings, pdfTemplateMargins } from '@shared/export/pdfSettings';
import { fitScript } from './fitPictures';

/** Prints one page file to PDF. */
export type PrintPage = (
  htmlPath: string,
  settings: PdfSettings,
  signal?: AbortSignal,
) => Promise<Uint8Array>;

export const printPage: PrintPage = async (htmlPath, settings, signal) => {
  signal?.throwIfAborted();
  const window = new BrowserWindow({ show: false, page: { javascript: false } });
  const stop = () => window.destroy();
  signal?.addEventListener('abort', stop);
  try {
    await window.loadFile(htmlPath);
    const { pageSize, landscape, displayHeaderFooter, header, footer } = settings;
    return await window.webContents.printToPDF({
      ...pageSize,
      landscape,
      margins: settings.margins ?? pdfTemplateMargins(settings),
      ...(displayHeaderFooter && { headerTemplate: header, footerTemplate: footer }),
      printBackground: true,
      outline: true,
      tagged: true,
      script: fitScript(settings),
    });
  } finally {
    signal?.removeEventListener('abort', stop);
    window.destroy();
  }
};
