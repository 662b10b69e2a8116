import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { ReportImage } from '@shared/support';
import { strFromU8, unzipSync } from 'fflate';
import { expect, it } from 'vitest';
import { prepareSupportReport } from './report';
import { writeReport } from './save';
import { jpeg, sampleReport } from './testReport';

const MB = 1024 * 1024;
const { diagnostics, errors } = sampleReport();

it('packs the checked report and its pictures', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'dovra-report-'));
  try {
    const images = [jpeg(), jpeg(80)];
    const path = await writeReport(sampleReport({ secret: 'x' }), images, async (name) => join(folder, name));
    const entries = unzipSync(readFileSync(path!));
    const pictures = ['images/screenshot-1.jpg', 'images/screenshot-2.jpg'];
    expect(Object.keys(entries)).toEqual(['report.json', 'README.txt', ...pictures]);
    expect(entries[pictures[1]!]).toEqual(images[1]!.bytes);
    const record = JSON.parse(strFromU8(entries['report.json']!));
    expect(record).toEqual({
      format: 'dovra-error-report',
      version: 1,
      ...sampleReport(),
      errors: [{ ...errors[0], message: 'token=[redacted] failed' }],
      attachments: pictures,
    });
    expect(await writeReport(sampleReport(), [], async () => null)).toBeNull();
  } finally {
    rmSync(folder, { recursive: true });
  }
});

it.each<[message: string, changes: object, images?: ReportImage[]]>([
  ['Choose up to 5 images', { title: '' }, Array.from({ length: 6 }, () => jpeg())],
  ['Invalid diagnostic data', { diagnostics: { ...diagnostics, displays: Array(33).fill({}) } }],
  ['Invalid diagnostic value', { diagnostics: { ...diagnostics, uptimeSeconds: -1 } }],
  ['Invalid diagnostic value', { diagnostics: { ...diagnostics, displays: [null] } }],
  ['Include no more than 20 recent errors', { errors: Array(21).fill(errors[0]) }],
  ['The report contains invalid or oversized text', { title: 'x'.repeat(201) }],
  ['The report contains invalid or oversized text', { steps: undefined }],
  ['The report contains invalid or oversized text', { errors: [null] }],
  ['Add a title and describe what went wrong', { title: '  ' }],
  [
    'The diagnostic report is too large',
    { errors: Array(20).fill({ at: '', source: '', message: '\u0001'.repeat(2000) }) },
  ],
  ['Report images must be JPEG files up to 5 MB each', {}, [jpeg(5 * MB + 1)]],
  [
    'Report images must be JPEG files up to 5 MB each',
    {},
    [{ bytes: new Uint8Array([0x89, 0x50, 0x4e, 0x47]) }],
  ],
  ['Report images must total 15 MB or less', {}, [jpeg(5 * MB), jpeg(5 * MB), jpeg(5 * MB), jpeg()]],
])('refuses with “%s”', (message, changes, images = []) => {
  expect(() => prepareSupportReport(sampleReport(changes), images)).toThrow(message);
});
