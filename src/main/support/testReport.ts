import type { ProblemReport, ReportImage } from '@shared/support';

/** For tests: a report that passes every check. */
export function sampleReport(changes: object = {}): ProblemReport {
  return {
    title: 'Export stops',
    description: 'The PDF never comes.',
    steps: '',
    expected: '',
    category: 'export',
    frequency: 'always',
    contact: '',
    createdAt: '2026-01-02T03:04:05.000Z',
    diagnostics: {
      appVersion: '0.1.0',
      build: 'development',
      platform: 'linux',
      osRelease: '6.1',
      architecture: 'x64',
      nodeVersion: '20.20.0',
      engineVersion: '156',
      v8Version: '11',
      uptimeSeconds: 12,
      displays: [{ width: 1600, height: 1000, scaleFactor: 1 }],
    },
    errors: [{ at: '2026-01-02T03:00:00.000Z', source: 'App action', message: 'token=abc failed' }],
    ...changes,
  };
}

/** For tests: something that begins like a JPEG file. */
export function jpeg(size = 64): ReportImage {
  const bytes = new Uint8Array(size);
  bytes.set([0xff, 0xd8, 0xff]);
  return { bytes };
}
