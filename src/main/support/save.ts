import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { ProblemReport, ReportImage } from '@shared/support';
import { writeWhole } from '../export/files';
import { prepareSupportReport } from './report';

/** Asks the person where a file of this name goes; null when cancelled. */
type ChooseReportFile = (name: string) => Promise<string | null>;

export async function writeReport(
  report: ProblemReport,
  images: ReportImage[],
  choose: ChooseReportFile,
): Promise<string | null> {
  const { archive } = prepareSupportReport(report, images);
  const name = `Dovra-error-report-${new Date().toISOString().slice(0, 10)}.zip`;
  const folder = process.env.VANTORELLE_EXPORT_DIR;
  if (folder) mkdirSync(folder, { recursive: true });
  const path = folder ? join(folder, name) : await choose(name);
  if (path) await writeWhole(path, archive);
  return path || null;
}
