import { mkdir } from 'node:fs/promises';
import { extname, join } from 'node:path';
import type { ExportFile, ExportJob } from '@shared/export/job';
import { formatInfo } from '@shared/export/options';
import { zipSync } from 'fflate';
import { PlainError } from '../errors';
import { replaceWhole, writeAll, writeWhole } from './files';
import { safeFileName, safeRelative, uniquePath } from './names';

/** Whether the person agreed in a dialog that this very file is replaced. */
export type MayReplace = (path: string) => boolean;

/** Writes any export but a PDF into its chosen folder; answers the path of the main file. */
export async function writeExport(job: ExportJob, mayReplace: MayReplace): Promise<string> {
  const { format, target, files, main } = job;
  await mkdir(target.dir, { recursive: true });
  if (job.archive) return writeArchive(job);
  if (formatInfo(format).folder) {
    const root = uniquePath(target.dir, safeFileName(target.name), '');
    await replaceWhole(root, (beside) => writeAll(beside, files));
    return join(root, safeRelative(main));
  }
  const file = files.find(({ path }) => path === main);
  if (!file) throw new PlainError('Export is missing its main file');
  const path = filePath(job, extname(main), mayReplace);
  await writeWhole(path, file.data);
  return path;
}

/** Where a PDF job's file goes. */
export function pdfPath(job: ExportJob, mayReplace: MayReplace): string {
  return filePath(job, '.pdf', mayReplace);
}

/** Making a name safe can lead to another file than the one picked: that one stays. */
function filePath({ format, target, batch }: ExportJob, extension: string, mayReplace: MayReplace): string {
  const name = safeFileName(target.name);
  const ext = extension || `.${formatInfo(format).extension}`;
  const path = join(target.dir, name + ext);
  return !batch && mayReplace(path) ? path : uniquePath(target.dir, name, ext);
}

async function writeArchive({ format, target, files }: ExportJob): Promise<string> {
  if (format !== 'images') throw new PlainError('ZIP packaging is only available for image exports');
  const entries = files.map(({ path, data }) => [safeRelative(path).replaceAll('\\', '/'), bytesOf(data)]);
  const path = uniquePath(target.dir, safeFileName(target.name), '.zip');
  await writeWhole(path, zipSync(Object.fromEntries(entries)));
  return path;
}

function bytesOf(data: ExportFile['data']): Uint8Array {
  return typeof data === 'string' ? Buffer.from(data) : data;
}
