// Printing through the DevTools protocol's Page.printToPDF.
import type { Session } from '../engine/connection';
import type { PrintOptions } from '../types';

/** The engine would begin its bands 15 points from the paper's edge. */
const band = (template = '') =>
  `<style>#header { padding-top: 4mm !important } #footer { padding-bottom: 4mm !important }</style>${template}`;

export async function printPage(session: Session, options: PrintOptions): Promise<Uint8Array> {
  const { margins, headerTemplate, footerTemplate, script } = options;
  if (script) await session.send('Runtime.evaluate', { expression: script });
  const { data } = await session.send('Page.printToPDF', {
    paperWidth: options.width,
    paperHeight: options.height,
    landscape: options.landscape ?? false,
    printBackground: options.printBackground ?? false,
    displayHeaderFooter: !!(headerTemplate || footerTemplate),
    headerTemplate: band(headerTemplate),
    footerTemplate: band(footerTemplate),
    generateDocumentOutline: options.outline ?? false,
    generateTaggedPDF: options.tagged ?? false,
    ...(margins && {
      marginTop: margins.top,
      marginRight: margins.right,
      marginBottom: margins.bottom,
      marginLeft: margins.left,
    }),
  });
  return data;
}
