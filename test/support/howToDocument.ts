import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Document, Footer, Header, ImageRun, Packer, PageNumber, Paragraph, TextRun } from 'docx';

export const picture = (data: Uint8Array, width = 400, height = 225) =>
  new Paragraph({ children: [new ImageRun({ type: 'png', data, transformation: { width, height } })] });

export const listItem = (text: string, level = 0) =>
  new Paragraph({ text, numbering: { reference: 'steps', level } });

/** A Word file with "Page n of m", and perhaps a logo, on every page. */
export function howToDocument(children: Paragraph[], logo?: Uint8Array): Promise<Buffer> {
  const pageNumber = new TextRun({ children: ['Page ', PageNumber.CURRENT, ' of ', PageNumber.TOTAL_PAGES] });
  const levels = [0, 1].map((level) => ({ level, format: 'decimal' as const, text: `%${level + 1}.` }));
  const headers = { default: new Header({ children: logo ? [picture(logo, 120, 60)] : [] }) };
  const footers = { default: new Footer({ children: [new Paragraph({ children: [pageNumber] })] }) };
  return Packer.toBuffer(
    new Document({
      numbering: { config: [{ reference: 'steps', levels }] },
      sections: [{ headers, footers, children }],
    }),
  );
}

/** Has LibreOffice open a Word file and write it anew as `name`, a .docx or .pdf. Returns the path. */
export function savedByOffice(docx: Uint8Array, folder: string, name: string): string {
  const [base, format] = name.split('.') as [string, string];
  const work = join(folder, 'office');
  const original = join(work, `${base}.docx`);
  mkdirSync(work, { recursive: true });
  writeFileSync(original, docx);
  const profile = `-env:UserInstallation=file://${work}/profile`;
  execFileSync('soffice', [profile, '--headless', '--convert-to', format, '--outdir', folder, original], {
    stdio: 'ignore',
  });
  return join(folder, name);
}
