import {
  type Diagnostics,
  MAX_REPORT_DISPLAYS,
  MAX_REPORT_ERRORS,
  MAX_REPORT_IMAGE_BYTES,
  MAX_REPORT_IMAGES,
  MAX_REPORT_TOTAL_BYTES,
  type ProblemReport,
  type RecentError,
  type ReportImage,
  scrubReportError,
} from '@shared/support';
import { strToU8, type Zippable, zipSync } from 'fflate';
import { PlainError } from '../errors';

/** "report.json" of the archive. */
interface ReportRecord extends ProblemReport {
  format: 'dovra-error-report';
  version: 1;
  /** Names of the pictures in the archive. */
  attachments: string[];
}

const MAX_RECORD_LENGTH = 100_000;
const README =
  'Dovra error report. report.json contains the description and selected diagnostics. The images folder contains only manually attached pictures. Review before sharing. No app database or credential files are included.';

/** The checks below see what a page sent, whatever its type says. */
function text(value: unknown, max: number): string {
  if (typeof value !== 'string' || value.length > max)
    throw new PlainError('The report contains invalid or oversized text');
  return value;
}

function amount(value: unknown): number {
  if (typeof value !== 'number' || !Number.isFinite(value) || value < 0)
    throw new PlainError('Invalid diagnostic value');
  return value;
}

function checkedDiagnostics(given: Diagnostics): Diagnostics {
  const { displays, build } = given;
  const listed = Array.isArray(displays) && displays.length <= MAX_REPORT_DISPLAYS;
  if (!listed || (build !== 'development' && build !== 'packaged'))
    throw new PlainError('Invalid diagnostic data');
  return {
    appVersion: text(given.appVersion, 80),
    build,
    platform: text(given.platform, 30),
    osRelease: text(given.osRelease, 80),
    architecture: text(given.architecture, 30),
    nodeVersion: text(given.nodeVersion, 80),
    engineVersion: text(given.engineVersion, 80),
    v8Version: text(given.v8Version, 80),
    uptimeSeconds: amount(given.uptimeSeconds),
    displays: displays.map((display) => ({
      width: amount(display?.width),
      height: amount(display?.height),
      scaleFactor: amount(display?.scaleFactor),
    })),
  };
}

function checkedErrors(given: RecentError[]): RecentError[] {
  if (!Array.isArray(given) || given.length > MAX_REPORT_ERRORS)
    throw new PlainError('Include no more than 20 recent errors');
  return given.map((error) => ({
    at: text(error?.at, 40),
    source: text(error?.source, 80),
    message: scrubReportError(text(error?.message, 2000)),
  }));
}

function isJpeg(bytes: unknown): bytes is Uint8Array {
  return bytes instanceof Uint8Array && bytes[0] === 0xff && bytes[1] === 0xd8 && bytes[2] === 0xff;
}

function checkImages(images: ReportImage[]): void {
  let total = 0;
  for (const image of images) {
    const bytes = image?.bytes;
    if (!isJpeg(bytes) || bytes.length > MAX_REPORT_IMAGE_BYTES)
      throw new PlainError('Report images must be JPEG files up to 5 MB each');
    total += bytes.length;
    if (total > MAX_REPORT_TOTAL_BYTES) throw new PlainError('Report images must total 15 MB or less');
  }
}

/** The checked report, and the ZIP that holds it and its pictures. */
export function prepareSupportReport(
  report: ProblemReport,
  images: ReportImage[],
): { archive: Uint8Array<ArrayBuffer>; metadata: ReportRecord } {
  if (!report || !Array.isArray(images) || images.length > MAX_REPORT_IMAGES)
    throw new PlainError('Choose up to 5 images');
  const diagnostics = report.diagnostics ? checkedDiagnostics(report.diagnostics) : null;
  const errors = checkedErrors(report.errors);
  const metadata: ReportRecord = {
    format: 'dovra-error-report',
    version: 1,
    title: text(report.title, 200),
    description: text(report.description, 10_000),
    steps: text(report.steps, 10_000),
    expected: text(report.expected, 5000),
    category: text(report.category, 40),
    frequency: text(report.frequency, 40),
    contact: text(report.contact, 254),
    createdAt: text(report.createdAt, 40),
    diagnostics,
    errors,
    attachments: images.map((_image, index) => `images/screenshot-${index + 1}.jpg`),
  };
  if (!metadata.title.trim() || !metadata.description.trim())
    throw new PlainError('Add a title and describe what went wrong');
  const json = JSON.stringify(metadata, null, 2);
  if (json.length > MAX_RECORD_LENGTH) throw new PlainError('The diagnostic report is too large');
  checkImages(images);

  const entries: Zippable = { 'report.json': strToU8(json), 'README.txt': strToU8(README) };
  for (const [index, { bytes }] of images.entries()) entries[metadata.attachments[index]!] = bytes;
  return { archive: zipSync(entries), metadata };
}
